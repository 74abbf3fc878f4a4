#pragma once

#include <stdint.h>
#include <unordered_map>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct VN_GrafList;

// Keeps the selection of the current scene, for code that changes it for a while
class vn_FormerSelection
{
  public:
    vn_FormerSelection();
    void restore() const; // skips nodes that were deleted since; draws nothing

  private:
    VN_GrafList *list;
    int32_t multiSelect;
    const __VN_GrafNode *last;
    std::unordered_map<const __VN_GrafNode *, VN_SelectState> states;
};
