#pragma once

#include <stdint.h>

// A log of the user's input, for finding faults afterwards: the file VN_LOG.<process> in the current directory. It is
// written if the environment variable VN_LOG is set (bits: 2 keys, 4 mouse, 8 also on standard output).

enum VN_LogType : int32_t { VN_LOGTYPE_SYSTEM, VN_LOGTYPE_USER };
void VN_logOpen(); // before the first event is read
void VN_logClose();

void VN_log(int type, const char *format, ...);        // type: VN_LogType. Does nothing while the log is off
// For a released button, the dialogs log device 4 and value 0
void VN_mouseLog(int device, int value, int x, int y);
void VN_keyLog(int device, int value);
