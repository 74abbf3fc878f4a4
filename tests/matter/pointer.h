#pragma once

struct __VN_GrafNode;

// Stands in for the person at the mouse: what lies under the pointer, and which button is held.
extern __VN_GrafNode *underPointer;
extern int heldButton; // 103 left, 102 middle, 101 right, 0 none
