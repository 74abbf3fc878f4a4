#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

int VN_setupFileLoad(); // asks for the file; 0 also when cancelled
int VN_setupFileSave(); // likewise
int VN_setupFileLoadPath(const char *path);
int VN_setupFileSavePath(const char *path);
void VN_loadUserPref(FILE *file, float version);                         // blocks behind the header
int VN_userPrefFileLoadPath(const char *path);                           // 1 when no system error
int VN_userPrefFileSavePath(const char *path, int directKeys);           // directKeys: count of quick keys
int VN_supraKeysLoadFromServer(const char *directory, const char *name); // 0: default keys set
extern const char *const VN_userPrefKeysRsrc;                            // "VNKeys.sks"
