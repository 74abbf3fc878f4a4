#pragma once

struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Texture3D;

// The editors of materials and textures. Each works on a copy of what is edited, with a small picture of it, and changes the
// scene when the user accepts; Cancel leaves all as it was. What they share lies in core/matter/editors/.

int vn_materialDialog(); // of what is selected; 1 changed, 0 cancelled

// scope 1 the model's textures, 0 its material's; null = by selection, else appends the result to
// the chain
void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current);

// The same; with a texture, `out` gets a new one when the user accepts
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **out);

// One alone, by its node; 1 changed
int VN_smallmaterialEditor(__VN_GrafNode *node);
int VN_smallt2dEditor(__VN_GrafNode *node);
int VN_smallt3dEditor(__VN_GrafNode *node);
