#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;

// A model gets copies of all materials and textures that another one has, as they are now, whatever the user's settings say
// about duplicating. 0: the source has none
int vn_modelCopyLooks(__VN_Model *source, __VN_Model *target);

// Beside its own it gets those of the other one, and its current material those of that one's: not again where another model has
// brought them. The user edits each copy first, and may leave it out. False: the material has got none
bool vn_modelAddTextures(__VN_Model *source, __VN_Model *target, bool withMaterial);

// Copies for a model, which nobody wears yet; moves: with keys and formulas. In the schematic one of a material, which has its
// textures, lies beside the model as the original does beside its wearer. Without memory: std::bad_alloc
__VN_Material *vn_materialCopyWithTextures(__VN_Material *source, const __VN_Model *wearer, __VN_Model *model,
                                           bool moves);
__VN_LclMap *vn_textureCopyInScene(__VN_LclMap *source, __VN_Model *model, bool moves);
__VN_Texture3D *vn_textureCopyInScene(__VN_Texture3D *source, bool moves);

void vn_materialAddTexture(__VN_Material *material,
                           __VN_LclMap *texture); // behind its others, with the relation
