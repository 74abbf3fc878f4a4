#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Event;
struct __VN_Grafport;

void vn_dialogFading(); // of VN_defaultControl, as the next two
void vn_dialogFog();
void vn_dialogAmbiance();
int VN_depGetColMode();                    // 0 RGB, 1 HLS, 2 HSV
void VN_menuSetUp(VN_Event *event);        // menu choice 0 loads, 1 saves the setup
void vn_dialogLayout(__VN_Grafport *view); // view settings
void vn_dialogMouseWarp();
void VN_dialogAutoSave();
void vn_autosaveInit();          // start-up values from the dialog's definition
void vn_dialogBackgroundColor(); // interface colours
void VN_dialogAnimationPref();
