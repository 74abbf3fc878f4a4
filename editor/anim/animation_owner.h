#pragma once

struct __VN_Elem;
struct __VN_Model;
struct VN_Event;

// Animation files and the elements that they belong to. What can't be done answers 0 or null, and the user knows why.

__VN_Model *vn_modelActive(); // the single selected model
int vn_animOpCheck();         // 1: a root is selected, which has animation of its own

// The file of a hierarchy, given by its root, becomes nobody's, or that of another hierarchy with the same names.
// onlyFirst: of an element alone, whatever its name
int vn_animDissociate(int chapter, __VN_Elem *elem, __VN_Elem *file);
int vn_animAssociate(int chapter, __VN_Elem *elem, __VN_Elem *file, int onlyFirst);

void vn_animDialAssociate(VN_Event *event, int associate); // command: the user picks the file for what is selected
