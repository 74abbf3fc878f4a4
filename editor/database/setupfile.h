#pragma once

#include <stdio.h>

// Files with the user's settings: the setup of screen and program, and the keys that the user has defined

// ---- The setup. Return 1 if done, 0 also if the user cancels

void vn_loadSetup(); // loads a setup and shows the changes
int VN_setupFileLoad();
int VN_setupFileSave();
// Loads a setup that VN_findFile() finds in the folder
int VN_setupLoadFromServer(const char *directory, const char *name);

// ---- Keys

extern const char *const VN_userPrefKeysRsrc; // "VNKeys.sks"
// Loads the user's keys from a folder. 0: default keys are set
int VN_supraKeysLoadFromServer(const char *directory, const char *name);
int VN_userPrefFileLoadPath(const char *path);                 // 1: no system error
int VN_userPrefFileSavePath(const char *path, int directKeys); // directKeys: number of quick keys
void VN_loadUserPref(FILE *file, float version);               // reads what follows the header

// Returns the new path of an existing file, below the current directory or else below this one. Null: not found, and
// the user was told
char *VN_findFile(const char *directory, const char *name);
