#pragma once

#include <stdint.h>

#include "core/matter/texture2d.h"
#include "core/matter/udf.h"

enum VN_Selection : int32_t;
struct VN_CropView;
struct VN_Irect;
struct VN_RGBA;
struct VN_T2dEditor;
struct VN_UdfUiControls;
struct __VN_Dialog;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;

// The editors of materials, textures and lights, with their previews: what their own sources share. One editor of a
// kind is open at a time.

// working material of the editor, linked into the chain with the default one
extern __VN_Material vn_matWork;
// 3D textures
extern __VN_Texture3D vn_t3dWork;
extern int32_t vn_t3dNeedRefresh, vn_t3dPlacementChanged, vn_t3dSliderMode;
extern int32_t vn_t3dKindChanged, vn_t3dPreviewOn; // = 1
extern char vn_t3dPreviewDir;                      // = 's', or 'x', 'z'

// 2D textures
struct VN_T2dEditor {
    __VN_LclMap work;
    __VN_LclMap **edited;
    int32_t frame;
    VN_CropView *cropView;
    int32_t refresh, reload, changed;
    int32_t restoreCrop; // with savedCrop
    VN_Irect savedCrop;
    int32_t previewOn;
    int32_t viewMode; // 0..3
    VN_UdfUiControls shaderRow;

    // Preview of the editor
    int32_t scope;
    __VN_Model *model;
    __VN_LclMap **first, **current;
    __VN_Material *previewMaterial;
    int32_t defaultAdded;
};

int vn_materialDialog();                         // editor for the selection; 1 applied, 0 cancelled
int VN_smallmaterialEditor(__VN_GrafNode *node); // one material; 1 applied

// scope 1 the model's textures, 0 its material's; null = by selection, else appends the result to
// the chain
void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current);
int VN_smallt2dEditor(__VN_GrafNode *node); // one texture; 0 without element

// scope 1 the model's textures, 0 its material's; null = by selection
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **out);
void VN_smallt3dEditor(__VN_GrafNode *node);
int VN_setInitMatDisp(__VN_Dialog *dialog); // always 0
int VN_setInitTxt(__VN_Dialog *dialog);     // the dialog may be null
int VN_setInitTxt3d(__VN_Dialog *dialog);
int VN_setInitTxt3dDial(__VN_Dialog *dialog);

// The colour model of an editor's sliders
int VN_matGetSliderMode();
int VN_t3dGetSliderMode();
int VN_lightGetColMode();

// ambient-diffuse-specular selector in a dialog at ox, oy; mind the order: both x come first
void vn_adsInitRegion(int ox, int oy, int x1, int x2, int y1, int y2);

// keeps the pointers; the active colour
VN_RGBA *VN_adsInitShading(int shadingModel, VN_RGBA *ambient, VN_RGBA *diffuse, VN_RGBA *specular);

// what the last call was given
void VN_matAdsGetsPtr(VN_RGBA **ambient, VN_RGBA **diffuse, VN_RGBA **specular, int16_t *shadingModel);
VN_Selection VN_adsGetActive();
void VN_adsSetActive(VN_Selection selection);
void VN_adsColor(const VN_RGBA *colour);                  // into the active swatch; draws nothing
void vn_adsUpdColor(const VN_RGBA *colour);               // the same and draws
VN_RGBA *vn_adsSelectColor(int x, int y);                 // a click; the active colour
int VN_t3cGetActive();                                    // ramp colour being edited, 0 to 4
void VN_t3cSetUpdColor(const VN_RGBA *colour, int entry); // display copy of a ramp colour; draws nothing

// pointers into the edited texture; always 1
int VN_t3dColGetsPtr(VN_RGBA *colours[5], float *positions[3]);
void VN_t3dArrowErase(int eraseFrame); // before the positions change
void VN_t3dInitArrowPos();             // after it

// palette dialog: 1 fractions, 0 levels to 255
void VN_setRGBATextInput(__VN_Dialog *dialog, int asFloats);
void vn_mpInitMatWindow(int x, int y);    // sphere preview: its lower left corner
void vn_mpInitPhongTable(float exponent); // before drawing shading models 4 and 5

// draw 0 only computes; needed before a texture is displayed on it
void vn_mpDisplayMat(__VN_Material *material, int draw);

// pixels as in VN_PictureRGBA
void vn_mpDisplayTxt2d(__VN_LclMap *texture, int width, int height, const uint32_t *pixels);
void vn_mpDisplayTxt3d(__VN_Texture3D *texture, int recompute);
