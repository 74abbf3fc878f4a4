#pragma once

#include <stdint.h>

#include <span>

#include "core/model/model_types.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Material;
struct __VN_Model;
struct __VN_UDF;
struct __VN_UserNode;
struct GenList;
struct glb_map;
struct VN_Bound;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_Mesh;
struct VN_Vector;

// A 2D texture lays a picture on a surface and changes the terms of the material there: each amount says how much of
// the picture goes into one term. A texture belongs to a model (a global texture, over all its materials) or to one
// material (a local one); both keep their textures in a chain, with the current one and their count.
//
// The position of the picture is set in two steps. The projection wraps a support round the model, a box, cylinder or
// sphere that `rot`, `scal` and `trans` place, and gives each point a position (u, v) on it. The placement then fits
// the picture into the support: offset, scale, repeats.

struct __VN_Tcoord {
    float u, v;
};

// VN_textureAllocate, VN_textureCopy and VN_txt2dCopy make a texture; VN_txt2dDispose frees it with what it owns.
// "frame" marks values that the renderer computes for each frame.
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

    // The placement of the picture
    float window[4];        // frame: u min, v min, u max, v max
    float windowFrac[4];    // frame: fractions of these
    float uScale, vScale;   // = 1; never 0 in a direction that wraps
    float uFactor, vFactor; // frame: texels per unit
    float uOffset, vOffset;
    float uOffsetFrac, vOffsetFrac; // frame
    int32_t uFlip, vFlip;           // frame: scale below 0
    VN_Vector geo;                  // = 1 1 1, half extents of the support
    VN_Vector ctr;                  // centre of the support
    VN_Vector rot;                  // radians
    VN_Vector trans;                // -1..1, fraction of the half extents
    VN_Vector scal;                 // = 1 1 1, at least 1
    float txtsup[4][4];             // = identity; the inverse rotation. Its rows take points into the support
    int16_t uRepeat, vRepeat;       // = 1
    int16_t uvSwap;
    int16_t uAlternate, vAlternate;   // every other repeat is mirrored
    int32_t uWrap, vWrap;             // the projection closes in this direction
    int32_t uWrapWindow, vWrapWindow; // frame

    // The changes to the material
    int16_t masking;       // = VN_MASK_NONE: what scales `blending`
    float blending;        // = 1
    int16_t effectChannel; // = VN_MASK_INTENSITY: what scales the effects; file code 31
    // Set by VN_updTxt2dEffects; the indexes are those of vn_TextureEffect
    int32_t effectOn[10];
    float ambient;                            // = .75
    float diffuse;                            // = 1
    float specular, reflection, transparency; // the last two may be below 0 (inverted)
    float spareAmount;                        // file code 17, copied and compared
    float roughness;                          // bump
    float refMap;                             // = 1; strength of a reflection map
    float renderAmount[8];                    // frame: by vn_TextureEffect, for texels of 0..255
    float rotation;                           // of the picture, radians
    __VN_LclMap *next;                        // same model or material
    int16_t forceTransparency;                // black and white texels are transparent; file code 35
    int32_t glTexId;   // = -1; index of its element in TEXTURES2D, or of an earlier one with the same picture
    uint16_t glUpdate; // = 3; bits of vn_TextureUpdate: what the display still has to do
    __VN_UDF *shader;  // owned
    int16_t dialogFlag70; // roughness displaces instead of bumping, file code 37
    // The display repeats the picture without end, and ignores its transparency; file code 0x0234
    int16_t glFlagA;
    int16_t glFlagB; // the display shows live video; file code 0x0233

    // The support as last measured, for the model with the element index `boundKey`
    VN_Vector boundMin, boundMax; // = -1 -1 -1, 1 1 1
    int32_t boundKey;             // = -1: it must be measured
    float cylRadius, sphRadius;   // = 1
    int16_t flag544;         // = 1; set by the parameter VN_FCV_TEXTURE2D_FLAG, but no picture depends on it
    __VN_UserNode *userData; // owned
};

// Work that a changed texture leaves to the display; bits of __VN_LclMap::glUpdate
enum vn_TextureUpdate : int {
    VN_UPDATE_PICTURE = 1,     // read it again
    VN_UPDATE_COORDINATES = 2, // compute them again
    VN_UPDATE_DEFINITION = 4,  // pass the picture to the display again
    VN_UPDATE_VIDEO = 8,       // it shows live video
    VN_UPDATE_ALL = VN_UPDATE_PICTURE | VN_UPDATE_COORDINATES | VN_UPDATE_DEFINITION
};

extern __VN_LclMap VN_defaultMap; // the defaults; its method is that of VN_t2dSetDefaultMethod
extern int32_t VN_globalTextures; // = 1; commands work on the model's textures, 0: on the material's

// ---- Life

__VN_LclMap *VN_textureAllocate(); // new, with defaults; null out of memory

// Sets the defaults; `picName` gets a new text: free an old one before
void VN_textureInitialize(__VN_LclMap *texture);
void VN_t2dSetDefaultMethod(int method); // projection of new textures; set it back to VN_T2D_XY afterwards

// Returns a new texture with its own texts and shader instance, for the working record of file readers
__VN_LclMap *VN_textureCopy(__VN_LclMap *source);

// Returns a new texture for a duplicate in a scene: without picture entry, and not linked
__VN_LclMap *VN_txt2dCopy(__VN_LclMap *source);

// What happens to the destination's shader instance: it becomes the source's, it is disposed and replaced by a copy, or
// it becomes null. Any other value leaves it as it is
enum VN_ShaderCopyType : int32_t { VN_SHADERCOPY_SHARE, VN_SHADERCOPY_COPY, VN_SHADERCOPY_NONE };

// Copies all settings and names. The old user data of the destination aren't freed: the caller owns them now
void VN_txt2dTransfer(__VN_LclMap *source, __VN_LclMap *destination, VN_ShaderCopyType copyType);
void vn_shaderTransfer(__VN_UDF *source, __VN_UDF **slot, VN_ShaderCopyType copyType); // the shader alone

// Gives the texture a registered copy of the shader. An instance that the texture has already, as VN_txt2dCopy makes
// one, is only registered; a null shader changes nothing
void VN_copyT2DShader(__VN_LclMap *texture, __VN_UDF *shader);

// Frees the record and what it owns, and nulls the pointer; unlink the texture before. `model` may be null
void VN_txt2dDispose(__VN_Model *model, __VN_LclMap **texture);

// Frees the whole chain of an owner, and removes the textures from the scene. The caller updates current texture and
// count
void vn_textureChainDispose(__VN_LclMap **first);

// Returns 1 if two textures, with those behind them in their chains, look the same apart from their pictures
int vn_textureEqual(const __VN_LclMap *a, const __VN_LclMap *b);

// ---- After a change of settings

// Marks the texture as unsaved, and redraws it with its models and materials
void VN_texture2DSetDirty(__VN_LclMap *texture);
void VN_updTxt2dEffects(__VN_LclMap *texture); // updates `effectOn`; call it if amounts or method change

// Sets the wrap flags by the method, then limits the scale; model may be null
void VN_txt2dSetWrap(__VN_Model *model, __VN_LclMap *texture);
void VN_txt2dSetScale(__VN_LclMap *texture); // limits the scale where the texture wraps: -1..1, never 0
// Lets the display read the model's textures again. recursive 1: also for sons that show its materials
void vn_mdlTxtSetDirtyHW(__VN_Model *model, int recursive);

// Sets the method. Returns 0: done, or 4: refused. It refuses unknown methods, and changes between reflection
// maps and other methods while the texture has a shader
int VN_validTxt2dMethod(__VN_LclMap *texture, int method);

// Returns true if a picture that the drawing layer has read for one texture can be used for the other
bool vn_textureShowsSame(const __VN_LclMap *a, const __VN_LclMap *b);

// The size of the texture's picture, read from its file; not 0 if it can't be read. The pointers may be null
int vn_txt2dPictureSize(const __VN_LclMap *texture, int *width, int *height);

// Call it before the crop window is read or changed: while cropping is off, it sets the window to the whole picture
void vn_txt2dResetCropIfOff(__VN_LclMap *texture);

// Call it after `cropU` was stored: it is limited to the picture; not 0 if the picture can't be read
int VN_validTxt2dCropU(__VN_LclMap *texture);

// value counts rows from the bottom; which 1 (minimum) sets cropV[1], 0 (maximum) cropV[0]
int VN_validTxt2dCropV(__VN_LclMap *texture, int value, int which);
int VN_validTxt2dURepeat(__VN_LclMap *texture, int count); // SETS it, at least 1; returns 0
int VN_validTxt2dVRepeat(__VN_LclMap *texture, int count); // SETS it, at least 1; returns 0

// Sets a component of `scal`, to which `field` points; at least 1
int VN_validTxt2dWindowScal(__VN_LclMap *texture, float *field, float value);

// Sets a component of `trans`, to which `field` points; -1..1
int VN_validTxt2dWindowTrans(__VN_LclMap *texture, float *field, float value);

// ---- On models and materials

bool vn_textureChainHolds(const __VN_LclMap *first, const __VN_LclMap *texture);

// Appends a texture to the chain of its owner and makes it current. The arguments are (&model->txt, &model->gTxt,
// &model->nbTxt, t) or (&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, t). The caller adds the
// relation
void vn_textureLink(__VN_LclMap **first, __VN_LclMap **current, int32_t *count, __VN_LclMap *texture);

// For `report`: what happens if the owner has no texture
enum vn_MissingTexture : int32_t { VN_ACCEPT_MISSING, VN_REPORT_MISSING };

// Removes a texture from its owner, with the relation, and returns 1. The texture isn't freed, and its `next` stays,
// since models that share textures need it
int VN_texture2Dgdisassociate(__VN_Model *model, __VN_LclMap *texture, int report);
int VN_texture2Dldisassociate(__VN_Material *material, __VN_LclMap *texture, int report);

// Make a texture of the model or its materials current, or one of this material. 0: it isn't there
int vn_texture2DgSetCurrent(__VN_Model *model, __VN_LclMap *texture);
int vn_texture2DlSetCurrent(__VN_Material *material, __VN_LclMap *texture);

// As VN_glbDuplic says, or all
enum vn_TextureCopies : int32_t { VN_COPY_CHOSEN_TEXTURES, VN_COPY_ALL_TEXTURES };
enum vn_CopiedProjection : int32_t { VN_KEEP_PROJECTION, VN_FIT_PROJECTION };

// Copies 2D and 3D textures. force: vn_TextureCopies; fit: vn_CopiedProjection
void VN_txtCopyFromSetup(__VN_Model *source, __VN_Model *target, int force, int fit);
void VN_textureSetGlobal(); // VN_globalTextures = 1: work on the model's textures
void VN_textureSetLocal();  // VN_globalTextures = 0: work on the material's textures

// The current texture of the model or of its material, as VN_globalTextures says; may be null
__VN_LclMap *VN_modelGetCurrentTexture(__VN_Model *model);

// The textures of a model that have one method: an entry for each material with such textures
struct VN_MatAndTxt2D {
    __VN_Material *material; // null = the model's own textures
    GenList *textures;       // the list is owned, the textures aren't
};

// Returns a new list of VN_MatAndTxt2D, null if no texture has the method. Free it by VN_genListDestroy with
// VN_matAndTxt2DDestroy
GenList *VN_mdlGetMatAndTxt2D(__VN_Model *model, int method);
void VN_matAndTxt2DDestroy(void **entry); // release function of that list, so it takes void **

// ---- Pictures. Each is read once for all textures that show it with the same crop window

// A picture in use; the list begins at VN_GrafList::mapList. VN_global2dMapInsert makes an entry, VN_global2dMapRemove
// frees it with its last user; it is the data of a PICTURES element
struct glb_map {
    char *name; // without ".pic"
    int32_t crop;
    int16_t cropUMin, cropUMax, cropVMin, cropVMax;
    int32_t nbUsers;
    int32_t width, height; // 0 until read
    // 5 bytes a texel R, G, B, A, (min + max) / 2 of RGB; rows of width + 3; points at row 1, column
    // 1 of the block: free texels - 5 * (width + 4)
    uint8_t *texels;
    uint64_t fileState; // state of the file when the texels were read; 0: the next render reads them again
    glb_map *next;
};

glb_map *VN_getMapsList(); // head of the scene's pictures in use

// Finds the picture file of the frame and sets `mapEntry`; 0 without a file name. Remove the old entry before
int VN_global2dMapInsert(__VN_LclMap *texture, int frame);

// Like VN_global2dMapInsert, for a texture that may already have an entry: it is kept, with its texels, while picture
// and crop window are the same
bool vn_global2dMapUpdate(__VN_LclMap *texture, int frame);

// Takes the address of a texture's `mapEntry`: removes a user from the entry and nulls the field
void VN_global2dMapRemove(glb_map **mapEntry);
void VN_globalMapListBuild();  // makes entries for all textures of the scene at the current frame
void VN_globalMapListDelete(); // frees all entries, nulls every `mapEntry`

// Sets `fileName` for a frame; null if a script can't be read
void VN_setFileName(__VN_LclMap *texture, int frame);
char *VN_stripPicExtension(char *text); // trims blanks and ".pic" in place; null when nothing is left

// For a texture that was read from `db` but names a picture in another database, of which `db` may be a copy: if `db`
// has a picture of the same name, the texture shows that one
void vn_texture2DUseOwnDatabase(const VN_DbInfo *db, VN_ElemDict *dict, __VN_LclMap *texture);

// Looks for a texture's picture under its own name, in the texture directory, and among the pictures of the databases.
// Returns 1 and corrects the names if it is found. Else returns 0: the texture keeps its name, since the picture may
// come back, and shows the stand-in until then. Pass recursing 0; copyMode 1: without messages
int VN_texture2DVerifyPicturePath(VN_DbDir *dirs, VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *element,
                                  int recursing, int copyMode);

// The same for a texture without element
int VN_texture2DVerifyTexturePath(VN_DbDir *dirs, VN_ElemDict *dict, __VN_LclMap *texture);

// ---- From points to positions in the picture
//
//     VN_txtProjectionInfo(model, texture, &bound, &size, &centre);
//     centre = vn_txtTranslatedCentre(texture, centre);
//     VN_mapTcoordCompute(texture, point, &pair, &bound, &size, &centre);

// The texture's support on the model, in the support's own axes. Measured once, until VN_texture2DSetDirty is called
void VN_txtProjectionInfo(__VN_Model *model, __VN_LclMap *texture, VN_Bound *bound, VN_Vector *size,
                          VN_Vector *centre);
VN_Vector vn_txtTranslatedCentre(const __VN_LclMap *texture,
                                 VN_Vector centre); // adds the texture's translation

// Bits for the corners of a face
enum vn_SeamSide : int {
    VN_AFTER_SEAM = 1,
    VN_BEFORE_SEAM = 2,
    VN_ACROSS_SEAM = VN_AFTER_SEAM | VN_BEFORE_SEAM
};

// Computes the texture coordinates of a point in the undeformed shape (VN_RVertex::refPosition); they stay as they
// are for the surface's own coordinates and reflections. The ends of a picture that goes round the model meet at a
// seam, and faces across the seam must be corrected. So the result says where the point lies: VN_AFTER_SEAM in the
// first quarter of the picture, VN_BEFORE_SEAM in the last, else 0
int VN_mapTcoordCompute(__VN_LclMap *texture, VN_Vector point, __VN_Tcoord *out, const VN_Bound *bound,
                        const VN_Vector *size, const VN_Vector *centre);

// Corrects the coordinates of a polygon's corners in a picture that goes round the model: across the seam they run on
// past 1, and a corner at a pole, where all columns meet, gets the column between the others. Returns true if they
// changed
bool vn_txtJoinEnds(const __VN_LclMap &texture, std::span<__VN_Tcoord> corners);

// Applies the texture's placement to a position on the support, for coordinates that are stored in a surface. Where a
// picture needs a second copy at its seam (VN_picEnlarge), the result lies in the enlarged picture
void VN_txtApplyTransform(__VN_LclMap *texture, __VN_Tcoord *pair);

// Converts a position on the support into one in the picture: 0 to 1 in its first repeat. copies: the number of copies
// that a wider picture holds side by side
void vn_txtIntoPicture(const __VN_LclMap *texture, __VN_Tcoord *pair, float copies = 1);

// The bounds that the support is computed from: those of the model's render vertices, turned by these angles (radians).
// The vertices are made if needed. The radii aren't computed while VN_viewerUpdOpt has VN_UPDOPT_WITHOUT_RADII
void VN_modelComputeRotBounding(__VN_Model *model, const VN_Vector *rotation, VN_Vector *min, VN_Vector *max,
                                float *cylRadius, float *sphRadius);
VN_Vector VN_modelCtrBbox(__VN_Model *unused, VN_Vector min, VN_Vector max); // the middle

// The half extents of the support: of the box, of the cylinder (x and z are its radius) or of the sphere
VN_Vector VN_modelGeoBbox(__VN_Model *unused, int method, VN_Vector min, VN_Vector max, float cylRadius,
                          float sphRadius);

// ---- Projections are stored as texture coordinates of a mesh, corner by corner

// Returns u, v of each corner; ofWorkingCopy 0: of the first shape; null: no mesh, or a texture without projection
// (VN_T2D_UV)
float *VN_meshGetUVTextureProjection(__VN_Model *model, __VN_LclMap *texture, int ofWorkingCopy);

// Stores the projection in the corners of polygons with that material, -1: of all polygons
void VN_meshProjection2Uv(__VN_Model *model, __VN_LclMap *texture, int recursive, int material);

// Stores the texture's projection on `source`, as the renderer computes it, but without the placement, which stays in
// the texture. It goes into corners with that material (-1: all) of a mesh that has the source's points, or of all
// shapes of a model. If the mesh has other points, `into` transforms them into the source's axes
void vn_meshTakeProjection(VN_Mesh *mesh, __VN_Model *source, __VN_LclMap *texture, int material,
                           const float (*into)[4] = nullptr);
void vn_modelTakeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *texture, int material);

void VN_meshInitializeUv(__VN_Model *model, int recursive, int material); // sets them to 0

// The range of coordinates that polygons with the current material cover
void vn_getMaterialZone(__VN_Model *model, __VN_LclMap *texture, float *uMin, float *vMin, float *uMax,
                        float *vMax);

// ---- The support, and live video

void vn_adjustTxtSupportCoords(__VN_LclMap *texture); // limits `trans` by the method

int vn_elemIsSirius(VN_ElemDict *dict, int index); // 1: the 2D texture with this index shows live video
