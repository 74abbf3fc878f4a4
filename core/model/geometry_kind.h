#pragma once

#include "core/model/model_types.h"

struct __VN_Model;

// What every kind of geometry can do, so that definitions are kept, copied and exchanged by one code.
// `geometry` is a record of the kind: VN_Patch, VN_Face, VN_Mesh, VN_Spline, __VN_NurbsCrv or VN_NurbsSrf.
struct vn_GeometryKind {
    VN_ModelType type;
    void *(*copy)(void *geometry);
    void (*dispose)(void *geometry);

    // points that one record can hand to the other are copied; 0: their counts differ, nothing was done
    int (*transferPoints)(void *from, void *to);
    int (*nbPoints)(const void *geometry);
    void (*transform)(void *geometry, const float matrix[4][4], const float normalMatrix[4][4]);
};

// null for models without geometry and for metaballs, whose records know their model
const vn_GeometryKind *vn_geometryKind(VN_ModelType type);

// Shapes of meshes share what is the same in all of them until somebody needs one whole (geometry/folded_mesh.h). So does who asks
// here, or VN_modelNextDefGet; whoever takes a shape from 1 on out of the model's data may find a mesh without arrays
void *vn_wholeShape(const __VN_Model *model, int shape);
void *vn_nextShapeAsItIs(__VN_Model *model, int *iterator); // VN_modelNextDefGet, but meshes may be folded

// Turns the geometry round. VN_gblIndex takes the new numbers of its points
void vn_geometryInverse(VN_ModelType type, void *geometry);

// What the model shows, deformed as it is, as a new record in the model's own space. Null: nothing of these kinds
void *vn_modelShownCopy(const __VN_Model *model);
