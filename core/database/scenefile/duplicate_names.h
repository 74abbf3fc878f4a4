#pragma once

struct VN_ElemDict;
struct __VN_Elem;

// Its name with a number that no other has, for one that has come to be called like another. The check of a whole chapter
// (elemdict.h) gives the same names, but looks at all of them
void vn_dbGiveFreeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem);
