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

// The files in which a scene keeps its elements, with one function to read and one to write each kind. Functions that
// take a name expect it without its suffix. While VN_pipedFiles is set, they use the common stream instead of a file
// (element_stream.h). A writer returns 1 only if the file is complete; otherwise an older file stays as it was.
// chunks.h describes the contents of the files.

// --- models, ".hrc": a hierarchy with geometry, materials, textures and everything else that its nodes contain

// What the readers of models do with the geometry in the file
enum VN_ReadMode : int32_t {
    VN_READ_MODEL, // make a new hierarchy, which is named after the file
    VN_READ_SHAPES // add it to `model` as shapes; both hierarchies must have the same form
};

// Returns the top of a new hierarchy, or null. mode: a VN_ReadMode
__VN_Model *VN_omodelBinaryRead(const char *name, __VN_Model *model, int mode);
__VN_Model *VN_fdmodelBinaryRead(FILE *file, __VN_Model *model, int mode); // never names the hierarchy

// markSaved: names the model after the file and clears the marks "not saved yet".
int VN_omodelBinaryWrite(const char *name, __VN_Model *model, int markSaved);
int modelBinaryWriteCurrent(const char *name, __VN_Model *model, int markSaved); // the deformed geometry
int VN_fdmodelBinaryWrite(FILE *file, __VN_Model *model, int markSaved);         // only clears the marks

// Writes only the records, without header and table.
int VN_modelBinaryWriteNode(FILE *file, __VN_Model *model, int children, int siblings, int markSaved,
                            int currentGeometry);
void vn_metaballBinaryWrite(FILE *file, VN_Metaball *ball);
void vn_metaSystemBinaryWrite(FILE *file, VN_MetaSystem *system); // checks the groups first
void VN_invKinWriteBinaryChunk(FILE *file, VN_InvKin *invKin);    // null: writes nothing

char *vn_filenameCleanup(const char *name, const char *objectPath); // new; without the object path

// --- keys for existing models

int VN_shapeBinaryRead(const char *name, __VN_Model *model); // ".shp"; 0: for another kind of geometry
int VN_shapeBinaryWrite(const char *name, __VN_Model *model);

int VN_clusterAnimBinaryRead(const char *name, __VN_Model *model); // ".cls"; finds the cluster by its name
int VN_clusterAnimBinaryWrite(const char *name, __VN_Model *model, kluster *cluster);

// Reads the lattices of a model's node (branch 0) or branch (branch 1). Always returns 1. Read the header before.
int VN_latticeBinaryRead(FILE *file, __VN_Model *model, int branch, fcurve **unused1 = nullptr,
                         void *unused2 = nullptr);
int VN_latticeBinaryWrite(FILE *file, int count, VN_Lattice **lattices); // 0: there are none

// Lattices in files outside of scenes, ".lat", which scenes can't read. The caller owns the array and its lattices.
bool VN_latticeWriteBinaryFile(const char *name, int count, float version, VN_Lattice **lattices);
VN_Lattice **VN_latticeReadBinaryFile(const char *name, int *count);

// --- cameras and lights; read the header before

int VN_cameraBinaryRead(FILE *file, VN_Camera *camera); // into an existing camera
int VN_cameraBinaryWrite(FILE *file, VN_Camera *camera);
int VN_lightBinaryRead(FILE *file, light **slot); // always returns 1; the slot gets a new light, or null
int VN_lightBinaryWrite(FILE *file, light *source, __VN_GrafNode *unused = nullptr);

// Files outside of scenes, ".cam" and ".lig". A light that is read isn't added to the scene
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

// Always returns 1. Frees the curve in the slot, which must be valid or null, and puts a new one there. slot null: the
// record is skipped.
int VN_fcurveBinaryRead(FILE *file, fcurve **curve, void *owner);
int VN_fcurveBinaryWrite(FILE *file, fcurve *curve, float version = VN_versionOutput); // 0: no curve
int VN_staticvalBinaryRead(FILE *file, VN_HaStaticVal **value);                        // always 1; new value
int VN_staticvalBinaryWrite(FILE *file, VN_HaStaticVal *value);                        // always 1

// --- settings of model files

extern int32_t VN_saveTriMesh;  // 1: surfaces are written as triangles
extern int32_t VN_saveCurrGeom; // 1: the deformed geometry is written, not the stored one
extern char *VN_objectPath;     // removed from names of models that are read or written; or null
