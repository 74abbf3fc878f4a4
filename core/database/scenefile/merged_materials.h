#pragma once

#include <vector>

struct __VN_Elem;
struct VN_ElemDict;

// Materials that were merged into others stay in their chapter, without a node and without users, as long as undo can
// restore them. While an object of this class exists, saves don't see these materials, their textures and their
// shaders.
class vn_WithoutMergedMaterials
{
  public:
    explicit vn_WithoutMergedMaterials(VN_ElemDict *dict);
    ~vn_WithoutMergedMaterials();
    vn_WithoutMergedMaterials(const vn_WithoutMergedMaterials &) = delete;
    vn_WithoutMergedMaterials &operator=(const vn_WithoutMergedMaterials &) = delete;

  private:
    std::vector<__VN_Elem *> hidden;
};
