#pragma once

#include <stdio.h>

#include "core/system/fileheader.h"

struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct fcurve;
struct kluster;
struct light;
struct VN_Camera;
struct VN_HaStaticVal;
struct VN_InvKin;
struct VN_Lattice;
struct VN_Metaball;
struct VN_MetaSystem;

// The files in which a scene keeps its elements, one function to read and one to write each kind. Those that take
// a name want it without its suffix; they use the common stream in place of a file while VN_pipedFiles is set
// (element_stream.h). A writer gives 1 only when the whole file stands; else an older one stays as it was.
// What the files consist of: chunks.h.

// --- models, ".hrc": a hierarchy with its geometry, materials, textures and all that hangs on its nodes

// The top of a new hierarchy, or null. Mode 0 names it after the file. Mode 1 adds the file's geometry to `model`,
// a hierarchy of the same form, as shapes.
__VN_Model *VN_omodelBinaryRead(const char *name, __VN_Model *model, int mode);
__VN_Model *VN_fdmodelBinaryRead(FILE *file, __VN_Model *model, int mode); // never names it

// markSaved names the model after the file and clears the marks "not saved yet".
int VN_omodelBinaryWrite(const char *name, __VN_Model *model, int markSaved);
int modelBinaryWriteCurrent(const char *name, __VN_Model *model, int markSaved); // the deformed geometry
int VN_fdmodelBinaryWrite(FILE *file, __VN_Model *model, int markSaved);         // only clears the marks

// The records alone, without header and table.
int VN_modelBinaryWriteNode(FILE *file, __VN_Model *model, int children, int siblings, int markSaved,
                            int currentGeometry);
void vn_metaballBinaryWrite(FILE *file, VN_Metaball *ball);
void vn_metaSystemBinaryWrite(FILE *file, VN_MetaSystem *system); // checks the groups first
void VN_invKinWriteBinaryChunk(FILE *file, VN_InvKin *invKin);    // null writes nothing

char *vn_filenameCleanup(const char *name, const char *objectPath); // new; without the object path before it

// --- keys of models that are there already

int VN_shapeBinaryRead(const char *name, __VN_Model *model); // ".shp"; 0: of another kind of geometry
int VN_shapeBinaryWrite(const char *name, __VN_Model *model);

int VN_clusterAnimBinaryRead(const char *name, __VN_Model *model); // ".cls"; finds its cluster by name
int VN_clusterAnimBinaryWrite(const char *name, __VN_Model *model, kluster *cluster);

// The lattices of one list of the model: branch 0 the node's, 1 the branch's. Always 1. The header was read before.
int VN_latticeBinaryRead(FILE *file, __VN_Model *model, int branch, fcurve **unused1, void *unused2);
int VN_latticeBinaryWrite(FILE *file, int count, VN_Lattice **lattices); // 0: none, nothing written

// Lattices in files outside of scenes, ".lat", which scenes can't read. The array and its lattices are yours.
bool VN_latticeWriteBinaryFile(const char *name, int count, float version, VN_Lattice **lattices);
VN_Lattice **VN_latticeReadBinaryFile(const char *name, int *count);

// --- cameras and lights; the header was read before

int VN_cameraBinaryRead(FILE *file, VN_Camera *camera); // into an existing camera
int VN_cameraBinaryWrite(FILE *file, VN_Camera *camera);
int VN_lightBinaryRead(FILE *file, light **slot); // always 1; new light, or null in the slot
int VN_lightBinaryWrite(FILE *file, light *source, __VN_GrafNode *unused); // callers pass null last

// The same in files outside of scenes, ".cam" and ".lig". The light joins no scene
bool VN_cameraWriteBinaryFile(const char *name, float version, VN_Camera *camera);
VN_Camera *VN_cameraReadBinaryFile(const char *name); // new, or null
bool VN_lightWriteBinaryFile(const char *name, float version, light *source);
light *VN_lightReadBinaryFile(const char *name);

// --- materials and textures; the readers give a new record, or null

__VN_Material *VN_materialReadBinaryFile(const char *name);
int VN_materialWriteBinaryFile(const char *name, float version, __VN_Material *material);
__VN_LclMap *VN_textureReadBinaryFile(const char *name);
int VN_textureWriteBinaryFile(const char *name, float version, __VN_LclMap *texture);
__VN_Texture3D *VN_texture3DReadBinaryFile(const char *name);
int VN_texture3DWriteBinaryFile(const char *name, float version, __VN_Texture3D *texture);

// --- animation

// Always 1. Frees the curve in the slot and puts a new one there: start with null. A null slot drops the record.
int VN_fcurveBinaryRead(FILE *file, fcurve **curve, void *owner);
int VN_fcurveBinaryWrite(FILE *file, fcurve *curve, float version = VN_versionOutput); // 0 for null
int VN_staticvalBinaryRead(FILE *file, VN_HaStaticVal **value);                        // always 1; new
int VN_staticvalBinaryWrite(FILE *file, VN_HaStaticVal *value);                        // always 1

// --- settings of model files

extern int32_t VN_saveTriMesh;  // 1 writes surfaces as triangles
extern int32_t VN_saveCurrGeom; // 1 writes the deformed geometry in place of the stored one
extern char *VN_objectPath;     // cut from names of models read and written, or null
