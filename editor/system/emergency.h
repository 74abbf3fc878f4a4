#pragma once

#include <signal.h>

#include "core/system/process.h"

// If the interactive program crashes or is ended by a signal, a scene with unsaved changes is saved first, in a new
// database in the temporary directory or, if that fails, in another directory. At the next start, the user can be told
// where it is:
//
//     VN_replicateCommandLine(count, arguments); // first in main()
//     VN_setupEmergencySave(1);
//     VN_signalInit(VN_SIGNALS_SAVE);
//
// Nothing else in the system installs signal handlers, so a host that loads the system keeps its own behaviour. The
// environment variable VN_EMERGENCY_SAVE switches the save off with "off" or "0", or names another directory.

void VN_setupEmergencySave(int enable); // for the scene of the calling thread; 0: switches it off
int VN_emergencySaveEnabled();
VN_CrashFunction VN_emergencySaveFunc(); // null if it is disabled

// Installs the handlers of fatal signals. VN_SIGNALS_KEEP: those of the last mode; values above 1 count as
// VN_SIGNALS_DEFAULT. Does nothing inside a host.
enum VN_SignalMode { VN_SIGNALS_KEEP = -1, VN_SIGNALS_SAVE, VN_SIGNALS_DEFAULT };
void VN_signalInit(int mode);

// Stores the command line, with a space after each word. If the user wants it after a crash, the program is started
// again with it.
const char *VN_replicateCommandLine(int count, char **arguments);
const char *VN_returnCommandLine();

// Returns a new text with the path of a database saved after a crash, or null. Crashes on other machines count only if
// their database is accessible here. remove 1: forgets the last one returned, and returns null.
char *VN_lastCrashLog(int remove);

// ---- For the signal handler and the functions that it calls

inline constexpr int vn_faults[] = {SIGBUS, SIGSEGV, SIGFPE, SIGILL, SIGABRT};
inline constexpr int vn_requestsToEnd[] = {SIGTERM, SIGHUP, SIGINT};
extern volatile sig_atomic_t vn_fatalSignal; // 0: no signal has come
