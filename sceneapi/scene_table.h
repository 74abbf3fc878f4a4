#pragma once

#include "sceneapi/scene.h"

// The table of slots, for the sources that implement scenes

extern QLN_SceneTable *qln_sceneTable; // null before QLN_sceneInitInternal

// Adds a slot for the dictionary with that index, and for any before it that lack one. The slot of the default scene
// takes over the core's state, others begin with start values
int qln_sceneAddStorage(int dictIndex);
void qln_sceneFreeStorage(int dictIndex); // of a scene that is being destroyed and isn't current

QLN_Scene qln_sceneOfCore();              // the handle of the current scene, read from the core's globals
QLN_Scene qln_sceneOfDict(int dictIndex); // the handle of the scene with that dictionary
QLN_PlayControl qln_playCtrlOfCore();
