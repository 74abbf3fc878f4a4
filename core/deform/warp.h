#pragma once

#include <functional>

#include "core/model/model_types.h"
#include "core/system/vector.h"

// Deformers that bend space, so that the new place of a point depends only on its old place. A lattice, a curve or a
// surface defines the function; this code applies it to geometry of any kind, on all cores.

// Returns the new place of a point. If `derivatives` isn't null, it receives the derivatives along x, y and z there,
// which are used to turn normals. Called by many threads at once
using vn_Warp = std::function<VN_Vector(const VN_Vector &point, VN_Vector derivatives[3])>;

// How the weights of NURBS points change
enum class vn_WarpedWeights { Kept, OneInFaces, One };

// `target` is `source` itself, or has the same number of points. Points stay if the warp gives no finite place
void vn_warpGeometry(VN_ModelType type, void *source, void *target, const vn_Warp &warp,
                     vn_WarpedWeights weights);
