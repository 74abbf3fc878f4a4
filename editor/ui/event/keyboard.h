#pragma once

// What the keys do, for the event reader. They are heard as devices, pressed and released; characters only serve
// dialogs.

void vn_qdeviceSupraMode();   // the keys of held-key modes are heard
void VN_unqdeviceSupraMode(); // no more

int vn_keyDown(int device, int value); // 0: Escape, which acts when it is released
int vn_keyUp(int device);
int vn_keyboardChar(int device, int character);

// Several quick keys may have the same keys. They are repeated one after the other, one at each read, and a module that
// is in the middle of a command puts them off.
int vn_quickKeyWaits();   // 1: there may be another one
void vn_quickKeyNext();   // repeats it into VN_activeEvent
void vn_quickKeyForget(); // other input came
