#pragma once

#include <stdint.h>

// State of the process that has no other home

// 1 = no interactive screen: no window, menu, dialog or question; messages to standard error. Set
// by QLN_Init
extern int32_t VN_standaloneRenderer;
extern int32_t VN_interactive; // 1 while a mouse transformation runs

// bit values: 0x2 transformations reach the model's own subtree only, 0x4 node by node, and sorted
// lists get a sentinel, 0x8 prune channel lists, 0x10 skip lmat, 0x20 skip radii of texture bounds
extern int32_t VN_viewerUpdOpt;
extern char *VN_cwd;    // current directory of file dialogs and relative paths
extern char *VN_resdir; // resource directory, no trailing slash

// Set at start-up, never null
extern char *VN_homedir, *VN_programName;
extern char *VN_texturePath;
extern char *VN_username; // login name, written into locks

extern char *VN_flipbookPath;

// Every pause that lets the user read a message or see a flash. None without an interactive screen, nor while
// the factor is 0, as in tests.
extern float VN_pauseFactor; // = 1
void VN_pause(float seconds);

using VN_CrashFunction = void (*)(); // called by the fatal-signal handler, never returns
extern int32_t vn_emergencySavingNow;    // set by the emergency save alone
int VN_emergencySaving();                // 1 while the backup is written
void VN_emergencyCleanup(int abnormal);  // does nothing

// ends in "/", or ""; kept by the process, don't free; append the file name to a copy
const char *VN_temporaryDirectory();

// a program found on PATH, its arguments, null. No shell reads them: names need no quotes. Exit status, -1 not
// started or killed; waits for its own child only
int VN_runProgram(const char *const *arguments);
int VN_system(const char *command); // a line of the shell: never put a name from outside into it

// free kilobytes, -1 failed
int64_t VN_diskSpaceLeft(const char *path);
