#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_LclMap;
struct light;
struct VN_ElemDict;
struct VN_GraphicProps;
struct VN_PictureRGBA;

// Materials, 2D textures and lights of a scene as the drawing layer knows them. It keeps definitions of its own, a set
// for each window, under numbers that drawing binds: the default material is 1, the material and the texture of
// element i are i + 2. Up to eight lights that are on are bound to slots 0 to 7, in the order of their elements.
//
// Who changes an object marks it, and the next definition takes it over: `dirty` of materials and lights, `glUpdate`
// of textures. A reset marks all of them, as a new window needs it. Everything works on the current window. Answers are
// VN_DrawAnswer.

// Lights that only some models take, with their slots: drawing switches them off for the others
struct VN_SelLights {
    int32_t count;
    struct {
        light *source;
        int32_t slot;
    } entries[8];
};
extern VN_SelLights VN_selLights;

// Before a scene is drawn: lights, materials and, where they are shown, textures. What is stopped stays marked
int VN_initGraphic(VN_ElemDict *dict, VN_GraphicProps *props);

void VN_matReset(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_txtReset(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_lightReset(VN_ElemDict *dict); // and switches all off

// What is marked. A texture without picture is told on the standard error, and the others go on
int VN_matDefineAll(VN_ElemDict *dict, VN_GraphicProps *props);
int VN_txtDefineAll(VN_ElemDict *dict, VN_GraphicProps *props);
int VN_lightDefineAll(VN_ElemDict *dict,
                      VN_GraphicProps *props); // or the one along the view: props->headLight

// Elements that are marked, for the other windows that show them. *list null or malloc'ed: the caller's to free
void VN_matGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);
void VN_txtGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);
void VN_lightGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *props);

// These again, marked or not. Lights take the slots from 0 on, so give all that are on
int VN_matDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);
int VN_txtDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);
int VN_lightDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props);

// One of them. An animated material counts as marked
int VN_matDefine(VN_ElemDict *dict, __VN_Elem *elem, int index, VN_GraphicProps *props);
int VN_txtDefine(__VN_LclMap *texture, VN_GraphicProps *props);
int VN_lightDefine(__VN_Elem *elem, int slot, VN_GraphicProps *props);

// A texture with another picture than that of its file, until it is marked and defined. The picture, which is cropped already,
// is disposed
void vn_txtDefinePicture(__VN_LclMap *texture, VN_PictureRGBA *picture, const VN_GraphicProps &props);
void VN_matDefineDefault();
void VN_lightDefineDefault();
void VN_lightDefineHeadLight(VN_GraphicProps *props);
void VN_glLight(int slot, int definition); // 0 switches the slot off

void vn_txtClear(); // how textures colour what they cover is to be told anew: props->glbVar->blending changed

// 1 .. 0 around state changes that keep textures; acts only with VN_SHADE_TEXTURE_NO_RELOAD
void VN_txtDisableDirtyReset(int on);
int VN_txtEnvValid(VN_ElemDict *dict, int index); // 1: this texture shows surroundings
