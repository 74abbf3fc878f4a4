#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// Kinds of VN_statusDisplayMessage = VN_ErrorFilter; 1 to 3 are logged.
extern char *VN_currentMsg; // last text of kind 0 or 4, owned
extern int32_t VN_currentType;

// last mouse help, not copied: literals only
extern const char *VN_currentLeftmouse, *VN_currentMiddlemouse, *VN_currentRightmouse;
extern char *VN_oldMsg;
extern int32_t VN_oldType;

// the same, kept aside by a channel run
extern const char *VN_oldLeftmouse, *VN_oldMiddlemouse, *VN_oldRightmouse;
extern int32_t vn_leaveMsg;              // 1 after a warning or error: the held-key help stays away once
extern int32_t vn_actorShowMsg;          // the same for the Actor module
extern float VN_oldmouse1, VN_oldmouse2; // mouse warp at start-up, restored at exit

void VN_displayStatus(const char *text);                            // VN_statusDisplayMessage with kind 0
void VN_displayStatusMessage(const char *text);                     // kind 1
void VN_displayStatusError(const char *text);                       // kind 3
void VN_statusDisplayMessageToFileOnly(const char *text, int kind); // kinds 1 to 3

// kept, not copied: literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);
void VN_displayMouse(const char *left, const char *middle, const char *right); // the same

// two texts in the message field, not logged
void VN_statusDisplayPrompt(const char *first, const char *second);
void vn_statusDisplayInitPos();   // field layout, before the first drawing
void vn_statusDisplayUserLogin(); // "User: "
FILE *VN_getStatusFile();         // open log, or null; not to be closed
void vn_statusCloseFile();
void VN_cursorChange(int shape); // 0 normal, 5 busy
void VN_showActivity();          // next busy shape, at most once a second; callable from inner loops
void VN_stopActivity();          // normal cursor
void VN_toggleActivity();        // flips VN_busyCursor
int VN_mouseWarpSet(float warp, float disp); // threshold, factor; 0 refused

// formatted VN_statusDisplayMessage; KIND FIRST, there it is last
void vn_printMessage(int kind, const char *format, ...);

// 0 status, 1 message, 2 warning, 3 error, 4 mode; without a screen a line on standard error
void VN_statusDisplayMessage(const char *text, int kind);
