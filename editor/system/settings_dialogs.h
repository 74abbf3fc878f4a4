#pragma once

#include <stdint.h>

struct __VN_Dialog;

// The user's settings. The dialogs also store them while they are closed.

void vn_togglePreference(int32_t *setting); // also updates what depends on it

void vn_mouseInit(); // reads the defaults from its dialog at the start
void vn_dialogMouseWarp();
void vn_autosaveInit(); // reads the defaults from its dialog at the start
void VN_dialogAutoSave();
void VN_dialogAnimationPref();
void vn_editAnimationPreferences(); // and updates the display

// ---- Colours of the interface

void vn_dialogBackgroundColor();             // ALL colours of the interface
int vn_deskColorApply(__VN_Dialog *dialog);  // sets the chosen colour to the typed numbers
void vn_deskColorModel(__VN_Dialog *dialog); // switches to the next colour model
