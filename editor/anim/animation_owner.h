#pragma once

struct __VN_Elem;
struct __VN_Model;
struct VN_Event;

// Assigns animation files to elements. Functions that fail return 0 or null, and have told the user why.

__VN_Model *vn_modelActive(); // the single selected model
int vn_animOpCheck();         // 1: the root of a hierarchy with animation of its own is selected

// Dissociate takes the animation file away from the hierarchy below elem, so that it belongs to none. Associate gives
// it to a hierarchy whose elements have the same names. onlyFirst: to elem alone, whatever its name
int vn_animDissociate(int chapter, __VN_Elem *elem, __VN_Elem *file);
int vn_animAssociate(int chapter, __VN_Elem *elem, __VN_Elem *file, int onlyFirst);

void vn_animDialAssociate(VN_Event *event, int associate); // command: the user picks the file
