#pragma once

// After an edit of a spline or NURBS curve of the current scene: marks the models that show it, and drops the frames
// of those that are bent along it.
void vn_curveUsersTouch(const void *curve);
