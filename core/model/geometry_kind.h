#pragma once

#include "core/model/model_types.h"

struct __VN_Model;

// The functions that every kind of geometry has, so that the same code keeps, copies and exchanges all definitions.
// `geometry` is a record of the kind: VN_Patch, VN_Face, VN_Mesh, VN_Spline, __VN_NurbsCrv or VN_NurbsSrf.
struct vn_GeometryKind {
    VN_ModelType type;
    void *(*copy)(void *geometry);
    void (*dispose)(void *geometry);

    // Copies the points of one record into the other. Returns 0 and does nothing if their counts differ
    int (*transferPoints)(void *from, void *to);
    int (*nbPoints)(const void *geometry);
    void (*transform)(void *geometry, const float matrix[4][4], const float normalMatrix[4][4]);
};

// Null for models without geometry and for metaballs, whose records refer to their model
const vn_GeometryKind *vn_geometryKind(VN_ModelType type);

// Shapes of a mesh share the arrays that are equal in all of them until one shape is needed whole
// (geometry/folded_mesh.h). This function and VN_modelNextDefGet make a shape whole. Code that reads shapes from 1 on
// directly from the model's `data` may find a mesh without arrays
void *vn_wholeShape(const __VN_Model *model, int shape);
void *vn_nextShapeAsItIs(__VN_Model *model, int *iterator); // VN_modelNextDefGet, but meshes may be folded

// Reverses the orientation of the geometry. VN_gblIndex gets the new numbers of its points
void vn_geometryInverse(VN_ModelType type, void *geometry);

// Returns the geometry that the model shows, with its deformation, as a new record in the model's own space. Null: the
// model has no geometry of these kinds
void *vn_modelShownCopy(const __VN_Model *model);
