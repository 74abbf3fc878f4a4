// Places constrained models by the items to which they are constrained.

#include <cmath>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist/symmetry_order.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/plane.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/bare_model.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

static constexpr float SHORTEST_DIRECTION = 0.0001f;

// Moving a constrained model also moves its children and its points.
static constexpr VN_SelectMode BRANCH = VN_WHOLE_BRANCH;

static bool isDynamic(const __VN_Model *model)
{
    return vn_isSimulated(model) || model->role == VN_ALGO_DYN_EFFECTOR;
}

// Simulated models have keys for their motion. Constraints do to them what a simulation doesn't: they scale them, move
// what is attached, and turn the roots of chains and what has a fixed rotation.
static bool isLeftToSimulation(const __VN_Model *model, int relation)
{
    const __VN_DynaChnVars *chain = vn_isSimulated(model) ? model->chnVars : nullptr;
    if (!chain)
        return isDynamic(model);
    if (relation == VN_REL_POSITION_CONSTRAINT || relation == VN_REL_POSITION_LIMIT)
        return !chain->posLock;
    const bool isFixed = chain->rotLock && chain->rotLockX && chain->rotLockY && chain->rotLockZ;
    return relation != VN_REL_SCALING_CONSTRAINT && model->type != VN_MODELTYPE_NULL && !isFixed;
}

// Such models are moved by their goals.
static bool isJointOrEffector(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model);
}

static void moveTo(__VN_Model *model, const VN_Vector &position)
{
    if (isJointOrEffector(model))
        VN_invKinSetGoal(model, position);
    else
        VN_modelSetGlobalTranslation(model, &position, BRANCH, VN_POINTS_FOLLOW);
}

static void turnTo(__VN_Model *model, const float rotation[4][4])
{
    if (vn_rotlimTurn(model, rotation))
        return;

    VN_Vector angles = model->vrot;
    VN_matrixExtractXyzRotation(rotation, &angles);
    VN_modelSetGlobalRotation(model, &angles, BRANCH, VN_POINTS_FOLLOW);
}

// --- items

static const VN_Vector *locationOf(void *object, VN_GrafType type)
{
    const __VN_Model *model = vn_modelOf(object, type);
    return model ? &model->gtrs : vn_placeOfNode(object, type);
}

void VN_constrLocation(void *data, VN_GrafType type, VN_Vector *out)
{
    if (const VN_Vector *location = locationOf(data, type))
        *out = *location;
}

// For models no graph node is needed.
static VN_GrafType typeOf(const VN_UpdElem &input)
{
    return input.chapter == chapters::models ? VN_GRAF_MODEL
                                             : VN_dbChapter2GrafType(input.chapter, input.element);
}

void vn_constrainPoint(const VN_UpdNode *node, float time, VN_Vector *point)
{
    VN_Vector sum = VN_origin;
    int count = 0;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        const VN_Vector *location = locationOf(input.object, typeOf(input));
        if (location && input.group == VN_RELGR_TRANSFO && vn_inputIsOn(input, time)) {
            sum += *location;
            ++count;
        }
    }
    if (count > 0)
        *point = sum * (1.0f / count);
}

static void readRotation(const VN_UpdElem &input, VN_GrafType type, VN_Vector *rotation)
{
    if (const __VN_Model *model = vn_modelOf(input)) {
        *rotation = model->vrot;
        if (model->father)
            VN_matrixExtractXyzRotation(model->grot, rotation);
    } else if (type == VN_GRAF_CAMERA) {
        *rotation = vn_cameraOf(input)->rotation;
    } else if (type == VN_GRAF_SPOT || type == VN_GRAF_POINT || type == VN_GRAF_INFINITE) {
        VN_Vector scaling, position;
        VN_getLigTransformations(vn_lightOf(input), &scaling, rotation, &position);
    }
}

// The vector that a velocity control shows: linear or angular velocity of a model that records them.
static VN_Vector velocityOf(const VN_UpdElem &input, const __VN_Model *control)
{
    const __VN_Model *model = vn_modelOf(input);
    if (!model || !model->kineInfo)
        return VN_origin;
    if (control->role == VN_ALGO_LIN_CONTROL)
        return model->kineInfo->v;
    if (control->role != VN_ALGO_ANG_CONTROL)
        return VN_origin;

    VN_Vector angular;
    VN_vectorMultiplyMatrix(&model->kineInfo->w, model->grot, &angular, 1);
    return angular;
}

namespace
{
// Sums over all items of a constraint
struct Items {
    int count = 0;
    const VN_UpdElem *last = nullptr;
    VN_Vector location = VN_origin, velocity = VN_origin; // of the last one

    // mean() divides these sums by `count`
    VN_Vector locations = VN_origin, directions = VN_origin, rotations = VN_origin, scalings = VN_origin;

    VN_Vector mean(const VN_Vector &sum) const
    {
        const double share = 1.0 / count;
        return {float(sum.x * share), float(sum.y * share), float(sum.z * share)};
    }
};
} // namespace

static Items gather(const VN_UpdNode *node, const __VN_Model *model, float time)
{
    Items items;
    VN_Vector rotation = VN_origin, scaling = VN_origin;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (!input.object || !vn_inputIsOn(input, time))
            continue;

        items.last = &input;
        const VN_GrafType type = typeOf(input);
        const VN_Vector *location = locationOf(input.object, type);
        if (!location || (input.group != VN_RELGR_TRANSFO && input.group != VN_RELGR_GEOM))
            continue;

        items.count++;
        items.location = *location;
        items.locations += *location;
        if (node->relation == VN_REL_DIRECTION_CONSTRAINT) {
            const VN_Vector offset = *location - model->gtrs;
            const float distance = length(offset) > SHORTEST_DIRECTION ? length(offset) : 1.0f;
            items.directions += VN_Vector{offset.x / distance, offset.y / distance, offset.z / distance};
        } else if (node->relation == VN_REL_ORIENTATION_CONSTRAINT) {
            readRotation(input, type, &rotation);
            items.rotations += rotation;
        } else if (node->relation == VN_REL_SCALING_CONSTRAINT) {
            scaling = vn_modelOf(input) ? vn_modelOf(input)->gscl : scaling;
            items.scalings += scaling;
        } else if (node->relation == VN_REL_VELOCITY_CONTROL) {
            items.velocity = velocityOf(input, model);
        }
    }
    return items;
}

// --- constraints by items

static VN_Vector upVectorOf(const VN_UpdNode *node, const __VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementAt(dict, *node);
    const __VN_Elem *up =
        VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_TRANSFO, VN_REL_UP_VECTOR_CONSTRAINT,
                                   chapters::models, nullptr, nullptr);
    if (up && up->data)
        return vn_modelOf(up)->gtrs - model->gtrs;

    VN_Vector vector = VN_yAxis;
    if (model->father)
        VN_vectorMultiplyMatrix(&vector, model->father->grot, &vector, 1);
    return vector;
}

static void aim(const VN_UpdNode *node, __VN_Model *model, const VN_Vector &towards)
{
    const VN_Vector up = upVectorOf(node, model), direction = vn_rotlimDirection(model, towards);
    float turn[4][4], roll[4][4];
    if (!VN_matrixAlignAxes(&direction, &up, turn))
        return;

    VN_matrixXRotation(model->pathParam[0], roll);
    VN_matrixMultiply(roll, turn, turn);
    turnTo(model, turn);
}

static void followVelocity(__VN_Model *model, const Items &items)
{
    VN_modelSetGlobalTranslation(model, &items.location, BRANCH, VN_POINTS_FOLLOW);

    float turn[4][4];
    if (!VN_matrixAlignYAxes(&VN_xAxis, &items.velocity, turn))
        return;
    VN_Vector angles = model->vrot;
    VN_matrixExtractXyzRotation(turn, &angles);
    VN_modelSetRotation(model, &angles, BRANCH, VN_POINTS_FOLLOW);
}

static void followTangent(VN_UpdNode *node, __VN_Model *model, __VN_Model *curve)
{
    const bool isCurve =
        curve && (curve->type == VN_MODELTYPE_SPLINE || curve->type == VN_MODELTYPE_NURBS_CURVE);
    if (!isCurve || vn_modelIsSkeletonPart(model))
        return;

    // A path may have made the data after the list was sorted.
    if (!node->data) {
        VN_ElemDict *dict = vn_currentDict();
        const VN_ARelation *rel = VN_elemdictGetRelation(
            dict, vn_elementAt(dict, *node), VN_REL_TANGENT_CONSTRAINT, chapters::models, /*n=*/0);
        node->data = rel ? rel->data : nullptr;
    }

    // If the same branch deformers bend both, the model looks along the curve as it is without them.
    __VN_Model unbent;
    if (void *own = vn_pathCurveFor(curve, model); own != curve->definition) {
        unbent = vn_bareModel(*curve);
        unbent.type = curve->type;
        unbent.definition = own;
        unbent.latdep = &unbent;
        curve = &unbent;
    }

    auto *data = static_cast<tangent_data *>(node->data);
    VN_Vector tangent = VN_xAxis;
    if (data && data->pathMode ? vn_tanVectorFromPath(data, curve, &tangent)
                               : vn_tanConstrComputeTanVector(model, curve, &tangent))
        vn_tanConstrMapDirection(model, tangent);
}

static void followNormal(__VN_Model *model, __VN_Model *surface)
{
    const bool isSurface =
        surface && (surface->type == VN_MODELTYPE_PATCH || surface->type == VN_MODELTYPE_MESH);
    if (!isSurface || vn_modelIsSkeletonPart(model))
        return;

    VN_Vector normal = VN_origin;
    if (!vn_norConstrComputeNormalVec(model, surface, &normal))
        return;
    if (std::fabs(normal.x) >= SHORTEST_DIRECTION || std::fabs(normal.y) >= SHORTEST_DIRECTION ||
        std::fabs(normal.z) >= SHORTEST_DIRECTION)
        vn_norConstrMapDirection(model, VN_xAxis, normal);
}

static void constrainSkeleton(const VN_UpdNode *node, __VN_Model *model, const Items &items, float time)
{
    switch (node->relation) {
    case VN_REL_NAIL_CONSTRAINT:
    case VN_REL_POSITION_CONSTRAINT:
        VN_invKinSetGoal(model, items.mean(items.locations));
        return;
    case VN_REL_PREFERRED_AXIS:
        VN_invKinSetCnsPosition(model, VN_IKCNS_PREFERRED_AXIS, items.location, time);
        return;
    case VN_REL_UP_VECTOR_CONSTRAINT:
        VN_invKinSetCnsPosition(model, VN_IKCNS_UP_VECTOR, items.location, time);
        return;
    }
}

static void constrainModel(VN_UpdNode *node, __VN_Model *model, const Items &items)
{
    const VN_Vector location = items.mean(items.locations), scaling = items.mean(items.scalings);
    switch (node->relation) {
    case VN_REL_POSITION_CONSTRAINT:
        VN_modelSetGlobalTranslation(model, &location, BRANCH, VN_POINTS_FOLLOW);
        return;
    case VN_REL_SCALING_CONSTRAINT:
        VN_modelSetGlobalScaling(model, &scaling, BRANCH, VN_POINTS_FOLLOW);
        return;
    case VN_REL_DIRECTION_CONSTRAINT:
        aim(node, model, items.mean(items.directions));
        return;
    case VN_REL_VELOCITY_CONTROL:
        followVelocity(model, items);
        return;
    case VN_REL_TANGENT_CONSTRAINT:
        followTangent(node, model, vn_modelOf(*items.last));
        return;
    case VN_REL_NORMAL_CONSTRAINT:
        followNormal(model, vn_modelOf(*items.last));
        return;
    }
}

static void limitPosition(const VN_UpdNode *node, __VN_Model *model, float time, int mode)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementAt(dict, *node);
    std::vector<vn_PositionLimit> limits;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        const VN_Vector *location =
            input.object && vn_inputIsOn(input, time) ? locationOf(input.object, typeOf(input)) : nullptr;
        const VN_ARelation *tie =
            location ? VN_elemdictGetRelationFromIds(dict, elem, node->relation, input.chapter, input.element,
                                                     /*serial=*/-1)
                     : nullptr;
        if (tie && tie->data)
            limits.push_back({static_cast<VN_RelPosLimData *>(tie->data), *location});
    }
    if (!limits.empty())
        vn_poslimConstraint(model, limits.data(), int(limits.size()), mode);
}

void vn_animModelConstraintUpdate(VN_UpdNode *node, float time, int mode)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || isLeftToSimulation(model, node->relation))
        return;
    const Items items = gather(node, model, time);
    if (items.count == 0)
        return;

    const vn_OwnSubtreeOnly ownSubtree;
    if (node->relation == VN_REL_ORIENTATION_CONSTRAINT) {
        const VN_Vector rotation = items.mean(items.rotations);
        if (isJointOrEffector(model))
            model->vrot = rotation;
        else
            vn_rotlimExpect(model, rotation);
        VN_modelSetGlobalRotation(model, &rotation, BRANCH, VN_POINTS_FOLLOW);
    } else if (node->relation == VN_REL_POSITION_LIMIT) {
        limitPosition(node, model, time, mode);
    } else if (node->relation == VN_REL_ROTATION_LIMIT) {
        vn_rotlimConstraint(model, mode);
    } else if (isJointOrEffector(model)) {
        constrainSkeleton(node, model, items, time);
    } else {
        constrainModel(node, model, items);
    }
}

// --- symmetry

// Chooses the leader: the model that alone has animation, or the one that the user moves. False: neither leads.
static bool chooseLeader(__VN_Model *&follower, __VN_Model *&leader, int mode)
{
    bool exchange;
    if (mode < 0) {
        exchange = vn_leadsByAnimation(vn_currentDict(), vn_elementOf(follower), vn_elementOf(leader));
    } else {
        const __VN_GrafNode *following = VN_findGlData(vn_currentGrafList(), follower, VN_GRAF_MODEL);
        const __VN_GrafNode *leading = VN_findGlData(vn_currentGrafList(), leader, VN_GRAF_MODEL);
        if (!following || !leading || (following->selected && leading->selected))
            return false;
        exchange = following->selected != VN_SELECTED_NOT;
    }
    if (exchange)
        std::swap(follower, leader);
    return true;
}

// Whether the user moves a common ancestor. Both models may have keys of their own, so their symmetry is applied as in
// any frame.
static bool areCarriedAlong(__VN_Model *a, __VN_Model *b)
{
    const auto isMember = [](__VN_Model *model) {
        const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
        return node && node->selected == VN_SELECTED_MEMBER;
    };
    return isMember(a) && isMember(b);
}

void vn_animModelSymConstrUpdate(VN_UpdNode *node, float time, int mode)
{
    __VN_Model *follower = vn_modelOf(node);
    __VN_Model *leader = node->nbInputs > 0 ? vn_modelOf(node->inputs[0]) : nullptr;
    auto *data = static_cast<VN_RelSymmData *>(node->data);
    if (!follower || !leader || follower == leader || !data || data->hcLen != 0)
        return;
    if (mode >= 0 && areCarriedAlong(follower, leader))
        mode = -1;
    if (!chooseLeader(follower, leader, mode))
        return;

    const vn_OwnSubtreeOnly ownSubtree;
    if (leader == node->object) // its curves have set its values, but its matrices are of the former time
        VN_modelUpdateSonState(leader->father, leader, VN_WITH_SUBTREE);
    int last = mode < 0 ? VN_CNSMODE_TRANSLATION : mode;
    // A hand can only be turned once its arm has its pose.
    if (mode < 0 && vn_modelIsEffector(follower) && !isDynamic(follower)) {
        VN_Vector position;
        vn_symmetryVector(follower, leader, last--, data, VN_MIRROR_GLOBAL, &position);
        VN_invKinSetGoal(follower, position);
        vn_solveGoal(follower, time);
    }
    for (int c = mode < 0 ? VN_CNSMODE_SCALING : mode; c <= last; ++c) {
        const int relation = c == VN_CNSMODE_SCALING    ? VN_REL_SCALING_CONSTRAINT
                             : c == VN_CNSMODE_ROTATION ? VN_REL_ORIENTATION_CONSTRAINT
                                                        : VN_REL_POSITION_CONSTRAINT;
        if (isLeftToSimulation(follower, relation))
            continue;
        VN_Vector value;
        vn_symmetryVector(follower, leader, c, data, VN_MIRROR_GLOBAL, &value);
        if (c == VN_CNSMODE_SCALING)
            VN_modelSetGlobalScaling(follower, &value, BRANCH, VN_POINTS_FOLLOW);
        else if (c == VN_CNSMODE_ROTATION)
            VN_modelSetGlobalRotation(follower, &value, BRANCH, VN_POINTS_FOLLOW);
        else if (vn_movesByGoal(follower))
            VN_invKinSetGoal(follower, value);
        else
            VN_modelSetGlobalTranslation(follower, &value, BRANCH, VN_POINTS_FOLLOW);
    }
}

// --- planes

// Planes don't act on a model while it follows an explicit path. Where the path ends, a pivot starts again.
static bool followsExplicitPath(VN_UpdNode *node, float time)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_ARelation *rel = VN_elemdictGetRelation(dict, vn_elementAt(dict, *node), VN_REL_EXPLICIT_PATH,
                                               chapters::models, /*n=*/0);
    const __VN_Elem *elem = rel ? VN_elemdictGetElem(dict, chapters::models, rel->elem) : nullptr;
    const __VN_Model *path = vn_modelOf(elem);
    const auto *curve = path && path->type == VN_MODELTYPE_SPLINE
                            ? static_cast<const VN_Spline *>(path->definition)
                            : nullptr;
    if (!curve)
        return false;

    const int key = VN_secToFrame(time) - vn_getExplPathFirstFrameFromRelation(rel);
    if (key < 0 || key >= curve->nbKey || !curve->keys[key].constraint)
        return false;
    if (node->relation == VN_REL_PIVOT_PLANE && key + 1 < curve->nbKey && !curve->keys[key + 1].constraint)
        vn_animPivotConstrInit(node);
    return true;
}

void vn_animModelPlaneConstrUpdate(VN_UpdNode *node, float time, int mode, const VN_Vector *move)
{
    __VN_Model *model = vn_modelOf(node);
    const bool still = !move || (move->x == 0.0f && move->y == 0.0f && move->z == 0.0f);
    if (!model || (mode == VN_CNSMODE_ROTATION && still) || followsExplicitPath(node, time))
        return;
    if (VN_historyActive && node->relation == VN_REL_PIVOT_PLANE)
        return; // undo puts the model back, and a pivot that starts again would lift it onto the plane

    const vn_OwnSubtreeOnly ownSubtree;
    VN_modelUpdateSonState(model->father, model, VN_WITH_SUBTREE);
    for (int i = 0; i < node->nbInputs; ++i) {
        __VN_Model *plane = vn_modelOf(node->inputs[i]);
        if (!plane || node->inputs[i].group != VN_RELGR_TRANSFO || !vn_inputIsOn(node->inputs[i], time))
            continue;

        VN_modelComputeBounding(plane);
        if (node->relation != VN_REL_PIVOT_PLANE)
            vn_animModelBoundPlaneUpdate(model, plane, VN_NO_CEILING, mode);
        else if (mode == VN_CNSMODE_TRANSLATION)
            vn_animModelBoundPlaneUpdate(model, plane, 0.0f, VN_CNSMODE_TRANSLATION);
        else
            vn_animModelPivotPlaneUpdate(model, plane, mode, node);
    }
}

// --- between points

// Reads the positions of the first N inputs; false if a model is missing or switched off.
template <int N>
static bool readPoints(const VN_UpdNode *node, float time, VN_Vector (&points)[N])
{
    for (int i = 0; i < node->nbInputs; ++i)
        if (node->inputs[i].activation &&
            VN_fcurveIntegerValue(node->inputs[i].activation, time, VN_READ_ANY_TIME, VN_AS_SWITCH) < 1)
            return false;

    for (int i = 0; i < N; ++i) {
        const __VN_Model *model = i < node->nbInputs ? vn_modelOf(node->inputs[i]) : nullptr;
        if (!model)
            return false;
        points[i] = model->gtrs;
    }
    return node->object != nullptr;
}

void vn_anim2PtsConstrUpdate(VN_UpdNode *node, float time)
{
    VN_Vector points[2];
    if (!readPoints(node, time, points))
        return;

    const vn_OwnSubtreeOnly ownSubtree;
    __VN_Model *model = vn_modelOf(node);
    const VN_Vector middle = (points[0] + points[1]) * 0.5f;
    VN_modelSetGlobalTranslation(model, &middle, BRANCH, VN_POINTS_FOLLOW);
    vn_tanConstrMapDirection(model, points[1] - points[0]);
}

// Puts the first points of the contour on these positions. False: the contour has too few points.
static bool bendThrough(VN_Face *face, const VN_Vector (&points)[3])
{
    if (!face->isSpline) {
        __VN_NurbsCrv *curve = face->nbHoles > 0 ? face->nurbsCurves : nullptr;
        if (!curve || curve->dir.noPoints < 3 || curve->dir.noPoints <= curve->dir.order)
            return false;
        for (int i = 0; i < 3; ++i)
            VN_nurbsCrvMovePoint(curve, i, points[i].x, points[i].y, points[i].z);
        if (curve->uniformity >= VN_KNOTS_CHORD_LENGTH) // its knots depend on the points
            VN_knotsCrvReparametrization(curve);
        return true;
    }

    VN_Spline *spline = &face->contour;
    if (spline->type != VN_SPLINETYPE_CARDINAL || spline->nbKey < 3)
        return false;
    for (int i = 0; i < 3; ++i)
        spline->keys[i].inHandle = spline->keys[i].position = spline->keys[i].outHandle = points[i];
    VN_splineUpdateMatrix(spline);
    VN_splineTouch(spline);
    return true;
}

void vn_anim3PtsConstrUpdate(VN_UpdNode *node, float time)
{
    VN_Vector points[3];
    if (!readPoints(node, time, points))
        return;

    const vn_OwnSubtreeOnly ownSubtree;
    __VN_Model *model = vn_modelOf(node);
    const VN_Vector sum = points[0] + points[1] + points[2];
    const VN_Vector centre = {float(sum.x * 0.333333), float(sum.y * 0.333333), float(sum.z * 0.333333)};
    VN_modelSetGlobalTranslation(model, &centre, BRANCH, VN_POINTS_FOLLOW);

    VN_Vector normal;
    VN_triangleNormal(&points[0], &points[1], &points[2], &normal);
    vn_constr3PtsMapDirection(model, points[0] - centre, normal);

    auto *face = model->type == VN_MODELTYPE_FACE && model->nbdef > 0 ? static_cast<VN_Face *>(model->data[0])
                                                                      : nullptr;
    float inverse[4][4];
    vn_worldToPlacement(model->gmat, inverse);
    VN_vectorMultiplyMatrix(points, inverse, points, 3);
    if (face && bendThrough(face, points))
        VN_modelTouchGeometry(model);
}

// --- clusters

void vn_animClusterCenterConstrUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *clustered = nullptr;
    kluster *cluster = nullptr;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (input.chapter == chapters::clusters)
            cluster = vn_clusterOf(input);
        else if (input.chapter == chapters::models && !vn_inputIsOn(input, time))
            break;
        else if (vn_modelOf(input))
            clustered = vn_modelOf(input);
    }
    if (!node->object || !clustered || !cluster)
        return;

    const vn_OwnSubtreeOnly ownSubtree;
    VN_Vector centre = vn_klusterCentre(clustered, cluster);
    VN_vectorMultiplyMatrix(&centre, clustered->latdep->gmat, &centre, 1);
    moveTo(vn_modelOf(node), centre);
}
