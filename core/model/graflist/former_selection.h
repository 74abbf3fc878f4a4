#pragma once

#include <stdint.h>
#include <unordered_map>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct VN_GrafList;

// What was selected in the current scene when this was made, for who selects something else for a while
class vn_FormerSelection
{
  public:
    vn_FormerSelection();
    void restore() const; // without what has gone since; nothing is drawn

  private:
    VN_GrafList *list;
    int32_t multiSelect;
    const __VN_GrafNode *last;
    std::unordered_map<const __VN_GrafNode *, VN_SelectState> states;
};
