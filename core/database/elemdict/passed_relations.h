#pragma once

struct VN_ElemDict;
struct __VN_Elem;

// What elements of other chapters hold to one, they hold to another of its chapter from now on
void vn_relPassOn(VN_ElemDict *dict, int chapter, __VN_Elem *from, __VN_Elem *to);
