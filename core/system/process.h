#pragma once

#include <stdint.h>

// Global state of the process

// 1: there is no interactive screen, so no window, menu, dialog or question opens, and messages go to standard error.
// Set by QLN_Init
extern int32_t VN_standaloneRenderer;
extern int32_t VN_interactive; // 1 while a mouse transformation runs

// Bits: 0x2 transformations reach only the model's own subtree, 0x4 evaluate node by node and end sorted lists with a
// sentinel, 0x8 prune channel lists, 0x10 skip lmat, 0x20 skip radii of texture bounds
extern int32_t VN_viewerUpdOpt;
extern char *VN_cwd;    // current directory of file dialogs and relative paths
extern char *VN_resdir; // resource directory, no trailing slash

// Set when the process starts; never null
extern char *VN_homedir, *VN_programName;
extern char *VN_texturePath;
extern char *VN_username; // login name, written into locks

extern char *VN_flipbookPath;

// Pauses that let the user read a message or see a flash. There are none without an interactive screen, or while the
// factor is 0, as in tests.
extern float VN_pauseFactor; // = 1
void VN_pause(float seconds);

using VN_CrashFunction = void (*)();    // called by the handler of fatal signals; must not return
extern int32_t vn_emergencySavingNow;   // only the emergency save sets this
int VN_emergencySaving();               // 1 while the backup is written
void VN_emergencyCleanup(int abnormal); // does nothing

// Ends in "/", or is "". The process owns the text: append file names to a copy
const char *VN_temporaryDirectory();

// Runs a program that is found on PATH and waits for it. `arguments` begins with its name and ends with null. No shell
// reads them, so names need no quotes. Returns the exit status, or -1 if the program couldn't be started or was killed
int VN_runProgram(const char *const *arguments);
int VN_system(const char *command); // a command for the shell: never put names from outside into it

// In kilobytes; -1: unknown
int64_t VN_diskSpaceLeft(const char *path);
