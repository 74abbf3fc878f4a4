#pragma once

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct VN_GpropsGbl;

// Which materials and texture views show on a model's triangles (rendertri.h). Used to make the triangles, and to find
// the texture below the pointer.

// While an object of this class lives, the model has the materials and texture that it inherits and is visible,
// whatever the last render has set. Triangles for display are made in this state.
class vn_WithInheritedLook
{
  public:
    explicit vn_WithInheritedLook(__VN_Model *model);
    ~vn_WithInheritedLook();
    vn_WithInheritedLook(const vn_WithInheritedLook &) = delete;

  private:
    __VN_Model *const model;
    __VN_Material **const materials;
    const int nbMaterials;
    __VN_LclMap *const texture;
    const int nbTextures, shown, matteMode;
};

struct vn_ShownTexture {
    __VN_LclMap *texture = nullptr;
    int pair = 0; // index among the texture coordinate pairs of the vertices
};

// A surface shows only one texture at a time, that of the material or that of the model. Call it while a
// vn_WithInheritedLook of the model lives
vn_ShownTexture vn_shownTexture(const __VN_Model *model, const __VN_Material &material,
                                const VN_GpropsGbl &shared);
