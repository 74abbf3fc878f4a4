#pragma once

#include <stdint.h>
#include <stdio.h>

// The one channel to the user. With a screen a text stands in the status area below the views, and what is
// more than a status goes to the log, the file "vant.status" in the temporary directory. Without a screen
// each text is a line on standard error.

// kind: VN_SEVERITY_; messages, warnings and errors are logged
void VN_statusDisplayMessage(const char *text, int kind);
void vn_printMessage(int kind, const char *format, ...); // formatted as printf does
void VN_displayStatus(const char *text);                 // VN_SEVERITY_STATUS
void VN_displayStatusMessage(const char *text);          // VN_SEVERITY_MESSAGE
void displayStatusWarning(const char *text);             // VN_SEVERITY_WARNING
void VN_displayStatusError(const char *text);            // VN_SEVERITY_ERROR

// A notice: the request dialog with its button, and without a screen, where nobody could press it, one sentence
void VN_statusNotice(int kind, const char *line1, const char *line2, const char *line3);

// = 1; 0 in a host that shows by itself how far its work is: without a screen only messages, warnings and errors are told
extern int32_t VN_tellsProgress;

// Without a screen a host may take the texts itself, in place of standard error, on any thread. = null; returns the
// former one
using VN_MessageHandler = void (*)(int kind, const char *text);
VN_MessageHandler VN_statusSetHandler(VN_MessageHandler handler);

extern char *VN_currentMsg; // last status or mode text, owned
extern int32_t VN_currentType;

// ---- The log: closed until the interactive start-up calls the first two ----

void VN_statusInitPath();
const char *vn_statusPath(); // "" before
void VN_statusOpenFile();    // a message when it fails; the log is then closed and entries are dropped
void vn_statusCloseFile();
void VN_statusDeleteFile();
FILE *VN_getStatusFile();                                           // open log, or null; not to be closed
void VN_statusDisplayMessageToFileOnly(const char *text, int kind); // logged kinds only
void vn_statusFlagSet(int unread); // 0 when the user has looked: a line in the log shows how far

// ---- The other fields of the status area ----

extern const char *VN_currentLeftmouse, *VN_currentMiddlemouse, *VN_currentRightmouse;

// ---- Cursor and mouse ----

enum VN_CursorShape : int32_t { VN_CURSOR_NORMAL, VN_CURSOR_BUSY = 5 };
