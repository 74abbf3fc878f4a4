#pragma once

#include <vector>

struct __VN_Elem;
struct VN_ElemDict;

// Materials that others took the place of wait in their chapter, without a node and without users, as long as the merge can be
// undone. While this lives, no save finds them, nor their textures and shaders.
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
