#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
struct __VN_Dialog;
struct __VN_Elem;

// Functions for elements, shared by the editors of materials, textures and lights

// Renames the element by the text of the item. Returns false if the name is refused: the user was told why, and the
// item contains another name
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter,
                      const char *prefix);

// Renames the element, but keeps its prefix
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter);
