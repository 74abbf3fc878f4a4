#pragma once

#include <functional>

#include "core/model/model_types.h"
#include "core/system/vector.h"

// Deformers that bend space: where a point goes depends on its place alone. A lattice, a curve or a surface says how;
// this takes a geometry of any kind through it, on all cores.

// The new place of a point. `steps`, unless null, are where a step of 1 along x, y and z leads there, so that normals
// can be turned along. Called on many threads at once
using vn_Warp = std::function<VN_Vector(const VN_Vector &point, VN_Vector steps[3])>;

// What becomes of the weights of NURBS points
enum class vn_WarpedWeights { Kept, OneInFaces, One };

// In place, or into another record of the same counts. A point that the warp takes to no finite place stays where it was
void vn_warpGeometry(VN_ModelType type, void *source, void *target, const vn_Warp &warp,
                     vn_WarpedWeights weights);
