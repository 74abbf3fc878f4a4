#pragma once

#include <functional>
#include <vector>

#include "core/model/control_points.h"

struct __VN_NurbsCrv;
struct VN_NurbsSrf;
struct vn_KeySeries;

// Blending of geometries, for shapes and clusters. The factors of the keys are the same for all points, so they are
// computed once for a time; then all points are blended, on all cores.

// The factors of a blend add up to 1, except for relative weights. An empty blend means that nothing can be computed
struct vn_KeyFactor {
    int key; // from 0
    double factor;
};
using vn_KeyBlend = std::vector<vn_KeyFactor>;

// The blend for a position among the keys: 1.25 is a quarter of the way from key 1 to key 2. Linear, or along a
// cardinal spline through all keys
vn_KeyBlend vn_blendAt(float position, int nbKeys, bool cardinal);

// The blend given by the weight curves of the keys. Relative weights aren't normalised, and may be negative
vn_KeyBlend vn_blendByWeights(const vn_KeySeries &series, int nbKeys, float time, bool relative);

// Whether two geometries have the same number and arrangement of points, so that they can be blended; false for null
bool vn_canBlendPoints(VN_ModelType type, void *a, void *b);

// Updates what depends on the points: lines of a patch, capped ends, knots. Meshes only note the change. newKnots: a
// vn_KnotUpdate
enum vn_KnotUpdate : bool { VN_KEEP_KNOTS, VN_UPDATE_KNOTS };
void vn_pointsMoved(VN_ModelType type, void *geometry, bool newKnots);

// The points of one run (vn_pointRun) as rows of numbers to blend. A row has the position; for a spline key the
// in-handle, position and out-handle; for a NURBS point the position and the weight.
class vn_BlendPoints
{
  public:
    static constexpr int MOST = 9;

    // The points of a folded mesh can only be read.
    vn_BlendPoints(void *geometry, VN_ModelType type, int runIndex);

    int count() const { return points.count; }
    int width() const { return nbValues; }
    bool isNurbs() const { return points.rational; }
    void read(int i, double *values) const;
    void write(int i, const double *values) const; // call vn_pointsMoved after all points are written
    char *at(int i) const { return points.first + i * points.stride; } // the point as stored in the geometry

    // Calls work(first, last) on all cores. For NURBS it is a single call, since writing a point changes shared flags
    void inPieces(const std::function<void(int first, int last)> &work) const;

  private:
    vn_PointRun points = {};
    int nbValues = 0;
    __VN_NurbsCrv *curve = nullptr;
    VN_NurbsSrf *surface = nullptr;
};
