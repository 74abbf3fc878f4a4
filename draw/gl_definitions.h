#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_LclMap;
struct light;
struct VN_ElemDict;
struct VN_GraphicProps;
struct VN_PictureRGBA;

// Defines a scene's materials, 2D textures and lights in the drawing layer. The layer keeps a set of definitions for
// each window, under numbers that drawing binds: the default material is 1, the material and the texture of element i
// are i + 2. Up to eight lights that are on are bound to slots 0 to 7, in the order of their elements.
//
// A function that changes an object marks it, and the next definition takes the change over: `dirty` marks materials
// and lights, `glUpdate` marks textures. A reset marks all of them, which a new window needs. All functions work on the
// current window. Return values are VN_DrawAnswer.

// Selective lights, which light only some models, with their slots: drawing switches them off for all other models
struct VN_SelLights {
    int32_t count;
    struct {
        light *source;
        int32_t slot;
    } entries[8];
};
extern VN_SelLights VN_selLights;

// Call before a scene is drawn: defines lights, materials and, if they are shown, textures. If the user stops it, the
// objects that are not yet defined stay marked
int VN_initGraphic(VN_ElemDict *dict, VN_GraphicProps *props);

// Mark all materials, or all 2D textures, so that they are defined again
void VN_matReset(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_txtReset(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_lightReset(VN_ElemDict *dict); // also switches all lights off

// Define all marked objects. A texture without a picture is reported on standard error, and the other textures are
// defined
int VN_matDefineAll(VN_ElemDict *dict, VN_GraphicProps *props);
int VN_txtDefineAll(VN_ElemDict *dict, VN_GraphicProps *props);
// With props->headLight: only the light along the view
int VN_lightDefineAll(VN_ElemDict *dict, VN_GraphicProps *props);

// List the marked elements, so that the other windows can define them too. *list: null, or malloc'ed and the caller's
// to free
void VN_matGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);
void VN_txtGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);
void VN_lightGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);

// Define the listed elements, marked or not. Lights get the slots from 0 on, so the list must hold all lights that are
// on
int VN_matDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);
int VN_txtDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);
int VN_lightDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);

// Define one object. An animated material counts as marked
int VN_matDefine(VN_ElemDict *dict, __VN_Elem *elem, int index, VN_GraphicProps *props);
int VN_txtDefine(__VN_LclMap *texture, VN_GraphicProps *props);
int VN_lightDefine(__VN_Elem *elem, int slot, VN_GraphicProps *props);

// Defines a texture with another picture than that of its file, until the texture is marked and defined anew. The
// picture must be cropped already; it is disposed of here
void vn_txtDefinePicture(__VN_LclMap *texture, VN_PictureRGBA *picture, const VN_GraphicProps &props);
void VN_matDefineDefault();
void VN_lightDefineDefault();
void VN_lightDefineHeadLight(VN_GraphicProps *props);
void VN_glLight(int slot, int definition); // 0 switches the slot off

// The live picture of the video board, which starts with its top row, needs its own texture matrix
enum : int { VN_LIVE_PICTURE = 1 };     // number of its texture
void vn_siriusSetMatrix();              // turns LIVE VIDEO the right way up
void vn_siriusResetMatrix(int texture); // restores the matrix after this texture

void vn_txtClear(); // has the blending defined again; call when props->glbVar->blending has changed

// Call with 1 before and 0 after state changes that keep textures. It has an effect only with
// VN_SHADE_TEXTURE_NO_RELOAD
void VN_txtDisableDirtyReset(int on);
int VN_txtEnvValid(VN_ElemDict *dict, int index); // 1: the texture is an environment map
