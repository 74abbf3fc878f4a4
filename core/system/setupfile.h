#pragma once

#include <stdint.h>
#include <stdio.h>

// ---- The setup file (".sts"): preferences, views, render settings ----
// Reading writes straight into the settings, views and VN_defaultControl; what a file lacks stays as it was.

int VN_setupFileLoad(); // asks for the file; 0 also when cancelled
int VN_setupFileSave(); // asks for the name; 0 also when cancelled
int VN_setupFileLoadPath(const char *path);
int VN_setupFileSavePath(const char *path); // 1: the file is whole
int VN_setupLoadFromServer(const char *directory,
                           const char *name);       // found by VN_findFile; restores the views
void VN_asceneLoadSetup(FILE *file, float version); // the sections behind the header

// The settings of the process that the file of a scene keeps: the hand of its surfaces, how it is saved, edited and shown.
// They are that scene's, so whoever has several puts each one's back before he works on it
struct VN_ScenePreferences {
    int32_t values[64];
};
VN_ScenePreferences VN_scenePreferencesGet();
void VN_scenePreferencesSet(const VN_ScenePreferences &preferences);

// ---- The user's keys (".sks"): quick keys and held keys ----

void VN_loadUserPref(FILE *file, float version);                         // blocks behind the header
int VN_userPrefFileLoadPath(const char *path);                           // 1 when no system error
int VN_userPrefFileSavePath(const char *path, int directKeys);           // directKeys: count of quick keys
int VN_supraKeysLoadFromServer(const char *directory, const char *name); // 0: default keys set
extern const char *const VN_userPrefKeysRsrc;                            // "VNKeys.sks"
extern void (*VN_loadZadozOvuzuDSO)(const char *path); // null; called with the key file that was loaded

// new path of an existing file: below the current directory, else below directory; null and a message
char *VN_findFile(const char *directory, const char *name);
