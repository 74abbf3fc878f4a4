#pragma once

#include <stdint.h>

// A journal of what the user did, for the time after a fault: the file VN_LOG.<process> of the current directory, while the
// environment's VN_LOG is set (bits: 2 keys, 4 mouse, 8 on standard output too).

enum VN_LogType : int32_t { VN_LOGTYPE_SYSTEM, VN_LOGTYPE_USER };
void VN_logOpen(); // before the first event is read
void VN_logClose();

void VN_log(int type, const char *format, ...);        // VN_LogType; nothing while the log is off
void VN_mouseLog(int device, int value, int x, int y); // at a release callers pass 4, 0
void VN_keyLog(int device, int value);
