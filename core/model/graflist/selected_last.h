#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
struct __VN_GrafNode;

// For commands that take a single object: of the selected objects of this kind in the current list, the one that was
// selected last; null: none. Tells the user which one it is if there are several.
__VN_GrafNode *vn_selectedLast(VN_ChapKind kind);
