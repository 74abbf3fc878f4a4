#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct VN_GpropsGbl;

// What the display shows on a model's triangles (rendertri.h): for who makes them, or looks for the one below the pointer.

// While its triangles are made, a model has what it inherits, and is shown whatever the last render thought of it.
class vn_AsDrawn
{
  public:
    explicit vn_AsDrawn(__VN_Model *which);
    ~vn_AsDrawn();
    vn_AsDrawn(const vn_AsDrawn &) = delete;

  private:
    __VN_Model *const model;
    __VN_Material **const materials;
    const int nbMaterials;
    __VN_LclMap *const texture;
    const int nbTextures, shown, matteMode;
};

struct vn_ShownTexture {
    __VN_LclMap *texture = nullptr;
    int pair = 0; // of the vertices' texture pairs
};

// The material's own texture or the model's: a surface shows one at a time. The model is as drawn
vn_ShownTexture vn_shownTexture(const __VN_Model *model, const __VN_Material &material,
                                const VN_GpropsGbl &shared);
