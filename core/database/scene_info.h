#pragma once

struct __VN_Model;

// Dialogs that tell about what is selected, a node, its points, texture or picture, and let the user change it;
// distances and intersections too.

int VN_sceneDirty();                       // 1 a model has unsaved changes
int VN_sceneTriangleSize();                // triangles of the current scene

// What a curve drives changes with every frame, and is no work of the user
void vn_forgetAnimatedChanges(__VN_Model *model);
