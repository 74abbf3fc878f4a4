// The points that a node shows in the views, so that a view can be framed on them. The show flags decide as in drawing.

#include "draw/node_points.h"

#include <algorithm>
#include <cmath>

#include "core/anim/fcurve.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/system/vector_operators.h"
#include "draw/icons.h"

namespace
{
// Passes points to the caller's function, in world coordinates. All functions return true: there were points
struct Visitor {
    VN_PointFunc function;
    void **userData;
    // Infinity, the default, means no limit: tip then compares reach > INFINITY, which is false,
    // and passes the end unchanged.
    float symbolReach = INFINITY; // the most that a symbol extends to each side
    bool onlyBounds = false;      // few points that enclose a shape will do

    bool point(const VN_Vector &at, int index = 0) const
    {
        // The callback receives the address of a copy, so nothing it writes there can change the
        // model's own vector.
        VN_Vector copy = at;
        function(&copy, index, userData);
        return true;
    }
    bool point(const VN_Vector &at, const float matrix[4][4], int index = 0) const
    {
        VN_Vector moved;
        VN_vectorMultiplyMatrix(&at, matrix, &moved, 1);
        return point(moved, index);
    }
    // The tip of a symbol that stands at `middle`
    bool tip(const VN_Vector &middle, const VN_Vector &end, const float matrix[4][4], int index = 0) const
    {
        // Both ends are moved to the world first, so the limit applies to the length after the
        // matrix has scaled it. With symbolReach 2 and a tip that lands 10 units from the middle,
        // the factor is 0.2 and the point passed lies 2 units away in the same direction.
        VN_Vector from, to;
        VN_vectorMultiplyMatrix(&middle, matrix, &from, 1);
        VN_vectorMultiplyMatrix(&end, matrix, &to, 1);
        const float reach = length(to - from);
        return point(reach > symbolReach ? from + (to - from) * (symbolReach / reach) : to, index);
    }
    bool box(const VN_Vector &min, const VN_Vector &max, const float matrix[4][4],
             bool isSymbol = false) const
    {
        // The corners are numbered 0 to 7 with z changing fastest: 5 is max x, min y, max z. A
        // symbol's corners are pulled towards the model's origin one by one, so a long box can
        // lose its proportions.
        int index = 0;
        for (const float x : {min.x, max.x})
            for (const float y : {min.y, max.y})
                for (const float z : {min.z, max.z})
                    isSymbol ? tip(VN_origin, {x, y, z}, matrix, index++) : point({x, y, z}, matrix, index++);
        return true;
    }
    bool cross(const float matrix[4][4]) const
    {
        int index = 0;
        for (const VN_Vector &axis : {VN_xAxis, VN_yAxis, VN_zAxis}) {
            tip(VN_origin, -axis, matrix, index++);
            tip(VN_origin, axis, matrix, index++);
        }
        return true;
    }
    // The corners of a box, or of a square if depth is 0
    bool corners(const VN_Vector &middle, float reach, float depth) const
    {
        for (const float x : {-reach, reach})
            for (const float y : {-reach, reach}) {
                point(middle + VN_Vector{x, y, -depth}, /*index=*/1);
                if (depth > 0)
                    point(middle + VN_Vector{x, y, depth}, /*index=*/1);
            }
        return true;
    }
    // The corners of a box that has room for an icon
    bool around(const VN_Vector &at, float x = 1, float y = 1, float z = 1) const
    {
        point(at + VN_Vector{x, y, z}, /*index=*/0);
        return point(at - VN_Vector{x, y, z}, /*index=*/1);
    }
};
} // namespace

// ---- Models

static const float (*matrixOf(const __VN_Model *model))[4]
{
    // A shape with a latdep is placed by that model's matrix, while nulls and joints keep their
    // own even if latdep is set.
    const bool hasOwnMatrix =
        model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT || !model->latdep;
    return (hasOwnMatrix ? model : model->latdep)->gmat;
}

static bool visitNull(__VN_Model *model, const Visitor &visit)
{
    const bool isIcon = model->role >= VN_ALGO_GRAVITY && model->role <= VN_ALGO_ANG_CONTROL &&
                        model->role != VN_ALGO_INSTANCE;
    if (!isIcon)
        return vn_modelShowsLines(model) && visit.cross(model->gmat);
    if (!VN_shwCtl)
        return false;

    VN_Vector min = {0, 0, 0}, max = {0, 0, 0};
    VN_dynaConstraintBounding(model, &min, &max);
    return visit.box(min, max, model->gmat, /*isSymbol=*/true);
}

static bool visitJoint(const __VN_Model *joint, const Visitor &visit)
{
    if (!VN_shwSke)
        return false;

    // The quarter-unit start lies behind the joint, on the other side if the scale in x isn't
    // positive. The second tip is measured from the bone's end, not from the joint, so symbolReach
    // shortens the thickness but not the bone: with a son at x = 3 the middle is (3, 0, 0) and the
    // end (3, 0.25, 0.25).
    const float back = joint->gscl.x > 0 ? -0.25f : 0.25f, tip = joint->son ? joint->son->trans.x : 0;
    visit.tip(VN_origin, {back, -0.25f, -0.25f}, joint->gmat);
    visit.tip({tip, 0, 0}, {tip, 0.25f, 0.25f}, joint->gmat);
    if (joint->bboxDisp && joint->role == VN_ALGO_DYN_CHAIN)
        visit.box(joint->bmin, joint->bmax, joint->gmat);
    return true;
}

// Nulls and joints are dealt with before the test of definition, so they can give points without
// one. After that test the casts rely on type and definition belonging together.
static bool visitShape(__VN_Model *model, bool selected, const Visitor &visit, bool ownMatrix)
{
    if (model->type == VN_MODELTYPE_NULL)
        return visitNull(model, visit);
    if (model->type == VN_MODELTYPE_JOINT)
        return visitJoint(model, visit);
    if (!model->definition)
        return false;
    if (model->bboxDisp)
        return visit.box(model->bmin, model->bmax, matrixOf(model));
    if (model->type == VN_MODELTYPE_METABALL) {
        float matrix[4][4]; // a copy, since VN_metaballTraversePnts changes it
        VN_matrixCopy(matrixOf(model), matrix);
        VN_metaballTraversePnts(static_cast<VN_Metaball *>(model->definition), matrix, selected && VN_shwInfl,
                                visit.function, visit.userData);
        return true;
    }

    if (visit.onlyBounds && model->type == VN_MODELTYPE_MESH) {
        const VN_Bound box = vn_meshBound(static_cast<VN_Mesh *>(model->definition));
        // An empty box is reported as no points; its corners would otherwise reach the callback
        // and spoil the frame.
        return !vn_isEmpty(box) &&
               visit.box(vn_lowOf(box), vn_highOf(box), ownMatrix ? model->gmat : matrixOf(model));
    }

    // Control points can lie outside the curve or surface, so they are used if the hull is shown.
    const bool isNurbs = model->type == VN_MODELTYPE_NURBS_CURVE || model->type == VN_MODELTYPE_NURBS_SURFACE;
    const bool showsHull =
        selected ? VN_shwLin || VN_shwPnt || VN_shwTag : VN_shwLinUns || VN_shwPntUns || VN_shwTagUns;
    // A NURBS shape whose weights are positive lies within the convex hull of its control points,
    // so these enclose it without samples.
    const bool withHull = showsHull || (visit.onlyBounds && isNurbs);
    bool hasPoints = false;
    // With the hull shown a spline passes through both calls, so its curve counts as well as its
    // control points. Other types take exactly one of the two.
    if (!withHull || model->type == VN_MODELTYPE_SPLINE)
        hasPoints |= VN_modelTraversePnts(model, visit.function, visit.userData, ownMatrix);
    if (withHull)
        hasPoints |= VN_modelTraverseCVs(model, visit.function, visit.userData, ownMatrix);
    return hasPoints;
}

static bool visitLattice(__VN_Model *model, bool selected, const Visitor &visit)
{
    // A lattice is looked up just for a model that is its own latdep, so models that refer to
    // another latdep don't repeat its points.
    const VN_Lattice *lattice = model->latdep == model ? VN_modelLattice(model, nullptr) : nullptr;
    if (!lattice || !(selected ? VN_shwLat : VN_shwPntUns || VN_shwTagUns || VN_shwLinUns))
        return false;

    for (int i = 0; i < int(lattice->nx) * lattice->ny * lattice->nz; ++i)
        visit.point(lattice->points[i], model->gmat, i);
    return true;
}

static int visitModel(__VN_Model *model, bool selected, const Visitor &visit, bool ownMatrix)
{
    int result = 0;
    // The single | calls point for both ends of the link. With || the first call, which returns
    // true, would suppress the second.
    if (VN_shwLnk && model->father)
        result |= visit.point(VN_origin, model->gmat) | visit.point(VN_origin, model->father->gmat);
    if (selected && VN_shwCnt)
        result |= visit.cross(matrixOf(model));

    const bool isInstance = model->role == VN_ALGO_INSTANCE;
    // The results of the parts are joined, so one part with points is enough. An instance turns
    // ownMatrix on for its parts, whatever the caller passed.
    vn_eachShownPart(model, [&](__VN_Model *shown) {
        result |= visitShape(shown, selected, visit, ownMatrix || isInstance);
    });
    return result | visitLattice(model, selected, visit);
}

// ---- All kinds

static bool visitLight(const light *source, const Visitor &visit)
{
    const float *shape = source->areaShape;
    // The margin around a light is at most 1 unit, and symbolReach can only lower it: 0.2 gives
    // 0.2, infinity gives 1.
    const float room = std::min(visit.symbolReach, 1.0f);
    switch (source->area ? source->areaType : VN_AREA_NOT_CHOSEN) {
    case VN_AREA_RECTANGLE:
        // The four corners are stored as twelve numbers, three for each, and are used as world
        // positions without adding source->position.
        for (int corner = 0; corner < 4; ++corner, shape += 3)
            visit.point({shape[0], shape[1], shape[2]}, corner);
        return true;
    case VN_AREA_SPHERE:
        return visit.corners(source->position, shape[0] + room, shape[0] + room);
    case VN_AREA_DISK:
        return visit.corners(source->position, shape[3] + room, /*depth=*/0);
    default:
        return visit.around(source->position, room, room, room);
    }
}

static int visitNode(__VN_GrafNode *node, const Visitor &visit, bool ownMatrix)
{
    switch (node->type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return visitModel(vn_modelOf(node), node->selected, visit, ownMatrix);
    case VN_GRAF_WAVE: {
        wave_list_struct *wave = vn_waveOf(node);
        __VN_Model *icon = VN_waveGetIconModel(wave);
        // Null starts the walk, so this is the first attached model. Without one the icon is
        // placed by its own matrix alone, through VN_identite.
        const __VN_Model *attached = icon ? VN_waveGetNextAttachedModel(wave, nullptr) : nullptr;
        float matrix[4][4];
        if (!icon)
            return 0;
        VN_matrixMultiply(icon->gmat, attached ? attached->gmat : VN_identite, matrix);
        // This has to run before bmin and bmax are read, so that the box fits the icon's present
        // shape.
        VN_modelComputeBounding(icon);
        return visit.box(icon->bmin, icon->bmax, matrix);
    }
    case VN_GRAF_FCURVE: {
        const fcurve *curve = vn_curveOf(node);
        // A key becomes a point with the frame as x and the value as y. The index passed starts at
        // 1, not at 0.
        for (int i = 0; i < curve->nbKeys; ++i)
            visit.point({VN_secAsFrame(curve->keys[i].time), curve->keys[i].value, 0}, i + 1);
        return 1;
    }
    default:
        if (vn_graftypeIsLight(node->type))
            return visitLight(vn_lightOf(node), visit);
        const VN_Vector *position = vn_placeOfNode(node->data, node->type);
        return position ? visit.around(*position) : 0;
    }
}

int vn_grafnodeTraversePnts(__VN_GrafNode *node, VN_PointFunc callback, void **userData, int ownMatrix)
{
    // The two members left out keep their defaults: no limit on symbols, and full points instead
    // of bounds.
    return visitNode(node, {callback, userData}, ownMatrix);
}

int vn_traversePntsWithin(__VN_GrafNode *node, VN_PointFunc callback, void **userData, float symbolReach)
{
    return visitNode(node, {callback, userData, symbolReach}, /*ownMatrix=*/false);
}

int vn_traverseBoundsWithin(__VN_GrafNode *node, VN_PointFunc callback, void **userData, float symbolReach)
{
    return visitNode(node, {callback, userData, symbolReach, /*onlyBounds=*/true}, /*ownMatrix=*/false);
}
