#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_Elem;

// The time of the scene, in frames: seconds = frame / rate. Functions that step through frames restore the current
// frame afterwards (core/model/present_frame.h). Each scene keeps its own values while another scene is current.
extern int32_t VN_frameStart;   // = 1
extern int32_t VN_frameEnd;     // = 100
extern int32_t VN_frameCurrent; // = 1
extern int32_t VN_frameStep;    // = 1; 0: playback skips as many frames as it needs to keep pace
extern int32_t VN_framePause;   // playback shows each frame so many times more
extern float VN_frameRate;      // = 30
extern int32_t VN_stepAdaptive; // 1: the step was set to 0
extern int32_t VN_playBackRun;  // 1: a playback runs
extern int32_t VN_playBoxMode;  // 1: scene viewer, -1: off

// Lines of a scene description. Readers start behind the keyword PLAYCTRL, WIRECOL or DISPLAY. Writers for elements
// write nothing if the element has the default value.
void VN_dbWritePlayControlInfo(FILE *file);
void VN_dbReadPlayControlInfo(FILE *file); // while a model is merged, the range of frames only grows
void VN_dbWriteElementWireColor(__VN_Elem *elem, FILE *file);
int VN_dbReadElementWireColor(__VN_Elem *elem, FILE *file); // returns the colour
void VN_dbWriteElementDisplay(__VN_Elem *elem, FILE *file);
void VN_dbReadElementDisplay(__VN_Elem *elem, FILE *file);
