#pragma once

#include <stdint.h>
#include <stdio.h>

// The setup file (".sts"): preferences, views, render settings. Reading writes straight into the settings, views and
// VN_defaultControl; what a file lacks stays as it was.

int VN_setupFileLoadPath(const char *path);
int VN_setupFileSavePath(const char *path); // 1: the file is whole

// That of the open scene. In the editor it stays as it was until something that it tells has changed since the load
int vn_sceneSetupLoad(const char *path);
void vn_sceneSetupLoaded(); // with the scene: all it changes has changed
int vn_sceneSetupSave(const char *path);

bool vn_setupScalesOtherwise(const char *path); // than the scene that is open; the file isn't read into it
void VN_asceneLoadSetup(FILE *file, float version); // the sections behind the header

// The settings of the process that the file of a scene keeps: the hand of its surfaces, how it is saved, edited and shown.
// They are that scene's, so whoever has several puts each one's back before he works on it
struct VN_ScenePreferences {
    int32_t values[64];
};
VN_ScenePreferences VN_scenePreferencesGet();
void VN_scenePreferencesSet(const VN_ScenePreferences &preferences);
