#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_Elem;

// swapped with the current scene

// = 1 100 1 1 0; step 0 = adaptive
extern int32_t VN_frameStart, VN_frameEnd, VN_frameCurrent, VN_frameStep, VN_framePause;
extern float VN_frameRate;      // = 30
extern int32_t VN_stepAdaptive; // 1 exactly when the step was set to 0
extern int32_t VN_playBackRun;  // a playback runs
extern int32_t VN_playBoxMode;  // 1 scene viewer, -1 off

// whoever sets VN_frameCurrent for a run puts it back. Time in seconds = frame / rate.

// Lines of a scene description. Readers start behind the keyword PLAYCTRL, WIRECOL or DISPLAY; writers of an
// element write nothing for the values of a new one.
void VN_dbWritePlayControlInfo(FILE *file);
void VN_dbReadPlayControlInfo(FILE *file); // merging a model, it only widens the range of frames
void VN_dbWriteElementWireColor(__VN_Elem *elem, FILE *file);
int VN_dbReadElementWireColor(__VN_Elem *elem, FILE *file); // the colour
void VN_dbWriteElementDisplay(__VN_Elem *elem, FILE *file);
void VN_dbReadElementDisplay(__VN_Elem *elem, FILE *file);
