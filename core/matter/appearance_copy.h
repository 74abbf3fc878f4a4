#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;

// Gives a model copies of all materials and textures of another one as they are now, whatever the user's settings for
// duplicating say. False: the source has no material
bool vn_modelCopyLooks(__VN_Model *source, __VN_Model *target);

void vn_materialEnsureDefault(__VN_Model *model); // gives a model without material a copy of the default one

// Make the copy of a texture an element of the scene, as the original is one, with its animation and formulas. The
// textures belong to the models, or with `ofMaterial` to their current materials. A copied picture must already be
// the last one in the target's chain; a solid texture takes the place of the target's former one
void vn_addTextureCopy(__VN_Model *source, __VN_Model *target, bool ofMaterial, __VN_LclMap *original,
                       __VN_LclMap *copy);
void vn_addTextureCopy(__VN_Model *source, __VN_Model *target, bool ofMaterial, __VN_Texture3D *copy);

// Copies that no object uses yet, for `model`. vn_materialCopyWithTextures copies the material's textures too, and
// places the copy in the schematic beside `model` as the original lies beside `owner`. Without memory they throw
// std::bad_alloc
enum vn_CopyExtent { VN_WITHOUT_ANIMATION, VN_WITH_ANIMATION }; // animation and formulas
__VN_Material *vn_materialCopyWithTextures(__VN_Material *source, const __VN_Model *owner, __VN_Model *model,
                                           vn_CopyExtent extent);
__VN_LclMap *vn_textureCopyInScene(__VN_LclMap *source, __VN_Model *model, vn_CopyExtent extent);
__VN_Texture3D *vn_textureCopyInScene(__VN_Texture3D *source, vn_CopyExtent extent);

// Appends a texture to those of the material, with the relation
void vn_materialAddTexture(__VN_Material *material, __VN_LclMap *texture);
