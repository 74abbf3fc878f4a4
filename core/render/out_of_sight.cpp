#include "core/render/out_of_sight.h"

#include <math.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/model/model.h"
#include "core/render/bounds.h"
#include "core/render/render_matrix.h"

// Whether the triangles of a surface can be left out while it is outside the picture
static bool mayGoWithout(const __VN_Model *model)
{
    const bool isCompact = model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE;
    // The blur reaches beyond the triangles, and with an open shutter the model may move into the picture.
    const bool isBlurred = model->nbMtrl > 0 && model->mtrl[0]->staticBlur;
    const bool isShutterOpen = VN_ren.renmode == VN_RENDERS_SEQUENCE && VN_ren.motnblur;
    return isCompact && !isBlurred && !isShutterOpen && !(VN_ren.rtflags & VN_TRACES_RAYS);
}

namespace
{
// A plane that limits the visible space; points with a sum above 0 are invisible
struct ClipPlane {
    double x, y, z, away;

    double beyond(const double (&p)[3]) const { return x * p[0] + y * p[1] + z * p[2] + away; }
    double size() const { return fabs(x) + fabs(y) + fabs(z); }
};
} // namespace

// The column or row of a sample is a quotient. It is beyond the limit where this linear expression is above 0.
static ClipPlane planeAt(int direction, double limit, int sign)
{
    const float(&m)[4][4] = VN_database.projMatrix;
    const auto coefficient = [&](int i) { return sign * (m[i][direction] - limit * m[i][3]); };
    return {coefficient(0), coefficient(1), coefficient(2), coefficient(3)};
}

// Whether the surface's bounding box lies beyond one of the planes. There is some margin, since vertices are converted
// into camera space with different rounding
static bool isBeside(const VN_Bound &box, const __VN_Model *model)
{
    const VN_FrameState &frame = VN_database;
    constexpr double margin = 2; // samples
    const ClipPlane planes[] = {planeAt(/*direction=*/0, frame.winXMin - margin, /*sign=*/-1),
                                planeAt(/*direction=*/0, frame.winXMax + margin, /*sign=*/1),
                                planeAt(/*direction=*/1, frame.winYMin - margin, /*sign=*/-1),
                                planeAt(/*direction=*/1, frame.winYMax + margin, /*sign=*/1),
                                {0, 0, 1, -frame.nearZ},
                                {0, 0, -1, frame.farZ}};
    float toView[4][4];
    VN_mmul((model->latdep ? model->latdep : model)->gmat, frame.viewMatrix, toView);
    if (toView[0][3] != 0 || toView[1][3] != 0 || toView[2][3] != 0 || toView[3][3] != 1)
        return false;

    unsigned beyond = (1 << std::size(planes)) - 1;
    for (int corner = 0; corner < 8; ++corner) {
        const VN_Vector at = vn_cornerOf(box, corner);
        const double p[3] = {at.x, at.y, at.z};
        double position[3], largest = 0;
        for (int i = 0; i < 3; ++i) {
            const double parts[] = {p[0] * toView[0][i], p[1] * toView[1][i], p[2] * toView[2][i],
                                    toView[3][i]};
            position[i] = parts[0] + parts[1] + parts[2] + parts[3];
            for (const double term : parts)
                largest = std::max(largest, fabs(term));
        }
        for (size_t i = 0; i < std::size(planes); ++i)
            if (!(planes[i].beyond(position) > 1e-4 * largest * planes[i].size()))
                beyond &= ~(1u << i);
    }
    return beyond != 0;
}

// ---- Known surfaces

void vn_OutOfSight::begin()
{
    if (!(VN_ren.rtflags & VN_TRACES_RAYS))
        boxesBefore = std::exchange(boxes, {});
}

bool vn_OutOfSight::has(const __VN_Model *model)
{
    if (!mayGoWithout(model))
        return false;
    const uint64_t source = vn_renderSourceState(model);
    if (const auto known = boxesBefore.find(source); known != boxesBefore.end())
        boxes.insert(*known);
    const auto box = boxes.find(source);
    return box != boxes.end() && isBeside(box->second, model);
}

bool vn_OutOfSight::hasTrianglesOf(const __VN_Model *model)
{
    if (!model->renSource || !mayGoWithout(model))
        return false;
    const auto [box, isNew] = boxes.try_emplace(model->renSource);
    if (isNew)
        box->second = vn_renderBox(model);
    return isBeside(box->second, model);
}
