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

// The parts that element files consist of. Readers give a new record, or null without memory; a record that the
// file's end cuts short keeps what was read. Writers give 0 for a record that isn't there.

// --- small values of cameras, lights and lattices

int vn_vectorBinaryRead(BinaryReader &in, VN_Vector *vector); // null: read and dropped, 0
int vn_vectorBinaryWrite(BinaryWriter &out, const VN_Vector *vector);
int vn_hvectorBinaryRead(BinaryReader &in, VN_Hvector *vector);
int hvectorBinaryWrite(BinaryWriter &out, const VN_Hvector *vector);

// A form code goes before these: 1 plain numbers, 2 curves, which the readers leave unread. Always 1.
int vn_valueBinaryRead(BinaryReader &in, float *value);
int vn_valueBinaryWrite(BinaryWriter &out, float value, fcurve *curve = nullptr);
int vn_value3BinaryRead(BinaryReader &in, float *a, float *b, float *c);
int vn_value3BinaryWrite(BinaryWriter &out, float a, float b, float c, fcurve *ca = nullptr,
                         fcurve *cb = nullptr, fcurve *cc = nullptr);
int vn_positionBinaryRead(BinaryReader &in, VN_Vector *position);
int vn_positionBinaryWrite(BinaryWriter &out, const VN_Vector *position);

// The same numbers in a function that describes fields for reading and for writing (records.h)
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

// What positions of old cameras and lights belong to: graph types
enum VN_PositionOwner : int32_t {
    VN_CAMERA_POSITION = 4,
    VN_CAMERA_INTEREST,
    VN_LIGHT_POSITION,
    VN_LIGHT_INTEREST
};

// Such a position may be the place of a model, which is known by its name only
struct VN_PositionConstraint {
    void *owner; // VN_Camera or light
    VN_PositionOwner kind;
    char *target; // owned
    int32_t constraint;
    VN_PositionConstraint *next;
};
extern VN_PositionConstraint *vn_cnstrLst; // all that were read, newest first

// Always 1. The position stays when the file has a model in its place
int oldpositionBinaryRead(BinaryReader &in, VN_Vector *position, void *owner, VN_PositionOwner kind);

int vn_fkeyBinaryRead(BinaryReader &in, VN_Fcvkey *key); // null: read and dropped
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

// 0 when the stream failed
int vn_nurbsCrvBinaryWrite(RecordWriter &out, __VN_NurbsCrv *curve);
int vn_nurbsSrfBinaryWrite(RecordWriter &out, VN_NurbsSrf *srf);
VN_NurbsCompCrv *vn_nurbsCompCrvBinaryRead(RecordReader &in);
int vn_nurbsCompCrvBinaryWrite(RecordWriter &out, VN_NurbsCompCrv *composite);
VN_Metaball *vn_metaballBinaryRead(RecordReader &in, __VN_Model *owner);
int vn_metaballBinaryWrite(RecordWriter &out, VN_Metaball *ball);
VN_MetaSystem *vn_metaSystemBinaryRead(RecordReader &in, __VN_Model *owner);
int vn_metaSystemBinaryWrite(RecordWriter &out, VN_MetaSystem *system); // checks the groups first

// The geometry of a model by its type. Null where a type has none.
struct GeometryChunk {
    VN_ModelType type;
    uint32_t tag; // of shape files, 0: can't have shapes
    void *(*read)(RecordReader &in, __VN_Model *owner);
    int (*write)(RecordWriter &out, void *geometry);
};

const GeometryChunk *vn_geometryChunk(VN_ModelType type);

// The geometry that weighted shapes and cluster keys start from: a new `orgdef` of the model. 0: none was read.
int vn_restGeometryRead(RecordReader &in, __VN_Model *model);

// --- what else a model carries

__VN_DynaMatterInfo *dynamatterReadBinaryChunk(RecordReader &in);
void vn_dynamatterBinaryWrite(RecordWriter &out, __VN_DynaMatterInfo *matter);

// into the model, with new joint variables and a new kinematic state
void dynajntpropReadBinaryChunk(RecordReader &in, __VN_Model *model);
void vn_dynajntpropBinaryWrite(RecordWriter &out, __VN_Model *model);

// into the model's list and, if asked, the dictionary
void vn_klusterBinaryRead(RecordReader &in, __VN_Model *model, int enlist = 1);
void vn_modelClustersBinaryWrite(RecordWriter &out, __VN_Model *model);
int VN_clusterCount(__VN_Model *model);

// Numbers of points and polygons that its geometry doesn't have go, and clusters are put in order
void vn_clustersDropStrays(__VN_Model *model);

// The clusters of points and polygons with user data have no name and no codes. 0: the model has none.
kluster *vn_subelementsBinaryRead(RecordReader &in, int indexesPerPoint);
void vn_subelementsBinaryWrite(RecordWriter &out, kluster *cluster, int indexesPerPoint);

__VN_EnvSkelJnt *vn_envelopBinaryRead(RecordReader &in, __VN_Model *model);
void vn_envelopBinaryWrite(RecordWriter &out, __VN_EnvSkelJnt *joint);

// --- user data: an entry count, then the entries

int vn_userDataOfEffect(
    const char *tag); // 1: "CUSA" to "CUSD", which custom effects make anew when they save
__VN_UserNode *vn_userNode(const char *tag,
                           int kind); // new, the tag copied, without data; null without memory

// appended in file order
void vn_userDataRead(BinaryReader &in, __VN_UserNode **chain);

// Both pass over the blocks of custom effects when told so: those are made anew by their effects. The size is
// that of the entries and their count, which whoever writes them writes first.
int64_t vn_userDataSize(const __VN_UserNode *chain, int withoutCustom, int32_t *entries);
void vn_userDataWrite(BinaryWriter &out, const __VN_UserNode *chain, int withoutCustom);

// As a field of a record: its length goes before it
void vn_userDataBlockRead(BinaryReader &in, __VN_UserNode **chain);
void vn_userDataBlockWrite(RecordWriter &out, const __VN_UserNode *chain);

// --- appearance

__VN_Material *vn_materialBinaryRead(RecordReader &in); // into the scene's chain of materials
int vn_materialBinaryWrite(RecordWriter &out, const __VN_Material *material, int withTextures);
__VN_LclMap *vn_textureBinaryRead(RecordReader &in);
int vn_textureBinaryWrite(RecordWriter &out, const __VN_LclMap *texture);
__VN_Texture3D *vn_texture3DBinaryRead(RecordReader &in);
int vn_texture3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture);

// In lists of materials and textures. False: there is only a name, which was passed over
bool vn_recordFollows(RecordReader &in);

// The textures of a model or material. Read ones join the chain at its end, and are counted; of 3D textures only the
// first stays, when there is none yet
int vn_texturesBinaryRead(RecordReader &in, __VN_LclMap **chain);
void vn_texturesBinaryWrite(RecordWriter &out, const __VN_LclMap *chain);
void vn_textures3DBinaryRead(RecordReader &in, __VN_Texture3D **slot);
void vn_textures3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture);

// Puts a placeholder into the slot, or null, and disposes of what was there. `chapter` is where such shaders are
// elements. False: the record had no data
bool vn_udfRead(RecordReader &in, __VN_UDF **slot, VN_ChapKind chapter);
void vn_udfWrite(RecordWriter &out, const __VN_UDF *shader); // may be null
void vn_udfDropInternal(__VN_UDF **slot); // textures don't keep what has no file of its own
