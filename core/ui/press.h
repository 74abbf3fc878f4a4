#pragma once

struct __VN_Grafport;

// What a press was, its event tells (code, x, y). These are for whatever goes on while a button is held, and for the queue's
// readers.

bool vn_isPressed(int button); // now, on mouse or tablet

// For work that can be stopped: a mouse button or Escape is down, or its press waits, however short it was
bool vn_wasPressed(int key);

// Of a button just read from the queue, where it follows: VN_coordx, then VN_coordy
int vn_tiedPosition(int valuator);

// Where the view was pressed, however long ago; as long as the button is held, where the pointer is now
void vn_getPressPlace(const __VN_Grafport *view, int *x, int *y);
