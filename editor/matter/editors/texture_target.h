#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct __VN_GrafNode;
struct __VN_Material;
struct __VN_Model;

// What a texture editor works on, by what is selected: a model, or one texture. Neither: the user was told why
struct vn_TextureTarget {
    __VN_Model *model;
    __VN_GrafNode *texture;
};
struct vn_TextureRefusals {
    const char *nothing, *severalModels, *severalTextures;
};
vn_TextureTarget vn_textureTarget(VN_GrafType type, const vn_TextureRefusals &refusals);

// Textures need a material to lie on. A model without one has a default one for as long as this lives, and afterwards if it
// is kept
class vn_GivenMaterial
{
  public:
    vn_GivenMaterial(__VN_Model *model, bool isGlobal); // global textures do with any material
    vn_GivenMaterial(const vn_GivenMaterial &) = delete;
    ~vn_GivenMaterial();

    __VN_Material *material() const { return worn; } // null: it can't have one
    void keep() { isAdded = false; }

  private:
    __VN_Model *model;
    __VN_Material *worn;
    bool isAdded = false;
};
