#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/database/fileheader.h"
#include "core/system/vector.h"

struct VN_Camera;
struct VN_HaStaticVal;
struct VN_InvKin;
struct VN_Lattice;
struct VN_MetaSystem;
struct VN_Metaball;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct fcurve;
struct kluster;
struct light;
struct vn_Prototypes;

// name without ".hrc"; mode 1 updates model; 0 new, model null
__VN_Model *VN_omodelBinaryRead(const char *name, __VN_Model *model, int mode);

// the same from a stream; root, or null
__VN_Model *VN_fdmodelBinaryRead(FILE *file, __VN_Model *model, int mode);

// markSaved renames the model and clears change flags
int VN_omodelBinaryWrite(const char *name, __VN_Model *model, int markSaved);
int modelBinaryWriteCurrent(const char *name, __VN_Model *model, int markSaved); // the deformed geometry
int VN_fdmodelBinaryWrite(FILE *file, __VN_Model *model, int markSaved); // stored geometry, no renaming
int VN_modelBinaryWriteNode(FILE *file, __VN_Model *model, int children, int siblings, int markSaved,
                            int currentGeometry);
char *vn_filenameCleanup(const char *name, const char *objectPath); // new; without the object path before it
void vn_metaballBinaryWrite(FILE *file, VN_Metaball *ball);
void vn_metaSystemBinaryWrite(FILE *file, VN_MetaSystem *system); // checks the groups first
void VN_invKinWriteBinaryChunk(FILE *file, VN_InvKin *invKin);    // null writes nothing
int VN_shapeBinaryRead(const char *name, __VN_Model *model);      // name without ".shp"
int VN_shapeBinaryWrite(const char *name, __VN_Model *model);

// name without ".cls"; the model must have its clusters
int VN_clusterAnimBinaryRead(const char *name, __VN_Model *model);
int VN_clusterAnimBinaryWrite(const char *name, __VN_Model *model, kluster *cluster);
int VN_cameraBinaryRead(FILE *file, VN_Camera *camera); // into an existing camera; header read before
int VN_cameraBinaryWrite(FILE *file, VN_Camera *camera);
int VN_lightBinaryRead(FILE *file, light **slot); // always 1; new light, or null in the slot
int VN_lightBinaryWrite(FILE *file, light *source, __VN_GrafNode *unused); // callers pass null last

// always 1; branch 0 node list, 1 branch list
int VN_latticeBinaryRead(FILE *file, __VN_Model *model, int branch, fcurve **unused1, void *unused2);
int VN_latticeBinaryWrite(FILE *file, int count, VN_Lattice **lattices);

// files outside of scenes, which scenes can't read; the array and its lattices are yours
bool VN_latticeWriteBinaryFile(const char *name, int count, float version, VN_Lattice **lattices);
VN_Lattice **VN_latticeReadBinaryFile(const char *name, int *count);
__VN_Material *VN_materialReadBinaryFile(const char *name); // name without suffix; new, or null
int VN_materialWriteBinaryFile(const char *name, float version, __VN_Material *material);
__VN_LclMap *VN_textureReadBinaryFile(const char *name); // new, or null
int VN_textureWriteBinaryFile(const char *name, float version, __VN_LclMap *texture);
__VN_Texture3D *VN_texture3DReadBinaryFile(const char *name); // new, or null
int VN_texture3DWriteBinaryFile(const char *name, float version, __VN_Texture3D *texture);
__VN_UDF *vn_udfRead(FILE *file, vn_Prototypes *prototypes); // new, or null

// always 1; replaces (frees) the curve in the slot: start with null
int VN_fcurveBinaryRead(FILE *file, fcurve **curve, void *owner);
int VN_fcurveBinaryWrite(FILE *file, fcurve *curve, float version = VN_versionOutput); // 0 for null
int VN_staticvalBinaryRead(FILE *file, VN_HaStaticVal **value);                        // always 1; new
int VN_staticvalBinaryWrite(FILE *file, VN_HaStaticVal *value);                        // always 1
