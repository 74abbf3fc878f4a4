#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// The geometry of a model whose points the user moves, one by one or the tagged ones.

void *vn_editedGeometry(__VN_Model *model);             // may be null. A skin is edited as it is posed
void vn_pointsMoved(void *geometry, VN_ModelType type); // lines, normals and borders follow
// In place of VN_modelTouchGeometry where a mesh knows itself where it has changed (mesh_changes.h): what is shown of it follows
void vn_meshPointsMoved(__VN_Model *model);
void vn_pointsSettled(
    __VN_Model *model); // when it is over: knots that lie by the distances of the points, a skin's rest
