#pragma once

struct __VN_Model;

// Questions about the current scene as a whole.

extern char *VN_sceneFile; // name of the scene that was loaded last, owned, or null
void VN_sceneFileReset();  // VN_sceneFile becomes null

int VN_sceneDirty();        // 1: there are changes that no file contains yet
int VN_sceneTriangleSize(); // number of triangles of all models


// Forgets changes that curves have made, since they come with every frame and aren't the user's work
void vn_forgetAnimatedChanges(__VN_Model *model);
