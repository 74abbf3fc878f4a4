#pragma once

struct __VN_Elem;
struct __VN_Model;
struct VN_Event;

// The animation file of a hierarchy, given by its root, to nobody and to another one with the same names; onlyFirst: to
// an element of any name. 0 refused, the user is told why. The second picks the file and works on what is selected
int vn_animDissociate(int chapter, __VN_Elem *elem, __VN_Elem *file);
int vn_animAssociate(int chapter, __VN_Elem *elem, __VN_Elem *file, int onlyFirst);
void vn_animDialAssociate(VN_Event *event, int associate);
int vn_animOpCheck();         // tells the user on 0
__VN_Model *vn_modelActive(); // the single selected model; tells the user on null
