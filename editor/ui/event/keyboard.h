#pragma once

// The keyboard, for the event reader. Keys are devices that are pressed and released; characters are only used in
// dialogs.

void VN_queueKeyboard();      // call when a dialog opens: queues text keys, and switches auto-repeat on
void VN_unqueueKeyboard();    // call when it closes: the reverse
void vn_qdeviceSupraMode();   // queues the keys of held-key modes
void VN_unqdeviceSupraMode(); // stops queueing them

int vn_keyDown(int device); // 0: Escape, which acts at its release
int vn_keyUp(int device);
int vn_keyboardChar(int device, int character);
void VN_keyboardToCar(int key, int shift, int caps, char *character); // '?' for keys without a character

// Returns the keys that were held before the next entry of the queue, as in _VN_supraKeysequence; unused places are -1
void vn_getKeySequence(int keys[4]);
bool vn_heldModeWaits(); // the next entry presses a key that changes the meaning of the clicks after it
void vn_setMnemonicMode(int type); // VN_mnemonicsTypes: letters choose from the panel with Alt or Ctrl

// Auto-repeat is off while the program has the keyboard; vn_restoreRepeat restores the user's setting
void vn_disableRepeat();
void vn_restoreRepeat();
void vn_resetKeyboard(); // call at exit

// Several quick keys may share the same keys. They are repeated one after the other, one for each read event. While the
// module waits for clicks of a command, the remaining ones are postponed.
int VN_getCurrentSwiftKey(); // the quick key that is being repeated; -1: none
bool vn_quickKeyWaits();     // true: another quick key may follow
void vn_quickKeyNext();      // writes the event of the next quick key into VN_activeEvent
void vn_quickKeyForget();    // call when other input comes
