#pragma once

#include <stdio.h>

int VN_setupFileLoad(); // asks for the file; 0 also when cancelled
int VN_setupFileSave(); // asks for the name; 0 also when cancelled
int VN_setupLoadFromServer(const char *directory,
                           const char *name); // found by VN_findFile; restores the views

void VN_loadUserPref(FILE *file, float version);                         // blocks behind the header
int VN_userPrefFileLoadPath(const char *path);                           // 1 when no system error
int VN_userPrefFileSavePath(const char *path, int directKeys);           // directKeys: count of quick keys
int VN_supraKeysLoadFromServer(const char *directory, const char *name); // 0: default keys set
extern const char *const VN_userPrefKeysRsrc;                            // "VNKeys.sks"

// new path of an existing file: below the current directory, else below directory; null and a message
char *VN_findFile(const char *directory, const char *name);

extern void (*VN_loadZadozOvuzuDSO)(const char *path); // null; called with the key file that was loaded
