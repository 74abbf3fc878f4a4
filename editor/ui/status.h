#pragma once

#include <stdint.h>

#include "core/dialog/on_screen.h"

// The status area below the views, and the cursor. core/system/status.h has the functions that show texts.

void vn_statusDisplayInitPos(); // computes the positions of the fields; call before the first drawing

// Shows a message with the label and colour of its kind, and a mark if the log has unread messages. Of a text that is
// too long, the end is shown
void vn_statusDrawMessage(const char *text, int kind);
extern char *VN_currentMsg; // last status or mode text, owned
extern int32_t VN_currentType; // VN_SEVERITY_STATUS or VN_SEVERITY_MODE

// What the mouse buttons do, as VN_statusDisplayMouse shows it
extern const char *VN_currentLeftmouse, *VN_currentMiddlemouse, *VN_currentRightmouse;
// hides the texts, while the buttons do nothing
void vn_statusHideMouseHelp();
// shows them again, if they were hidden
void vn_statusShowMouseHelp();
void VN_displayMouse(const char *left, const char *middle, const char *right); // as VN_statusDisplayMouse
void vn_statusDisplayMouseMenuDefault();                                       // while a menu is open
void VN_statusDisplayPrompt(const char *first, const char *second); // in the message field; not logged
void vn_statusDisplayUserLogin();                                   // "User: "
void VN_statusDisplayCoordinates(const char *text);                 // does nothing

// ---- The cursor

void vn_cursorTurn(); // next shape of the busy cursor, at most once a second; cheap enough for inner loops

extern float VN_oldmouse1, VN_oldmouse2; // the pointer's acceleration at the start, restored at exit
