#pragma once

#include <stdio.h>

// Files with the user's settings: the setup of screen and program, and the keys that he has taught.

// ---- The setup. 1 done; 0 also when the user gave up

void vn_loadSetup(); // and shows what it changes
int VN_setupFileLoad();
int VN_setupFileSave();
int VN_setupLoadFromServer(const char *directory, const char *name); // the one that VN_findFile finds

// ---- Keys

extern const char *const VN_userPrefKeysRsrc;                            // "VNKeys.sks"
int VN_supraKeysLoadFromServer(const char *directory, const char *name); // 0: default keys set
int VN_userPrefFileLoadPath(const char *path);                           // 1 when no system error
int VN_userPrefFileSavePath(const char *path, int directKeys);           // directKeys: count of quick keys
void VN_loadUserPref(FILE *file, float version);                         // what follows the file's header

// New path of an existing file: below the current directory, else below this one. Null: there is none, which is told
char *VN_findFile(const char *directory, const char *name);
