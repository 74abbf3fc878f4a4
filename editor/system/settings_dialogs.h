#pragma once

#include <stdint.h>

struct __VN_Dialog;

// The user's settings. Their dialogs keep them also while they are closed.

void vn_togglePreference(int32_t *setting); // with what it brings along

void vn_mouseInit(); // from the definition of its dialog, at the start
void vn_dialogMouseWarp();
void vn_autosaveInit(); // from the definition of its dialog, at the start
void VN_dialogAutoSave();
void VN_dialogAnimationPref();
void vn_editAnimationPreferences(); // and shows what they change

// ---- Colours of the interface

void vn_dialogBackgroundColor();
int vn_deskColorApply(__VN_Dialog *dialog);  // the chosen colour becomes what is typed there
void vn_deskColorModel(__VN_Dialog *dialog); // the next colour model
