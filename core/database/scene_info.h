#pragma once

struct __VN_Model;

// Questions about the current scene as a whole.

extern char *VN_sceneFile; // name of the scene that was loaded last, owned, or null
void VN_sceneFileReset();  // forgets it

int VN_sceneDirty();        // 1: there is work that no file holds yet
int VN_sceneTriangleSize(); // triangles of all models


// What a curve drives changes with every frame, and is no work of the user
void vn_forgetAnimatedChanges(__VN_Model *model);
