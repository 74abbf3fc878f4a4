#pragma once

#include <stdint.h>
#include <stdio.h>

#include <string>

// All messages to the user (core/system/user.h). In the editor they appear in the status area below the views, and all
// but plain status texts are also written to the log, the file "vant.status" in the temporary folder. Other programs
// get each message as one line, on any thread.

// kind: a VN_SEVERITY_ value; messages, warnings and errors are logged
void VN_statusDisplayMessage(const char *text, int kind);
void vn_printMessage(int kind, const char *format, ...); // formatted as printf does
void VN_displayStatus(const char *text);                 // VN_SEVERITY_STATUS
void VN_displayStatusMessage(const char *text);          // VN_SEVERITY_MESSAGE
void displayStatusWarning(const char *text);             // VN_SEVERITY_WARNING
void VN_displayStatusError(const char *text);            // VN_SEVERITY_ERROR

// Shows a dialog with one button, or without a screen one sentence
void VN_dialogNotice(int kind, const char *line1, const char *line2, const char *line3);

// = 1; set to 0 by hosts that show progress themselves: without a screen only messages, warnings and errors are
// reported then
extern int32_t VN_tellsProgress;

// For a message that names the first of several faults: " and 3 more", or ""
std::string vn_andMore(int cases);

// ---- The log. It is closed until the interactive start calls the first two functions

void VN_statusInitPath();
const char *vn_statusPath(); // "" before VN_statusInitPath
void VN_statusOpenFile();    // if this fails there is a message, and the log stays closed
void vn_statusCloseFile();
void VN_statusDeleteFile();
FILE *VN_getStatusFile();                                           // the open log, or null; don't close it
void VN_statusDisplayMessageToFileOnly(const char *text, int kind); // for kinds that are logged
void vn_statusFlagSet(int unread); // 0: the user has read the log; a line marks how far
bool vn_statusIsUnread();
