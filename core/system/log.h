#pragma once

#include <stdint.h>

enum VN_LogType : int32_t;

enum VN_LogType : int32_t { VN_LOGTYPE_SYSTEM, VN_LOGTYPE_USER };
extern int32_t VN_backupActive;    // autosave on
extern int32_t VN_autosaveperiode; // seconds
extern int64_t VN_autosavetime;    // time of the last save

void VN_log(int type, const char *format, ...);        // VN_LogType; nothing while the log is off
void VN_mouseLog(int device, int value, int x, int y); // at a release callers pass 4, 0
void VN_keyLog(int device, int value);
