// The surface of a system. The engine computes it on request from the system's balls, and it is kept until one of them
// changes.

#include <algorithm>
#include <cmath>

#include "core/anim/always_evaluated.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/present_frame.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "platform/gl/devices.h"

// With the counts at 0, the next VN_metaSysGetSurface finds nothing to reuse and computes the
// surface again.
void vn_metaSystemDropSurface(VN_MetaSystem *system)
{
    vc_freeSurface(system->vertices, system->polygons);
    system->vertices = nullptr;
    system->polygons = nullptr;
    system->nbVertices = system->nbPolygons = 0;
    system->hasNormals = 0;
}

// --- filling the engine

static bool isHidden(__VN_Model *model)
{
    VN_GrafList *list = vn_currentGrafList();
    const __VN_GrafNode *node = list ? VN_findGlData(list, model, VN_GRAF_SUBMODEL) : nullptr;
    return node && node->display == VN_SHOW_HIDDEN;
}

static void addBall(VN_Metaball *ball, const float toSystem[4][4], bool withHidden)
{
    // A ball that is left out keeps these values, by which addGroups and boxOf recognise it.
    ball->primitive = ball->engineGroup = -1;
    __VN_Model *model = ball->owner;
    if (!model || (!withHidden && isHidden(model)))
        return;

    float placement[4][4];
    // Row vectors are multiplied from the left, so the order is ball to model, model to world,
    // world to system. The engine thus works in the system's space.
    VN_matrixMultiply(ball->matrix, (model->latdep ? model->latdep : model)->gmat, placement);
    VN_matrixMultiply(placement, toSystem, placement);
    std::copy_n(&placement[0][0], 16, &ball->engineMatrix[0][0]);

    int type;
    VCCreatePrim(/*type=*/0, ball->engineMatrix, &ball->primitive);
    VCSetPrimParam(ball->primitive, VC_WEIGHT, &ball->weight);
    VCSetPrimParam(ball->primitive, VC_EXPONENTS, ball->exponents);
    VCInfoPrim(ball->primitive, &type, &ball->engineGroup);
}

// Each group uses the engine's group of its first visible ball. Hidden balls are left out.
static void addGroups(VN_MetaSystem *system)
{
    for (metaGroup *group = system->groups; group; group = group->next) {
        group->engineGroup = -1;
        for (metaMember *member = group->members; member; member = member->next) {
            VN_Metaball *ball = member->valid ? member->ball : nullptr;
            if (!ball || ball->primitive < 0)
                continue;
            // The first visible ball lends its group and the others join it. A ball's engineGroup
            // changes only if the engine accepts the move, so it keeps naming the group that the
            // ball is really in.
            if (group->engineGroup < 0)
                group->engineGroup = ball->engineGroup;
            else if (VCAddToGroup(ball->primitive, group->engineGroup) == VC_DONE)
                ball->engineGroup = group->engineGroup;
        }
    }

    // Comes after the joining, because a group that ends in VCAddToGroup takes its pairs with it.
    // A group without visible balls has engineGroup -1, for which VCUnBlendGroups returns
    // VC_NO_GROUP and changes nothing.
    for (const metaUnblend *pair = system->unblends; pair; pair = pair->next)
        if (pair->a && pair->b)
            VCUnBlendGroups(pair->a->engineGroup, pair->b->engineGroup);
}

// --- searched volume

namespace
{
struct Box {
    // Starts inverted, so that the first ball's box replaces it. If no ball contributes, min stays
    // above max, which marks the box as empty.
    double min[3] = {INFINITY, INFINITY, INFINITY}, max[3] = {-INFINITY, -INFINITY, -INFINITY};
};
} // namespace

// The box that contains the whole surface
static Box boxOf(const std::vector<VN_Metaball *> &balls)
{
    Box all;
    for (const VN_Metaball *ball : balls) {
        double box[6];
        // The order matters: the sides are read only if the engine filled them in, which it
        // doesn't for a ball without a primitive. One infinite side would make the grid unbounded.
        if (!(ball->weight > 0.0) || VCGetPrimParam(ball->primitive, VC_BOX, box) != VC_DONE ||
            !std::all_of(box, box + 6, [](double side) { return std::isfinite(side); }))
            continue;
        for (int axis = 0; axis < 3; ++axis) {
            all.min[axis] = std::min(all.min[axis], box[axis]);
            all.max[axis] = std::max(all.max[axis], box[3 + axis]);
        }
    }
    return all;
}

// Places the corners of the grid at multiples of the step, so that triangles of unmoved balls don't change while others
// move. False: too many cubes
static bool fitGrid(const Box &box, double step, vcGrid *grid)
{
    double most = 0.0;
    for (int axis = 0; axis < 3; ++axis) {
        const double first = std::floor(box.min[axis] / step);
        grid->origin[axis] = first * step;
        most = std::max(most, std::ceil(box.max[axis] / step) - first);
    }

    grid->cell = step;
    grid->level = 2;
    // Finds the smallest power of two that covers the longest side. From 0.25 to 2.1 with step
    // 0.5, the origin is 0 and 5 cubes are needed, so level 3 with 8 cubes is chosen. Level 20,
    // with 1048576 cubes, is the limit.
    while (grid->level < 20 && double(1 << grid->level) < most)
        ++grid->level;
    return double(1 << grid->level) >= most;
}

void VN_metaSysGetSurface(VN_MetaSystem *system, int normals, int fine)
{
    // Reduced to 0 or 1, since both are compared with the stored flags.
    normals = normals != 0;
    fine = fine != 0;
    // A surface with normals also serves a request without them, but the fineness must be the
    // same. An empty surface isn't kept as a result and is computed at each request.
    if (system->nbVertices > 0 && system->nbPolygons > 0 && system->isFine == fine &&
        system->hasNormals >= normals)
        return;

    vn_metaSystemDropSurface(system);
    system->isFine = fine;
    float toSystem[4][4];
    if (!system->owner || !vn_placementInverse(system->owner->gmat, toSystem))
        return;

    // The engine is shared by all systems, so this also removes the primitives of the system
    // computed before; the ids in that system's balls no longer refer to them.
    VCReInit();
    const std::vector<VN_Metaball *> balls = vn_metaBallsOf(system);
    // a hidden system is shown only by its instances; see vn_InstanceSight
    const bool withHidden = isHidden(system->owner);
    for (VN_Metaball *ball : balls)
        addBall(ball, toSystem, withHidden);
    VN_metaSystemValidateGroups(system);
    addGroups(system);

    const Box box = boxOf(balls);
    if (!(box.min[0] <= box.max[0]))
        return;

    // If memory doesn't suffice for the wanted cell size, it is doubled until it does.
    const double wanted = std::max(0.001, std::fabs(double(fine ? system->fineStep : system->step)));
    double step = wanted;
    vcGrid grid;
    // The grid must fit before the engine is called. For a box from 0 to 2000, step 0.001 would
    // need 2000000 cubes, too many, while 0.002 needs about 1000000 and fits. A result other than
    // VC_NO_MEMORY ends the loop.
    while (!fitGrid(box, step, &grid) ||
           VCGenPolyData(&grid, normals, &system->nbVertices, &system->vertices, &system->nbPolygons,
                         &system->polygons) == VC_NO_MEMORY)
        step *= 2.0;
    system->hasNormals = normals;
    if (step > wanted)
        vn_printMessage(VN_SEVERITY_WARNING, "The surface of %s needs larger cells: %g, not %g.",
                        system->owner->name, step, wanted);
}

// --- volume and area

static void measure(const VN_MetaSystem *system, float *volume, float *area)
{
    // The polygon normals aren't of unit length: they are as long as twice the area. Corner times
    // normal is then six times the signed volume of the tetrahedron to the origin. For corners (1,
    // 0, 0), (0, 1, 0) and (0, 0, 1) the normal is (1, 1, 1), which gives volume 1/6 and area
    // 0.87.
    double sixfold = 0.0, twofold = 0.0;
    for (int i = 0; i < system->nbPolygons; ++i) {
        const vcPolyDataStruct &polygon = system->polygons[i];
        const double *corner = system->vertices[polygon.vertices[0]].position, *normal = polygon.normal;
        sixfold += corner[0] * normal[0] + corner[1] * normal[1] + corner[2] * normal[2];
        twofold += std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
    }
    *volume = float(sixfold / 6.0);
    *area = float(twofold / 2.0);
}

void VN_metaSystemVolumeSurface(VN_MetaSystem *system, float *volume, float *area)
{
    VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_NORMAL_STEP);
    measure(system, volume, area);
}

// The volume in the world, since the system's model may be scaled. It is that of the rendered surface: the larger cells
// of views cut off most of a small ball.
static double worldVolume(VN_MetaSystem *system)
{
    float volume, area;
    // This replaces a surface kept with the normal step, so the next request for that one computes
    // it again.
    VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_FINE_STEP);
    measure(system, &volume, &area);
    const __VN_Model *model = system->owner;
    // The determinant is the factor by which the model's matrix scales volumes, 8 for a doubled
    // size. It is negative for a mirrored model, hence the absolute value.
    return std::fabs(double(volume) * VN_matrixDeterminant3((model->latdep ? model->latdep : model)->gmat));
}

void VN_metaSystemPreserveVolume()
{
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    if (!system)
        return;

    const vn_AlwaysEvaluated evaluated;
    const vn_BackToPresentFrame present;
    // At least 1, or the loop over the frames wouldn't advance.
    const int step = std::max(1, int(VN_frameStep));
    double firstVolume = 0.0;
    const auto isStopped = [] {
        return vn_user().wantsToStop({gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE});
    };
    for (int frame = VN_frameStart; frame <= VN_frameEnd && !isStopped(); frame += step) {
        VN_frameCurrent = frame; // the views show it
        VN_sceneFrameUpdate(frame);
        const double volume = worldVolume(system);
        if (frame == VN_frameStart)
            firstVolume = volume;
        // A frame without volume gets no key, and if the first frame has none, no frame is
        // changed.
        if (!(firstVolume > 0.0) || !(volume > 0.0))
            continue;

        // The cube root spreads the correction over three axes: if the volume fell from 8 to 1,
        // each axis is scaled by 2. The first frame sets the measure, so it is keyed without
        // scaling.
        const auto factor = float(std::cbrt(firstVolume / volume));
        const VN_Vector scaling = {factor, factor, factor};
        if (frame != VN_frameStart)
            VN_modelAddScaling(system->owner, &scaling, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_savekeyObjectAll(system->owner);
    }
}

// --- keys of the balls

void VN_metaballSaveInternalParameters(VN_Metaball *ball, int frame)
{
    if (!ball)
        return;

    __VN_Elem *elem = vn_elementOf(ball->owner);
    const vn_WithUsersValues users(vn_currentDict(), ball->owner);
    // The ratio gets no key of its own here. The loop below relies on the three exponents having
    // consecutive parameter numbers.
    vn_keyParameter(elem, ball->owner, VN_FCV_METABALL_WEIGHT, float(ball->weight), frame);
    for (int axis = 0; axis < 3; ++axis)
        vn_keyParameter(elem, ball->owner, VN_FCV_METABALL_FIELD1 + axis, float(ball->exponents[axis]),
                        frame);
}

void VN_metaSystemSaveShape()
{
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    if (!system)
        return;

    for (VN_Metaball *ball : vn_metaBallsOf(system)) {
        // The history is saved before the keys are set.
        VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), ball->owner, VN_GRAF_MODEL),
                                    VN_GEOTARGET_GEOMETRY);
        VN_metaballSaveInternalParameters(ball, VN_frameCurrent);
        VN_savekeyObjectAll(ball->owner);
    }
}
