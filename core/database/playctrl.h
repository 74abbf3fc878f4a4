#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_Elem;

// The time of the scene, in frames: seconds = frame / rate. Whoever moves the current frame for a run puts it back;
// each scene keeps its own values while another one is current.
extern int32_t VN_frameStart;   // = 1
extern int32_t VN_frameEnd;     // = 100
extern int32_t VN_frameCurrent; // = 1
extern int32_t VN_frameStep;    // = 1; 0 as many as pass meanwhile
extern int32_t VN_framePause;
extern float VN_frameRate;      // = 30
extern int32_t VN_stepAdaptive; // 1 when the step was set to 0
extern int32_t VN_playBackRun;  // a playback runs
extern int32_t VN_playBoxMode;  // 1 scene viewer, -1 off

// Lines of a scene description. Readers start behind the keyword PLAYCTRL, WIRECOL or DISPLAY; writers of an
// element write nothing for the values of a new one.
void VN_dbWritePlayControlInfo(FILE *file);
void VN_dbReadPlayControlInfo(FILE *file); // merging a model, it only widens the range of frames
void VN_dbWriteElementWireColor(__VN_Elem *elem, FILE *file);
int VN_dbReadElementWireColor(__VN_Elem *elem, FILE *file); // the colour
void VN_dbWriteElementDisplay(__VN_Elem *elem, FILE *file);
void VN_dbReadElementDisplay(__VN_Elem *elem, FILE *file);
