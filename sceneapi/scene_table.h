#pragma once

#include "sceneapi/scene.h"

// What the sources of the scenes share

extern QLN_SceneTable *qln_sceneTable; // null before QLN_sceneInitInternal

// A slot for the dictionary of that index, and for any before it that has none yet. The default scene takes over what
// the core has, others begin with the start values
int qln_sceneAddStorage(int dictIndex);
void qln_sceneFreeStorage(int dictIndex); // of a scene that isn't current and goes

QLN_Scene qln_sceneOfCore();              // the handle of the current scene, as the core's globals tell it
QLN_Scene qln_sceneOfDict(int dictIndex); // the handle of the scene with that dictionary
QLN_PlayControl qln_playCtrlOfCore();
