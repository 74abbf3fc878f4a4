/*
 * Makes flat grids, spheres and tori, each as a spline patch or as a NURBS surface. A grid gets
 * its coordinates for each direction from patchLine or nurbsLine, which place the control points
 * as the type or order requires, and then combines the two lists. A sphere or torus starts as a
 * profile curve, which one of the two revolve() overloads turns a full turn and then disposes of.
 * The functions return null on failure, and what they had made until then is released.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/revolution/revolve.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"

// ---- Grids: U along X, V along Z

// Returns the coordinates of a patch's control points in one direction. For some types they reach one cell beyond the
// edges.
static std::vector<float> patchLine(int cells, float size, VN_SplineType type)
{
    int count = cells + 1;
    float next = -cells * size / 2.0f, spacing = size;
    // A Bezier cell has two handles between its end points, a third of a cell apart: 2 cells of
    // size 3 give 7 points, from -3 to 3.
    if (type == VN_SPLINETYPE_BEZIER) {
        count = 3 * cells + 1;
        spacing = size / 3.0f;
    } else if (type != VN_SPLINETYPE_LINEAR) {
        // One more point on either side: 2 cells of size 1 give -2, -1, 0, 1, 2, with the edges at
        // -1 and 1.
        count = cells + 3;
        next -= size;
    }

    std::vector<float> line(count);
    for (float &coordinate : line) {
        coordinate = next;
        next += spacing;
    }
    return line;
}

VN_Patch *VN_patchGrid(int uCells, int vCells, float sizeX, float sizeZ, VN_SplineType uType,
                       VN_SplineType vType)
{
    // This is 10921. A Bezier direction then has 3 * 10921 + 1 = 32764 points, just within the
    // limit of 32767.
    constexpr int mostCells = INT16_MAX / 3 - 1; // files store the number of points in 16 bits
    if (std::min(uCells, vCells) < 1 || std::max(uCells, vCells) > mostCells)
        return nullptr;
    VN_Patch *patch = VN_patchAllocate();
    if (!patch)
        return nullptr;

    const std::vector<float> xs = patchLine(uCells, sizeX, uType), zs = patchLine(vCells, sizeZ, vType);
    const size_t count = xs.size() * zs.size();
    patch->points = static_cast<VN_Hvector *>(VN_malloc(count * sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    // The patch already holds both pointers, so disposing of it also covers the case where only
    // one array was obtained.
    if (!patch->points || !patch->pointFlags) {
        VN_patchDispose(&patch);
        return nullptr;
    }

    VN_Hvector *point = patch->points;
    // V runs fastest: point (u, v) is at u * vNbPoints + v. In VN_nurbsGrid it is the other way
    // round.
    for (float x : xs)
        for (float z : zs)
            *point++ = {x, 0.0f, z, 1.0f};

    patch->uNbPoints = int(xs.size());
    patch->vNbPoints = int(zs.size());
    patch->uType = uType;
    patch->vType = vType;
    if (uType == VN_SPLINETYPE_CARDINAL)
        patch->uTension = 0.5f;
    if (vType == VN_SPLINETYPE_CARDINAL)
        patch->vTension = 0.5f;
    VN_patchUpdateMatrix(patch);
    return patch;
}

// The same for a NURBS surface. Its outermost points lie on the edges.
static std::vector<double> nurbsLine(int cells, float size, int order)
{
    // There must be at least as many points as the order, so zero cells of order 2 still give two
    // points.
    const int count = std::max(order == 2 ? cells + 1 : cells + order - 1, order), last = count - 1;
    // Point i lies i cells from the start, less this number of thirds of a cell.
    const auto thirdsBack = [=](int i) {
        if (order == 2 || i == 0)
            return 0;
        if (order == 3)
            return i == last ? 3 : i % 2 ? 1 : 2;
        // 3 cells of order 4 have 6 points, which end up 0, 1/3, 1, 2, 8/3 and 3 cells from the
        // start.
        return i == 1 ? 2 : i == last ? 6 : i == last - 1 ? 4 : 3;
    };

    std::vector<double> line(count);
    float next = -cells * size / 2.0f;
    for (int i = 0; i < count; ++i) {
        line[i] = next - thirdsBack(i) * size / 3.0f;
        next += size;
    }
    return line;
}

VN_NurbsSrf *VN_nurbsGrid(int uCells, int vCells, float sizeX, float sizeZ, int uOrder, int vOrder)
{
    // A direction has at most 32767 + 3 = 32770 points. The product of two such numbers, about
    // 1.07 billion, still fits the int counts below.
    constexpr int mostCells = INT16_MAX;
    if (std::min(uCells, vCells) < 0 || std::max(uCells, vCells) > mostCells ||
        std::min(uOrder, vOrder) < 2 || std::max(uOrder, vOrder) > 4)
        return nullptr;
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    if (!srf)
        return nullptr;

    // The rows go from +Z to -Z.
    const std::vector<double> xs = nurbsLine(uCells, sizeX, uOrder), zs = nurbsLine(vCells, -sizeZ, vOrder);
    srf->points = VN_nurbsPointsAllocate(int(xs.size() * zs.size()));
    if (!srf->points) {
        VN_nurbsSrfDispose(&srf);
        return nullptr;
    }

    // X runs fastest: point (u, v) is at v * uDir.noPoints + u.
    VN_NurbsPoint *point = srf->points;
    for (double z : zs)
        for (double x : xs)
            *point++ = {x, 0.0, z, 1.0, 0};

    srf->noPoints = int(xs.size() * zs.size());
    srf->uDir.order = uOrder;
    srf->vDir.order = vOrder;
    srf->uDir.noPoints = int(xs.size());
    srf->vDir.noPoints = int(zs.size());
    // Order 2 is straight between its points, so a single step shows it exactly.
    if (uOrder == 2)
        srf->uNoStep = 1;
    if (vOrder == 2)
        srf->vNoStep = 1;
    // Has to follow the orders and numbers of points, since these two determine how many knots a
    // direction has.
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// ---- Spheres and tori: a profile in the XY plane is revolved around the Y axis

static constexpr float HALF_TURN = float(M_PI), FULL_TURN = float(2 * M_PI);

// The last member, end, stays empty because it only matters when the axis is a curve.
static const vn_RevolutionAxis yAxis = {VN_REVOL_Y, {0, 0, 0}, {0, 1, 0}, {}};

static int displaySteps(bool linear)
{
    return linear ? 1 : 3;
}

// Disposes of the profile
static VN_Patch *revolve(VN_Spline *profile, int steps, VN_SplineType type)
{
    // Null means that the profile couldn't be made. Testing it here lets the callers pass on the
    // result of a curve function directly.
    if (!profile)
        return nullptr;
    profile->step = displaySteps(profile->type == VN_SPLINETYPE_LINEAR);
    VN_Patch *patch = vn_revolveToPatch(profile, type, steps, FULL_TURN, yAxis, VN_RADIUS_OF_SURFACE,
                                        displaySteps(type == VN_SPLINETYPE_LINEAR));
    VN_splineDispose(&profile);
    return patch;
}

static VN_NurbsSrf *revolve(__VN_NurbsCrv *profile, int steps, int order)
{
    if (!profile)
        return nullptr;
    profile->noStep = displaySteps(profile->dir.order == 2);
    // vn_revolveToNurbs replaces a degree outside 1 to 3 by 3. Without this test, order 7 would
    // quietly give a surface of order 4.
    VN_NurbsSrf *srf = order >= 2 && order <= 4
                           ? vn_revolveToNurbs(profile, steps, order - 1, FULL_TURN, yAxis,
                                               VN_RADIUS_OF_SURFACE, displaySteps(order == 2))
                           : nullptr;
    VN_nurbsCrvDispose(&profile);
    return srf;
}

VN_Patch *VN_patchSphere(float radius, int vSteps, int uSteps, VN_SplineType uType, VN_SplineType vType)
{
    // Half a circle is enough, from minus a quarter turn to plus a quarter turn, since the
    // revolution sweeps it through the other side.
    return revolve(VN_splineArc(vType, radius, -HALF_TURN / 2, HALF_TURN / 2, vSteps), uSteps, uType);
}

VN_NurbsSrf *VN_nurbsSphere(float radius, int vSteps, int uSteps, int uOrder, int vOrder)
{
    return revolve(VN_nurbsArc(radius, -HALF_TURN / 2, HALF_TURN / 2, vOrder, vSteps), uSteps, uOrder);
}

VN_Patch *VN_patchTorus(float section, float ring, int vSteps, int uSteps, VN_SplineType uType,
                        VN_SplineType vType)
{
    VN_Spline *circle = VN_splineCircle(vType, section, vSteps);
    // Moves the circle away from the Y axis before it is revolved: with ring 3, a key at x = 1
    // goes to 4 and one at x = -1 goes to 2. A null circle skips the loop and is handled by
    // revolve().
    for (int i = 0; circle && i < circle->nbKey; ++i)
        circle->keys[i].position.x += ring;
    return revolve(circle, uSteps, uType);
}

VN_NurbsSrf *VN_nurbsTorus(float section, float ring, int vSteps, int uSteps, int uOrder, int vOrder)
{
    __VN_NurbsCrv *circle = VN_nurbsCircle(section, vOrder, vSteps);
    for (int i = 0; circle && i < circle->dir.noPoints; ++i)
        circle->points[i].x += ring;
    return revolve(circle, uSteps, uOrder);
}
