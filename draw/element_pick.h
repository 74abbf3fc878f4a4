#pragma once

struct __VN_Elem;
struct VN_ElemDict;
struct VN_GraphicProps;

// The element of a chapter that is seen nearest in a rectangle of the current window, corners included, as its camera (null:
// the active one) sees the scene; null: none
__VN_Elem *VN_elemPick(VN_ElemDict *dict, __VN_Elem *camera, int chapter, VN_GraphicProps *props, int left,
                       int right, int bottom, int top);
