#pragma once

#include "core/database/chapters.h"
#include "core/database/elementfile/records.h"
#include "core/model/model_types.h"

struct VN_Face;
struct VN_Fcvkey;
struct VN_HierAnim;
struct VN_Mesh;
struct VN_MetaSystem;
struct VN_Metaball;
struct VN_NurbsCompCrv;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct __VN_DynaMatterInfo;
struct __VN_EnvSkelJnt;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_NurbsCrv;
struct __VN_Texture3D;
struct __VN_UDF;
struct __VN_UserNode;
struct fcurve;
struct kluster;

// The parts of which element files consist. Readers return a new record, or null if memory runs out; if the file ends
// within a record, the record keeps what was read. Writers return 0 if the record is null.

// --- small values of cameras, lights and lattices

int vn_vectorBinaryRead(BinaryReader &in, VN_Vector *vector); // null: skips the vector and returns 0
int vn_vectorBinaryWrite(BinaryWriter &out, const VN_Vector *vector);
int vn_hvectorBinaryRead(BinaryReader &in, VN_Hvector *vector);
int hvectorBinaryWrite(BinaryWriter &out, const VN_Hvector *vector);

// These are preceded by a code: 1: plain numbers, 2: curves, which the readers don't read. Always return 1.
int vn_valueBinaryRead(BinaryReader &in, float *value);
int vn_valueBinaryWrite(BinaryWriter &out, float value, fcurve *curve = nullptr);
int vn_value3BinaryRead(BinaryReader &in, float *a, float *b, float *c);
int vn_value3BinaryWrite(BinaryWriter &out, float a, float b, float c, fcurve *ca = nullptr,
                         fcurve *cb = nullptr, fcurve *cc = nullptr);
int vn_positionBinaryRead(BinaryReader &in, VN_Vector *position);
int vn_positionBinaryWrite(BinaryWriter &out, const VN_Vector *position);

// The same for functions that describe the fields of a record for both reading and writing (records.h)
inline bool storedValue(BinaryReader &in, float &value)
{
    return vn_valueBinaryRead(in, &value);
}
inline bool storedValue(BinaryWriter &out, const float &value)
{
    return vn_valueBinaryWrite(out, value);
}
inline bool storedValues(BinaryReader &in, float &a, float &b, float &c)
{
    return vn_value3BinaryRead(in, &a, &b, &c);
}
inline bool storedValues(BinaryWriter &out, const float &a, const float &b, const float &c)
{
    return vn_value3BinaryWrite(out, a, b, c);
}

// The kind of object that has a position in old camera and light files: types of graph nodes
enum VN_PositionOwner : int32_t {
    VN_CAMERA_POSITION = 4,
    VN_CAMERA_INTEREST,
    VN_LIGHT_POSITION,
    VN_LIGHT_INTEREST
};

// Such a position may follow a model, of which only the name is known
struct VN_PositionConstraint {
    void *owner; // a VN_Camera or light
    VN_PositionOwner kind;
    char *target; // owned
    int32_t constraint;
    VN_PositionConstraint *next;
};
extern VN_PositionConstraint *vn_cnstrLst; // all that were read, the newest first

// Always returns 1. `position` isn't written if the file has a model instead
int oldpositionBinaryRead(BinaryReader &in, VN_Vector *position, void *owner, VN_PositionOwner kind);

int vn_fkeyBinaryRead(BinaryReader &in, VN_Fcvkey *key); // null: skips the key and returns 0
int vn_fkeyBinaryWrite(BinaryWriter &out, const VN_Fcvkey *key);

// --- geometry

VN_Mesh *vn_meshBinaryRead(RecordReader &in);
int vn_meshBinaryWrite(RecordWriter &out, VN_Mesh *mesh);
VN_Spline *vn_splineBinaryRead(RecordReader &in);
int vn_splineBinaryWrite(RecordWriter &out, VN_Spline *spline);
VN_Face *vn_faceBinaryRead(RecordReader &in);
int vn_faceBinaryWrite(RecordWriter &out, VN_Face *face);
VN_Patch *vn_patchBinaryRead(RecordReader &in);
int vn_patchBinaryWrite(RecordWriter &out, VN_Patch *patch);
__VN_NurbsCrv *vn_nurbsCrvBinaryRead(RecordReader &in);
VN_NurbsSrf *vn_nurbsSrfBinaryRead(RecordReader &in);

// 0: writing to the stream failed
int vn_nurbsCrvBinaryWrite(RecordWriter &out, __VN_NurbsCrv *curve);
int vn_nurbsSrfBinaryWrite(RecordWriter &out, VN_NurbsSrf *srf);
VN_NurbsCompCrv *vn_nurbsCompCrvBinaryRead(RecordReader &in);
int vn_nurbsCompCrvBinaryWrite(RecordWriter &out, VN_NurbsCompCrv *composite);
VN_Metaball *vn_metaballBinaryRead(RecordReader &in, __VN_Model *owner);
int vn_metaballBinaryWrite(RecordWriter &out, VN_Metaball *ball);
VN_MetaSystem *vn_metaSystemBinaryRead(RecordReader &in, __VN_Model *owner);
int vn_metaSystemBinaryWrite(RecordWriter &out, VN_MetaSystem *system); // checks the groups first

// How to read and write the geometry of a type of model. Null: the type has no geometry.
struct GeometryChunk {
    VN_ModelType type;
    uint32_t tag; // in shape files; 0: models of this type can't have shapes
    void *(*read)(RecordReader &in, __VN_Model *owner);
    int (*write)(RecordWriter &out, void *geometry);
};

const GeometryChunk *vn_geometryChunk(VN_ModelType type);

// Reads the geometry on which weighted shapes and cluster keys are based, into a new `orgdef` of the model. False:
// none.
bool vn_restGeometryRead(RecordReader &in, __VN_Model *model);

// --- other parts of a model

__VN_DynaMatterInfo *dynamatterReadBinaryChunk(RecordReader &in);
void vn_dynamatterBinaryWrite(RecordWriter &out, __VN_DynaMatterInfo *matter);

// Gives the model new joint variables and a new kinematic state
void dynajntpropReadBinaryChunk(RecordReader &in, __VN_Model *model);
void vn_dynajntpropBinaryWrite(RecordWriter &out, __VN_Model *model);

// Adds the cluster to the model's list and, if `makesElement` is 1, to the dictionary
void vn_klusterBinaryRead(RecordReader &in, __VN_Model *model, int makesElement = 1);
void vn_modelClustersBinaryWrite(RecordWriter &out, __VN_Model *model);
int VN_clusterCount(__VN_Model *model);

// Removes numbers of points and polygons that the model's geometry doesn't have, and sorts the clusters
void vn_clustersDropStrays(__VN_Model *model);

// Clusters of the points and polygons that have user data. They have no name, and no codes in the file. 0: none.
kluster *vn_subelementsBinaryRead(RecordReader &in, int indexesPerPoint);
void vn_subelementsBinaryWrite(RecordWriter &out, kluster *cluster, int indexesPerPoint);

__VN_EnvSkelJnt *vn_envelopBinaryRead(RecordReader &in, __VN_Model *model);
void vn_envelopBinaryWrite(RecordWriter &out, __VN_EnvSkelJnt *joint);

// --- user data: the number of entries, then the entries

// True: "CUSA" to "CUSD": written by custom effects, which create them again for each save
bool vn_isEffectTag(const char *tag);
// Returns a new entry with a copy of the tag and without data; null: out of memory
__VN_UserNode *vn_newUserNode(const char *tag, int kind);

// Appends the entries in the order of the file
void vn_userDataRead(BinaryReader &in, __VN_UserNode **chain);

// withoutCustom: both omit the blocks of custom effects, which create them again. The size includes the entries and
// their count; the caller writes it before the data.
int64_t vn_userDataSize(const __VN_UserNode *chain, int withoutCustom, int32_t *entries);
void vn_userDataWrite(BinaryWriter &out, const __VN_UserNode *chain, int withoutCustom);

// The same as a field of a record, with its length before it
void vn_userDataBlockRead(BinaryReader &in, __VN_UserNode **chain);
void vn_userDataBlockWrite(RecordWriter &out, const __VN_UserNode *chain);

// --- appearance

__VN_Material *vn_materialBinaryRead(RecordReader &in); // adds it to the scene's list of materials
int vn_materialBinaryWrite(RecordWriter &out, const __VN_Material *material, int withTextures);
__VN_LclMap *vn_textureBinaryRead(RecordReader &in);
int vn_textureBinaryWrite(RecordWriter &out, const __VN_LclMap *texture);
__VN_Texture3D *vn_texture3DBinaryRead(RecordReader &in);
int vn_texture3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture);

// For lists of materials and textures. False: the file has only a name, which was skipped
bool vn_recordFollows(RecordReader &in);

// The textures of a model or material. Textures that are read are added to the end of the list, and counted. A model or
// material keeps only its first 3D texture
int vn_texturesBinaryRead(RecordReader &in, __VN_LclMap **chain);
void vn_texturesBinaryWrite(RecordWriter &out, const __VN_LclMap *chain);
void vn_textures3DBinaryRead(RecordReader &in, __VN_Texture3D **slot);
void vn_textures3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture);

// Puts a placeholder or null into the slot, and frees the shader that was there. `chapter` is that of such shaders.
// False: the record had no data
bool vn_udfRead(RecordReader &in, __VN_UDF **slot, VN_ChapKind chapter);
void vn_udfWrite(RecordWriter &out, const __VN_UDF *shader); // may be null
void vn_udfDropInternal(__VN_UDF **slot); // textures don't keep shaders without a file of their own
