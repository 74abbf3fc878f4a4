#pragma once

struct VN_ElemDict;
struct __VN_Elem;

// Lets the relations by which elements of other chapters lead to `from` lead to `to`, in the same chapter as `from`
void vn_relRedirect(VN_ElemDict *dict, int chapter, __VN_Elem *from, __VN_Elem *to);
