#pragma once

#include "core/system/process.h"

int VN_emergencySaveEnabled();
VN_CrashFunction VN_emergencySaveFunc(); // null when disabled

// 0 emergency exit on crash signals, else default actions, -1 the last mode again; must change
// nothing inside a host
void VN_signalInit(int mode);
