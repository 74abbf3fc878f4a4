#pragma once

struct __VN_Material;
struct __VN_Model;

// A model gets copies of all materials and textures that another one has, whatever the user's settings say about
// duplicates; their animation stays behind. Materials that it has already stay, and get the textures. 0: the other one has
// no material, and nothing was done
int vn_modelCopyLooks(__VN_Model *source, __VN_Model *target);

// Beside its own it gets those of the other one, its own and of the current material. The user edits each copy first, and may
// leave it out
void vn_modelAddTextures(__VN_Model *source, __VN_Model *target);

// A material of the model gets copies of the textures that another one has, in place of its own. force: with their animation,
// whatever the user's settings say about duplicates. fit: they lie as a mesh without coordinates needs it
void vn_materialTexturesCopy(__VN_Model *model, __VN_Material *from, __VN_Material *to, bool force, bool fit);
