#pragma once

struct __VN_Dialog;
struct VN_Event;

// Dialogs for the user's settings: fading, fog and ambience of the render, views, mouse, autosave, colours and
// animation.

// Of the render, VN_defaultControl
void vn_dialogFading();
void vn_dialogFog();
void vn_dialogAmbiance();

int VN_depGetColMode();                    // 0 RGB, 1 HLS, 2 HSV
void VN_menuSetUp(VN_Event *event);        // menu choice 0 loads, 1 saves the setup
void vn_dialogMouseWarp();
void vn_mouseInit(); // start-up values from the dialog's definition
void VN_dialogAutoSave();
void vn_autosaveInit();                      // start-up values from the dialog's definition
void vn_dialogBackgroundColor();             // interface colours
int vn_deskColorApply(__VN_Dialog *dialog);  // what is typed there to the chosen one
void vn_deskColorModel(__VN_Dialog *dialog); // the next colour model
void VN_dialogAnimationPref();
