#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
struct __VN_Dialog;
struct __VN_Elem;

// What the editors of materials, textures and lights ask about elements

// The element gets the name that is typed in the item. false: the user was told why not, and another name is proposed there
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter,
                      const char *prefix);

// The same, and it keeps its prefix
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter);
