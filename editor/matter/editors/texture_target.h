#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct __VN_GrafNode;
struct __VN_Material;
struct __VN_Model;

// What a texture editor edits, depending on the selection: a model or a single texture. Both null: the user was told
// why
struct vn_TextureTarget {
    __VN_Model *model;
    __VN_GrafNode *texture;
};
struct vn_TextureRefusals {
    const char *nothing, *severalModels, *severalTextures;
};
vn_TextureTarget vn_textureTarget(VN_GrafType type, const vn_TextureRefusals &refusals);

// Textures need a material. A model without one gets a default material for as long as this object exists, and keeps it
// if keep() is called
class vn_GivenMaterial
{
  public:
    vn_GivenMaterial(__VN_Model *model, bool isGlobal); // isGlobal: any material of the model will do
    vn_GivenMaterial(const vn_GivenMaterial &) = delete;
    ~vn_GivenMaterial();

    __VN_Material *material() const { return given; } // null: the model can't have one
    void keep() { isAdded = false; }

  private:
    __VN_Model *model;
    __VN_Material *given;
    bool isAdded = false;
};
