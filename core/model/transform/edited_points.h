#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// The geometry of a model while the user moves its points, one by one or the tagged ones.

void *vn_editedGeometry(__VN_Model *model); // the geometry to edit, or null; the posed one of a skin
void vn_editedPointsMoved(void *geometry, VN_ModelType type); // updates lines, normals and borders
// Replaces VN_modelTouchGeometry for meshes that record where they have changed (mesh_changes.h): only these parts of
// the display are updated
void vn_meshPointsMoved(__VN_Model *model);
// At the end: updates knots that depend on points, and a skin's undeformed shape. ofLattice: the points of the model's
// lattice were moved, so the model's own geometry stays as it is
void vn_pointsSettled(__VN_Model *model, bool ofLattice = false);
