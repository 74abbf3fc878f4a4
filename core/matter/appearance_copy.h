#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;

// Gives a model copies of all materials and textures of another one as they are now, whatever the user's settings for
// duplicating say. 0: the source has no material
int vn_modelCopyLooks(__VN_Model *source, __VN_Model *target);

// Adds the textures of `source` to those of `target`, and with `withMaterial` those of its current material to the
// target's current one. The user edits each copy first, and may leave it out. Returns true if the material got any
bool vn_modelAddTextures(__VN_Model *source, __VN_Model *target, bool withMaterial);

// Copies that no object uses yet, for `model`; moves: with animation and formulas. vn_materialCopyWithTextures copies
// the material's textures too, and places the copy in the schematic beside `model` as the original lies beside
// `owner`. Without memory they throw std::bad_alloc
__VN_Material *vn_materialCopyWithTextures(__VN_Material *source, const __VN_Model *owner, __VN_Model *model,
                                           bool moves);
__VN_LclMap *vn_textureCopyInScene(__VN_LclMap *source, __VN_Model *model, bool moves);
__VN_Texture3D *vn_textureCopyInScene(__VN_Texture3D *source, bool moves);

// Appends it to the material's textures, with the relation
void vn_materialAddTexture(__VN_Material *material, __VN_LclMap *texture);
