#pragma once

struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Texture3D;

// The editors of materials and textures. Return 1 if something was changed, 0 if cancelled

int vn_materialDialog(); // for the selection

// For a single material or texture, by its node
int VN_smallmaterialEditor(__VN_GrafNode *node);
int VN_smallt2dEditor(__VN_GrafNode *node);
int VN_smallt3dEditor(__VN_GrafNode *node);

// Open the dialog of a texture. scope 1: textures of the model; 0: of its material. texture null: uses the selection.
// Else new textures are appended to the chain, or for solid textures put into *current
void VN_txt2dDialog(int scope, __VN_LclMap *texture = nullptr, __VN_LclMap **chain = nullptr,
                    __VN_LclMap **current = nullptr);
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **current);
