#pragma once

#include <stdint.h>
#include <stdio.h>

// The setup file (".sts"): preferences, views, render settings. Reading changes the settings, views and
// VN_defaultControl directly; values that the file doesn't contain stay as they are.

int VN_setupFileLoadPath(const char *path);
int VN_setupFileSavePath(const char *path); // 1: the file is complete

// The setup file of the open scene. The editor keeps its text until a setting in it has changed since the load
bool vn_sceneSetupLoad(const char *path);
void vn_sceneSetupLoaded(); // call it when the whole scene is loaded, which may change settings, too
bool vn_sceneSetupSave(const char *path);

// What only a program with a screen has: its pointer and its views. The editor sets these functions; other programs copy
// the text of the sections from file to file
struct vn_ScreenSetup {
    void (*readPointer)(FILE *file); // PREFERENCE_MOUSE
    void (*writePointer)(FILE *file);
    void (*readView)(FILE *file);   // WINDOW_LAYOUT, into the record of one view
    void (*writeViews)(FILE *file); // ACTIVE_MODULE, and a WINDOW_LAYOUT for each view
    // For a loaded scene that replaces the open one: resetViews is called before its setup is read, showViews when all
    // elements are loaded. Later changes are detected by comparison with the setup as it is after showViews
    void (*resetViews)();
    void (*showViews)();
};
extern vn_ScreenSetup vn_screenSetup;

bool vn_setupScalesOtherwise(const char *path);     // compared with the open scene; changes no settings
void VN_asceneLoadSetup(FILE *file, float version); // reads the sections after the header

// Settings of the process that are saved with a scene: the handedness of its surfaces, and how it is saved, edited and
// shown. Each scene has its own, so a program with several scenes restores a scene's settings before it works on that
// scene
struct VN_ScenePreferences {
    int32_t values[64];
};
VN_ScenePreferences VN_scenePreferencesGet();
void VN_scenePreferencesSet(const VN_ScenePreferences &preferences);
