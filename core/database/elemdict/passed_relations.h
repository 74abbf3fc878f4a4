#pragma once

struct VN_ElemDict;
struct __VN_Elem;

// Relations from elements of other chapters to one element lead to another element of its chapter from now on
void vn_relRedirect(VN_ElemDict *dict, int chapter, __VN_Elem *from, __VN_Elem *to);
