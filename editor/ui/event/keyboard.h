#pragma once

// What the keys do, for the event reader. They are heard as devices, pressed and released; characters only serve
// dialogs.

void VN_queueKeyboard();      // text keys and auto-repeat on: a dialog starts
void VN_unqueueKeyboard();    // off: it ends
void vn_qdeviceSupraMode();   // the keys of held-key modes are heard
void VN_unqdeviceSupraMode(); // no more

int vn_keyDown(int device); // 0: Escape, which acts when it is released
int vn_keyUp(int device);
int vn_keyboardChar(int device, int character);
void VN_keyboardToCar(int key, int shift, int caps, char *character); // '?' for keys without one

// Those that were held when the next entry of the queue came, as a _VN_supraKeysequence has them; the rest -1
void vn_getKeySequence(int keys[4]);
bool vn_heldModeWaits(); // the next entry is the press of a key that gives the clicks behind it a meaning
void vn_setMnemonicMode(int type);   // while Alt or Ctrl is held, letters choose from the panel: VN_mnemonicsTypes

// The user's auto-repeat is off while the program has the keys
void vn_disableRepeat();
void vn_restoreRepeat();
void vn_resetKeyboard(); // at exit

// Several quick keys may have the same keys. They are repeated one after the other, one at each read, and a module that
// is in the middle of a command puts them off.
int VN_getCurrentSwiftKey(); // the one being repeated, -1 none
int vn_quickKeyWaits();      // 1: there may be another one
void vn_quickKeyNext();      // repeats it into VN_activeEvent
void vn_quickKeyForget();    // other input came
