#pragma once

#include <stdint.h>
#include <stdio.h>

// All messages to the user. With a screen they appear in the status area below the views, and all but plain status
// texts are also written to the log, the file "vant.status" in the temporary folder. Without a screen each message is a
// line on standard error.

// kind: a VN_SEVERITY_ value; messages, warnings and errors are logged
void VN_statusDisplayMessage(const char *text, int kind);
void vn_printMessage(int kind, const char *format, ...); // formatted as printf does
void VN_displayStatus(const char *text);                 // VN_SEVERITY_STATUS
void VN_displayStatusMessage(const char *text);          // VN_SEVERITY_MESSAGE
void displayStatusWarning(const char *text);             // VN_SEVERITY_WARNING
void VN_displayStatusError(const char *text);            // VN_SEVERITY_ERROR

// Shows a dialog with one button, or without a screen one sentence
void VN_statusNotice(int kind, const char *line1, const char *line2, const char *line3);

// = 1; set to 0 by hosts that show progress themselves: without a screen only messages, warnings and errors are
// reported then
extern int32_t VN_tellsProgress;

// Without a screen a host may receive the messages in place of standard error, on any thread. = null. Returns the
// former handler
using VN_MessageHandler = void (*)(int kind, const char *text);
VN_MessageHandler VN_statusSetHandler(VN_MessageHandler handler);

extern char *VN_currentMsg; // last status or mode text, owned
extern int32_t VN_currentType;

// ---- The log. It is closed until the interactive start calls the first two functions ----

void VN_statusInitPath();
const char *vn_statusPath(); // "" before VN_statusInitPath
void VN_statusOpenFile();    // if this fails there is a message, and the log stays closed
void vn_statusCloseFile();
void VN_statusDeleteFile();
FILE *VN_getStatusFile();                                           // the open log, or null; don't close it
void VN_statusDisplayMessageToFileOnly(const char *text, int kind); // for kinds that are logged
void vn_statusFlagSet(int unread); // 0: the user has read the log; a line marks how far

// ---- The other fields of the status area ----

extern const char *VN_currentLeftmouse, *VN_currentMiddlemouse, *VN_currentRightmouse;

// ---- Cursor and mouse ----

enum VN_CursorShape : int32_t { VN_CURSOR_NORMAL, VN_CURSOR_BUSY = 5 };
