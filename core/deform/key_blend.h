#pragma once

#include <functional>
#include <vector>

#include "core/model/control_points.h"

struct __VN_Elem;
struct __VN_NurbsCrv;
struct VN_NurbsSrf;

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

// By the curves of the relation, one a key in their order. Relative weights are taken as they are, also negative ones
vn_KeyBlend vn_blendByWeights(__VN_Elem *elem, int group, int relation, int nbKeys, float time, bool relative);

// The points of one run (vn_pointRun) as rows of numbers that can be mixed: the position, of a spline key the in-handle,
// position and out-handle, of a NURBS point the position and its weight.
class vn_BlendPoints
{
  public:
    static constexpr int MOST = 9;

    vn_BlendPoints(void *geometry, VN_ModelType type, int run);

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
