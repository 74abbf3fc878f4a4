#pragma once

#include <stdint.h>

#include <span>

#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Material;
struct __VN_Model;
struct __VN_UDF;
struct __VN_UserNode;
struct GenList;
struct glb_map;
struct VN_Bound;
struct VN_CropView;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_Mesh;
struct VN_Vector;

// A 2D texture lays a picture on a surface and changes the terms of the material there: each amount says how much of
// the picture goes into one of them. It belongs to a model (a global texture, over all its materials) or to one
// material (a local one); both keep theirs in a chain, with the current one and their count.
//
// How the picture lies is set in two steps. The projection wraps a support round the model, a box, cylinder or sphere
// that `rot`, `scal` and `trans` place, and gives each point a place (u, v) there. The placement then fits the picture
// into it: offset, scale, repeats.

struct __VN_Tcoord {
    float u, v;
};

// VN_textureAllocate, VN_textureCopy and VN_txt2dCopy make one; VN_txt2dDispose frees it with what it owns. "Frame"
// marks what the renderer works out for each frame.
struct __VN_LclMap {

    // The picture
    // = copy of "NO_NAME"; picture or script file as given, without ".pic"; file code 1
    char *picName;
    char *name;          // element name
    char *fileName;      // picture to read at the current frame
    char *frameName;     // last name read from a script
    glb_map *mapEntry;   // shared, counted
    int16_t anim;        // VN_T2dAnimation
    int16_t method;      // = default method
    int16_t interpolate; // = 1
    int16_t cropOn;      // also the "16-bit setting" of paint clips
    int16_t cropU[2];    // min, max column
    int16_t cropV[2];    // top, bottom row, counted from the top
    int16_t cropSpare;   // second half of file code 25, copied with cropV, written back as read

    // The placement. Whoever saves and restores the block from window to txtsup takes it by these fields' offsets
    float window[4];        // frame: u min, v min, u max, v max
    float windowFrac[4];    // frame: fractions of these
    float uScale, vScale;   // = 1; never 0 where it wraps
    float uFactor, vFactor; // frame: texels per unit
    float uOffset, vOffset;
    float uOffsetFrac, vOffsetFrac; // frame
    int32_t uFlip, vFlip;           // frame: scale below 0
    VN_Vector geo;                  // = 1 1 1, half extents of the support
    VN_Vector ctr;                  // its centre
    VN_Vector rot;                  // radians
    VN_Vector trans;                // -1..1, fraction of the half extents
    VN_Vector scal;                 // = 1 1 1, at least 1
    float txtsup[4][4];             // = identity; inverse of rot: its rows take a point into the support
    int16_t uRepeat, vRepeat;       // = 1
    int16_t uvSwap;
    int16_t uAlternate, vAlternate;   // every other repeat is mirrored
    int32_t uWrap, vWrap;             // the projection closes
    int32_t uWrapWindow, vWrapWindow; // frame

    // What it does to the material
    int16_t masking;       // = 3; blend by 1 alpha, 2 intensity, else constant
    float blending;        // = 1
    int16_t effectChannel; // = 2; 1 alpha, else intensity; file code 31
    // by VN_updTxt2dEffects: 0 ambient, 1 diffuse, 2 specular, 3 reflection, 4 transparency, 7 roughness, 9 is a
    // reflection map
    int32_t effectOn[10];
    float ambient;                            // = .75
    float diffuse;                            // = 1
    float specular, reflection, transparency; // the last two may be below 0 (inverted)
    float spareAmount;                        // file code 17, copied and compared
    float roughness;                          // bump
    float refMap;                             // = 1
    float renderAmount[8];                    // frame: the eight above, in this order, for texels of 0..255
    float rotation;                           // of the picture, radians
    __VN_LclMap *next;                        // same model or material
    VN_CropView *cropView;                    // while an editor runs
    int16_t forceTransparency;                // file code 35
    int32_t glTexId; // = -1; index of its element in TEXTURES2D, or of one before it whose picture it shares
    uint16_t glUpdate;    // = 3; 1 read picture, 2 coordinates, 4 define, 8 video
    __VN_UDF *shader;     // owned
    int16_t dialogFlag70; // roughness displaces instead of bumping, file code 37
    int16_t glFlagA;      // file 0x0234: GL repeat, three components
    int16_t glFlagB;      // file 0x0233: live video

    // The support as it was measured last, for the model with the element index `boundKey`
    VN_Vector boundMin, boundMax; // = -1 -1 -1, 1 1 1
    int32_t boundKey;             // = -1: measure it anew
    float cylRadius, sphRadius;   // = 1
    int16_t flag544;              // = 1, VN_FCV_TEXTURE2D_FLAG
    __VN_UserNode *userData;      // owned
};

extern __VN_LclMap VN_defaultMap; // the defaults; method follows VN_t2dSetDefaultMethod
extern int32_t VN_globalTextures; // = 1; work on the model's textures, 0 on the material's

// ---- Life

__VN_LclMap *VN_textureAllocate(); // new, with defaults; null out of memory

// defaults into a record, `picName` a new text: free an old one first
void VN_textureInitialize(__VN_LclMap *texture);
void VN_t2dSetDefaultMethod(int method); // projection of new textures; put 1 back

// new, own texts and shader instance; for the file readers' working record
__VN_LclMap *VN_textureCopy(__VN_LclMap *source);

// new, to duplicate one in a scene: no picture entry yet, not linked
__VN_LclMap *VN_txt2dCopy(__VN_LclMap *source);

// What becomes of the destination's shader instance: it points to the source's; it is disposed and a copy takes its
// place; it has none. Any other value leaves it
enum VN_ShaderCopyType : int32_t { VN_SHADERCOPY_SHARE, VN_SHADERCOPY_COPY, VN_SHADERCOPY_NONE };

// All settings and names. The destination's own user data are not freed: they are the caller's from now on
void VN_txt2dTransfer(__VN_LclMap *source, __VN_LclMap *destination, VN_ShaderCopyType copyType);
void vn_shaderTransfer(__VN_UDF *source, __VN_UDF **slot, VN_ShaderCopyType copyType); // the shader alone

// copies into an empty slot; an instance already there (VN_txt2dCopy made one) is only registered;
// null does nothing
void VN_copyT2DShader(__VN_LclMap *texture, __VN_UDF *shader);

// frees record and contents, nulls the pointer; unlink it before; model may be null
void VN_txt2dDispose(__VN_Model *model, __VN_LclMap **texture);

// Frees an owner's whole chain, given by its first: out of the scene too. Current one and count are the caller's
void vn_textureChainDispose(__VN_LclMap **first);

// 1 when two textures, with the chains behind them, would look the same but for their pictures
int vn_textureEqual(const __VN_LclMap *a, const __VN_LclMap *b);

// ---- After a change of settings

// it is to be saved, and drawn again with its models and materials
void VN_texture2DSetDirty(__VN_LclMap *texture);
void VN_updTxt2dEffects(__VN_LclMap *texture); // `effectOn` after a change of amounts or method

// wrap flags from the method, then the scale limits; model may be null
void VN_txt2dSetWrap(__VN_Model *model, __VN_LclMap *texture);
void VN_txt2dSetScale(__VN_LclMap *texture); // where it wraps: -1..1, never 0
void vn_mdlTxtSetDirtyHW(__VN_Model *model,
                         int recursive); // display only; 1: with the sons that show its materials

// Setters that check. The first refuses a step into or out of the reflection maps while a shader is attached
int VN_validTxt2dMethod(__VN_LclMap *texture, int method);

// 1 when a picture that the drawing layer has read for one serves the other, too
int vn_textureShowsSame(const __VN_LclMap *a, const __VN_LclMap *b);

// of its picture as the file tells it, not 0 when that can't be read; outs may be null
int vn_txt2dPictureSize(const __VN_LclMap *texture, int *width, int *height);

// Before the crop window is read or changed: without cropping it is the whole picture, whatever was left in it
void vn_txt2dOpenWindow(__VN_LclMap *texture);

// after `cropU` was stored: clamps it to the picture; not 0 when that can't be read
int VN_validTxt2dCropU(__VN_LclMap *texture);

// value counted from below: which 1 (minimum) sets cropV[1], 0 (maximum) cropV[0]
int VN_validTxt2dCropV(__VN_LclMap *texture, int value, int which);
int VN_validTxt2dURepeat(__VN_LclMap *texture, int count); // at least 1
int VN_validTxt2dVRepeat(__VN_LclMap *texture, int count); // at least 1

// field: a component of `scal`; at least 1
int VN_validTxt2dWindowScal(__VN_LclMap *texture, float *field, float value);

// field: a component of `trans`; -1..1
int VN_validTxt2dWindowTrans(__VN_LclMap *texture, float *field, float value);

// ---- On models and materials

int vn_textureChainHolds(const __VN_LclMap *first, const __VN_LclMap *texture);

// Behind the last one of an owner's chain; it becomes the current one: (&model->txt, &model->gTxt, &model->nbTxt, t)
// or (&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, t). The relation is the caller's
void vn_textureLink(__VN_LclMap **first, __VN_LclMap **current, int32_t *count, __VN_LclMap *texture);

// 1 taken off the model, with the relation; report 1 = message when it has no texture at all. The texture lives on,
// and its `next` stays, which models that share textures need
int VN_texture2Dgdisassociate(__VN_Model *model, __VN_LclMap *texture, int report);
int VN_texture2Dldisassociate(__VN_Material *material, __VN_LclMap *texture, int report);

int vn_texture2DgSetCurrent(__VN_Model *model, __VN_LclMap *texture); // its own or a material's; 0 not there
int vn_texture2DlSetCurrent(__VN_Material *material, __VN_LclMap *texture);

// copies 2D and 3D textures; force 1 whatever VN_glbDuplic says; fit 1 adapts the projection
void VN_txtCopyFromSetup(__VN_Model *source, __VN_Model *target, int force, int fit);
void VN_textureSetGlobal();
void VN_textureSetLocal(); // VN_globalTextures = 0: work on the material's textures

// by VN_globalTextures the model's or its material's; or null
__VN_LclMap *VN_modelGetCurrentTexture(__VN_Model *model);

// The textures of a model that have one method, for each of its materials that has some
struct VN_MatAndTxt2D {
    __VN_Material *material; // null = the model's own
    GenList *textures;       // owned, the textures not
};

// new list of VN_MatAndTxt2D, null when no texture has the method; VN_genListDestroy frees it with VN_matAndTxt2DDestroy
GenList *VN_mdlGetMatAndTxt2D(__VN_Model *model, int method);
void VN_matAndTxt2DDestroy(void **entry); // release function of that list, so it takes void **

// ---- Pictures. Each is read once for all textures that show it with the same crop window

// A picture in use; the head of the list is VN_GrafList::mapList. VN_global2dMapInsert makes it,
// VN_global2dMapRemove frees it with its last user; it is the data of a PICTURES element
struct glb_map {
    char *name; // without ".pic"
    int32_t crop;
    int16_t cropUMin, cropUMax, cropVMin, cropVMax;
    int32_t nbUsers;
    int32_t width, height; // 0 until read
    // 5 bytes a texel R, G, B, A, (min + max) / 2 of RGB; rows of width + 3; points at row 1, column
    // 1 of the block: free texels - 5 * (width + 4)
    uint8_t *texels;
    uint64_t fileState; // that they were read from; 0: the next render reads them anew
    glb_map *next;
};

glb_map *VN_getMapsList(); // head of the scene's pictures in use

// picks the frame's file, fills `mapEntry`; 0 without a file name; remove the old entry first
int VN_global2dMapInsert(__VN_LclMap *texture, int frame);

// Fills it for a texture that may have an entry: it stays, with its texels, while it is the right one. Pictures and
// crop windows change between frames
int vn_global2dMapUpdate(__VN_LclMap *texture, int frame);

// address of a texture's `mapEntry`: one user less, field nulled
void VN_global2dMapRemove(glb_map **mapEntry);
void VN_globalMapListBuild();  // entries for all textures of the scene at the current frame
void VN_globalMapListDelete(); // frees all entries, nulls every `mapEntry`

// `fileName` at that frame; null when a script can't be read
void VN_setFileName(__VN_LclMap *texture, int frame);
char *VN_stripPicExtension(char *text); // trims blanks and ".pic" in place; null when nothing is left

// A texture that was read from that database, and names a picture in another one, shows the picture of the same name in
// its own, if there is one: the database may be a copy of the other
void vn_texture2DUseOwnDatabase(const VN_DbInfo *db, VN_ElemDict *dict, __VN_LclMap *texture);

// Looks for a texture's picture where it may have gone: under its own name, in the texture directory, among the
// pictures of the databases. 1 found, names corrected; 0 not: the texture keeps its name, for the picture may come
// back, and shows the stand-in until then. recursing 0; copyMode 1: nothing is told
int VN_texture2DVerifyPicturePath(VN_DbDir *dirs, VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *element,
                                  int recursing, int copyMode);

// for a texture without element
int VN_texture2DVerifyTexturePath(VN_DbDir *dirs, VN_ElemDict *dict, __VN_LclMap *texture);

// ---- From points to places in the picture
//
//     VN_txtProjectionInfo(model, texture, &bound, &size, &centre);
//     centre = vn_txtMovedCentre(texture, centre);
//     VN_mapTcoordCompute(texture, point, &pair, &bound, &size, &centre);

// The support on the model, in its own frame. Measured once and kept until VN_texture2DSetDirty
void VN_txtProjectionInfo(__VN_Model *model, __VN_LclMap *texture, VN_Bound *bound, VN_Vector *size,
                          VN_Vector *centre);
VN_Vector vn_txtMovedCentre(const __VN_LclMap *texture, VN_Vector centre); // by the texture's translation

// The pair of a point at rest (VN_RVertex::refPosition); untouched for own coordinates and reflections. Where a
// picture goes round the model its ends meet at the seam, and a face across it must be mended. The result tells the
// sides: 1 in the first quarter, 2 in the last
int VN_mapTcoordCompute(__VN_LclMap *texture, VN_Vector point, __VN_Tcoord *out, const VN_Bound *bound,
                        const VN_Vector *size, const VN_Vector *centre);

// The coordinates of a polygon's corners, where a picture goes round the model: behind its ends they run on past 1, and a
// corner at a pole, which has all columns of the picture, takes the one between the others. True: they changed
bool vn_txtJoinEnds(const __VN_LclMap &texture, std::span<__VN_Tcoord> corners);

// For a pair that becomes the surface's own: these are placed again, so that the placement has to come out before
void VN_txtApplyTransform(__VN_LclMap *texture, __VN_Tcoord *pair);

// In the picture: 0 to 1 where it lies first. copies: it lies so often side by side in a wider one
void vn_txtIntoPicture(const __VN_LclMap *texture, __VN_Tcoord *pair, float copies = 1);

// What the support is measured by: the model's render vertices, turned by these angles (radians). Makes them first
// if need be. The radii are left alone while VN_viewerUpdOpt has 0x20
void VN_modelComputeRotBounding(__VN_Model *model, const VN_Vector *rotation, VN_Vector *min, VN_Vector *max,
                                float *cylRadius, float *sphRadius);
VN_Vector VN_modelCtrBbox(__VN_Model *unused, VN_Vector min, VN_Vector max); // the middle

// half extents: of the box, of the cylinder (x and z its radius) or of the sphere
VN_Vector VN_modelGeoBbox(__VN_Model *unused, int method, VN_Vector min, VN_Vector max, float cylRadius,
                          float sphRadius);

// Projections become the own coordinates of a mesh, corner by corner

// u, v of each corner; working 0 = first shape; null: no mesh, or method 4
float *VN_meshGetUVTextureProjection(__VN_Model *model, __VN_LclMap *texture, int working);

// stores them in the corners; material -1 all
void VN_meshProjection2Uv(__VN_Model *model, __VN_LclMap *texture, int recursive, int material);

// As the renderer projects it on `source`, without the placement, which the texture keeps. Corners with that material (-1 all)
// of a mesh with the source's points, or of all shapes of a model. With `into`, which leads to the source's axes, the mesh has
// points of its own
void vn_meshTakeProjection(VN_Mesh *mesh, __VN_Model *source, __VN_LclMap *texture, int material,
                           const float (*into)[4] = nullptr);
void vn_modelTakeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *texture, int material);

void VN_meshInitializeUv(__VN_Model *model, int recursive, int material); // sets them to 0

// range covered by the current material
void vn_getMaterialZone(__VN_Model *model, __VN_LclMap *texture, float *uMin, float *vMin, float *uMax,
                        float *vMax);

// ---- The support, and live video

void vn_adjustTxtSupportCoords(__VN_LclMap *texture); // limits `trans` by the method

int vn_elemIsSirius(VN_ElemDict *dict, int index); // 1 = the 2D texture shows live video
