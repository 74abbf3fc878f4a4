#pragma once

struct __VN_Dialog;
struct VN_Event;

// The user's settings. Their dialogs keep them also while they are closed.

void VN_menuPreference(VN_Event *event); // a choice in the menu of settings, 160

void vn_mouseInit(); // from the definition of its dialog, at the start
void vn_dialogMouseWarp();
void vn_autosaveInit(); // from the definition of its dialog, at the start
void VN_dialogAutoSave();
void VN_dialogAnimationPref();

// ---- Colours of the interface

void vn_dialogBackgroundColor();
int vn_deskColorApply(__VN_Dialog *dialog);  // the chosen colour becomes what is typed there
void vn_deskColorModel(__VN_Dialog *dialog); // the next colour model
