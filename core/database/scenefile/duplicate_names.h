#pragma once

struct VN_ElemDict;
struct __VN_Elem;

// Gives an element whose name is already used a free number in its name. The check of a whole chapter (elemname.h)
// results in the same names, but examines all elements
void vn_dbGiveFreeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem);
