#pragma once

#include <functional>
#include <vector>

#include "core/model/control_points.h"

struct __VN_NurbsCrv;
struct VN_NurbsSrf;
struct vn_KeySeries;

// What shapes and clusters share: geometry that is a mixture of keys. How much of each key is the same for all points, so
// it is found once for a time; then all points are mixed, on all cores.

// Together the factors are 1, but for weights that are taken as they are. Nothing can be said: empty
struct vn_KeyFactor {
    int key; // from 0
    double factor;
};
using vn_KeyBlend = std::vector<vn_KeyFactor>;

// At 1.25 a quarter of the way from key 1 to key 2: straight, or along a cardinal spline through all keys
vn_KeyBlend vn_blendAt(float position, int nbKeys, bool cardinal);

// By the curve of each key. Relative weights are taken as they are, also negative ones
vn_KeyBlend vn_blendByWeights(const vn_KeySeries &series, int nbKeys, float time, bool relative);

// Whether two geometries have the same points, so that they can be blended; a null one has not
bool vn_samePoints(VN_ModelType type, void *a, void *b);

// What lies between points that have moved: the lines of a patch, capped ends, knots. Those of a mesh need nothing
void vn_pointsMoved(VN_ModelType type, void *geometry, bool newKnots);

// The points of one run (vn_pointRun) as rows of numbers that can be mixed: the position, of a spline key the in-handle,
// position and out-handle, of a NURBS point the position and its weight.
class vn_BlendPoints
{
  public:
    static constexpr int MOST = 9;

    vn_BlendPoints(void *geometry, VN_ModelType type, int run); // of a folded mesh only to read

    int count() const { return points.count; }
    int width() const { return nbValues; }
    bool isNurbs() const { return points.rational; }
    void read(int i, double *values) const;
    void write(int i, const double *values) const; // what is drawn of them is still the old
    char *at(int i) const { return points.first + i * points.stride; } // as the geometry has it

    // work(first, last) on all cores, but for NURBS, which mark their whole record with each point that is written
    void inPieces(const std::function<void(int first, int last)> &work) const;

  private:
    vn_PointRun points = {};
    int nbValues = 0;
    __VN_NurbsCrv *curve = nullptr;
    VN_NurbsSrf *surface = nullptr;
};
