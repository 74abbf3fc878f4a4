#pragma once

#include <signal.h>

#include "core/system/process.h"

// When the interactive program dies of a fault or a signal, a scene with unsaved work is saved first, into a database of its own
// in the temporary directory, or in another one that takes it. The next start can tell the user where:
//
//     VN_replicateCommandLine(count, arguments); // main() begins
//     VN_setupEmergencySave(1);
//     VN_signalInit(0);
//
// Nothing else in the system installs a handler, so a host that loads it dies as it always did. The environment's
// VN_EMERGENCY_SAVE switches this off with "off" or "0", or names another directory.

void VN_setupEmergencySave(int enable); // of the scene that the calling thread works on; 0 ends it
int VN_emergencySaveEnabled();
VN_CrashFunction VN_emergencySaveFunc(); // null when disabled

// 0: fatal signals save the scene; others leave them their default actions; -1: as it was told last. Changes nothing inside
// a host
void VN_signalInit(int mode);

// The words, each with a blank behind it. With them the program is started again, if the user wants that
const char *VN_replicateCommandLine(int count, char **arguments);
const char *VN_returnCommandLine();

// Path of a database that a crash left: a new text, null for none. remove 1 forgets the one that was told last, and answers null.
// Those of other machines are told only where they can be seen
char *VN_lastCrashLog(int remove);

// ---- For the signal handler and what it calls

inline constexpr int vn_faults[] = {SIGBUS, SIGSEGV, SIGFPE, SIGILL, SIGABRT};
inline constexpr int vn_requestsToEnd[] = {SIGTERM, SIGHUP, SIGINT};
extern volatile sig_atomic_t vn_fatalSignal; // 0: none came
