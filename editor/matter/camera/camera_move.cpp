/*
 * Moves and turns a camera, shows its numbers in the panel, and shifts the scene so that the
 * current camera lands at the origin. The shift is one vector, the negated camera position,
 * applied to graph nodes, the fog base and the keys of world positions, so that elements keep
 * their places relative to the camera. Former positions and effector goals are recorded before
 * anything moves and used after the scene refresh: the goals then follow their effectors, and the
 * user is told about nodes that did not arrive.
 */
#include <string>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/construction/surface_frame.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/sight.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "editor/matter/camera.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/ui/canvas.h"

static vn_Sight sightOf(VN_Camera *camera)
{
    vn_Sight sight = {camera->position, camera->interest, {}};
    VN_camMat(camera, sight.axes);
    return sight;
}

void VN_addCamTrans(VN_Camera *camera, const VN_Vector *delta)
{
    sightOf(camera).movePosition(*delta);
}

void VN_addCitTrans(VN_Camera *camera, const VN_Vector *delta)
{
    sightOf(camera).moveInterest(*delta);
}

void VN_addCamRot(VN_Camera *camera, const VN_Vector *angles)
{
    vn_Sight sight = sightOf(camera);
    sight.turn(*angles);

    // The roll is read back from the turned axes, because position and interest cannot express it:
    // a camera can spin about its line of sight without either point moving.
    VN_Vector pitchYawRoll = {};
    VN_matrixExtractYawPitchRoll(sight.axes, &pitchYawRoll);
    camera->rotation.z = pitchYawRoll.z;
}

// --- Numbers in the panel

void VN_displayCamTrans(VN_Camera *camera)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X, camera->position);
}

void VN_displayCitTrans(VN_Camera *camera)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X, camera->interest);
}

void VN_displayCamRot(VN_Camera *camera)
{
    float matrix[4][4];
    VN_camMat(camera, matrix);

    VN_Vector angles = {};
    VN_matrixExtractYawPitchRoll(matrix, &angles);
    // The extracted angles are in radians and the panel shows degrees; the factor is 180 / pi, so
    // 1.5708 appears as 90.
    vn_showInPanel(VN_CELL_ROTATE_X, angles * 57.29577951308232f);
}

// --- Move the camera to the origin, and the scene with it

static void moveNode(const __VN_GrafNode *node, const VN_Vector *delta)
{
    // A camera and its interest are separate nodes, and so are a spot and its interest. Shifting
    // both points by the same delta keeps the direction and length of the line between them.
    switch (node->type) {
    case VN_GRAF_MODEL: {
        __VN_Model *model = vn_modelOf(node);
        int branch; // not needed
        // Models deformed along a curve or a surface follow it.
        if (!VN_modelSplineFitting(model, &branch) && !VN_modelPatchFitting(model, &branch))
            VN_modelAddTranslation(model, delta, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // This also runs for fitted models, although they skip the translation above.
        VN_invKinGoalInvalidate(model); // chains with a goal move as well
        break;
    }
    case VN_GRAF_CAMERA:
        VN_addCamTrans(vn_cameraOf(node), delta);
        break;
    case VN_GRAF_CAMERA_INTEREST:
        VN_addCitTrans(vn_cameraOf(node), delta);
        break;
    case VN_GRAF_SPOT:
        VN_addLigTrans(vn_lightOf(node), delta);
        break;
    case VN_GRAF_SPOT_INTEREST:
        VN_addLitTrans(vn_lightOf(node), delta);
        break;
    case VN_GRAF_POINT:
        vn_lightOf(node)->position += *delta;
        break;
    default: // infinite lights and suns have a direction, but no position
        break;
    }
}

// Returns whether the curves of the element are positions in the world. Those of joints and effectors are, even below a
// parent.
static bool isKeyedInWorld(VN_ChapKind kind, const __VN_Elem *elem)
{
    // A model without a father is keyed in the world. The curves of other children are relative to
    // the father, whose own shift carries them along, so moving their keys as well would count the
    // shift twice.
    if (kind == VN_CHAP_MODELS) {
        const __VN_Model *model = vn_modelOf(elem);
        return model &&
               (!model->father || model->type == VN_MODELTYPE_JOINT || model->role == VN_ALGO_EFFECTOR);
    }
    if (kind == VN_CHAP_LIGHTS) {
        const light *lig = vn_lightOf(elem);
        return lig && !vn_lightIsFar(lig);
    }
    return true;
}

// Adds one offset to each key, so the differences between keys stay: values 1, 4, 2 with offset -3
// become -2, 1, -1. The range is computed after the loop because it depends on the new values.
static void moveKeys(fcurve *curve, float offset)
{
    for (int i = 0; i < curve->nbKeys; ++i)
        curve->keys[i].value += offset;
    VN_fcvMinMaxValue(curve);
    vn_fcurveSetChanged(curve);
}

// Moves the curves of a position. The types for X, Y and Z follow each other.
static void moveCurves(VN_ElemDict *dict, VN_ChapKind kind, int attribute, int typeX, const VN_Vector *delta,
                       int group = VN_RELGR_TRANSFO)
{
    const VN_ElemList &list = dict->chapters[VN_cid.id[kind]];
    const float offsets[] = {delta->x, delta->y, delta->z};

    for (__VN_Elem *elem : vn_liveElements(list)) {
        if (!isKeyedInWorld(kind, elem))
            continue;
        fcurve *curve = VN_edFindFcv(elem, group, attribute);
        for (; curve; curve = VN_edFindNextFcv(elem, group, attribute)) {
            // The distance from typeX selects the component: typeX + 2 gives axis 2 and so
            // delta.z. Curves of the same attribute outside these three types are left alone.
            const int axis = curve->type - typeX;
            if (axis < 0 || axis >= 3)
                continue;
            moveKeys(curve, offsets[axis]);
        }
    }
}

namespace
{
// The positions of models and lights before the movement
class FormerPositions
{
  public:
    // Has to be built before the first node moves, since the later comparison needs the old
    // places.
    explicit FormerPositions(VN_GrafList *list)
    {
        for (__VN_GrafNode *node : vn_nodes(list))
            if (isPlaced(node))
                positions.emplace_back(node, positionOf(node));
    }

    // Tells the user which nodes were placed again by formulas or constraints, and so haven't moved.
    void tellWhatStayed(const VN_Vector &delta) const
    {
        // A node has arrived if its new position is the former one plus delta, within a thousandth
        // of the length of delta. With delta (10, 0, 0), a node that stays at (2, 0, 0) is off by
        // 10, more than the 0.01 allowed. The count starts at -1, so the first such node makes it
        // 0 and is named; three of them end at 2 and read "and 2 more".
        __VN_GrafNode *first = nullptr;
        int others = -1; // number of such nodes besides the first one
        for (const auto &[node, former] : positions)
            if (length(positionOf(node) - former - delta) > 0.001f * length(delta) && ++others == 0)
                first = node;
        const std::string more = others > 0 ? " and " + std::to_string(others) + " more" : "";
        if (first)
            vn_printMessage(VN_SEVERITY_WARNING, "Formulas or constraints hold back \"%s\"%s.",
                            VN_grafnodeGetName(first), more.c_str());
    }

  private:
    static bool isPlaced(const __VN_GrafNode *node)
    {
        // Fitted models are left out because moveNode doesn't translate them and they would be
        // reported wrongly. Of the lights, spots and point lights count; cameras and interests
        // aren't checked.
        int branch; // not needed
        __VN_Model *model = node->type == VN_GRAF_MODEL ? vn_modelOf(node) : nullptr;
        return model ? !VN_modelSplineFitting(model, &branch) && !VN_modelPatchFitting(model, &branch)
                     : node->type == VN_GRAF_SPOT || node->type == VN_GRAF_POINT;
    }
    static VN_Vector positionOf(const __VN_GrafNode *node)
    {
        VN_Vector position = {};
        VN_constrLocation(node->data, node->type, &position);
        return position;
    }

    std::vector<std::pair<__VN_GrafNode *, VN_Vector>> positions;
};

// The goals of effectors that hold a chain, even if they are out of reach
class FormerGoals
{
  public:
    // Walks the hierarchy below each model node, as effectors may sit deep inside it, and keeps
    // each one's world position together with its goal.
    explicit FormerGoals(VN_GrafList *list)
    {
        for (const __VN_GrafNode *node : vn_nodes(list)) {
            __VN_Model *top = node->type == VN_GRAF_MODEL ? vn_modelOf(node) : nullptr;
            for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model))
                if (isReaching(model))
                    ends.push_back({model, model->gtrs, model->invKin->goal});
        }
    }

    // Moves the goals by as much as the effectors.
    void takeAlong() const
    {
        // Adds the effector's own displacement to the old goal, which keeps the gap between them.
        // On one axis, an effector at 5 with its goal at 8 that moves to -5 gets the goal 8 - 5 -
        // 5 = -2, still 3 away. The state is tested again because it may have changed since the
        // goals were recorded.
        for (const auto &[model, position, goal] : ends)
            if (isReaching(model))
                model->invKin->goal = goal + model->gtrs - position;
    }

  private:
    static bool isReaching(const __VN_Model *model)
    {
        return vn_modelIsEffector(model) && model->invKin && model->invKin->goalState == VN_IKGOAL_SOLVED;
    }

    struct MovedEffector {
        __VN_Model *model;
        VN_Vector position, goal;
    };
    std::vector<MovedEffector> ends;
};
} // namespace

void VN_camAndScnToOrigin()
{
    if (VN_glbManip.translateMode == VN_MANIP_LCL) {
        VN_dialogRequest("This command cannot be used in", "Local translation mode (LCL).",
                         "Please use another mode.", "Ok");
        return;
    }

    // The checks for a list and a camera come first, so the question is asked only when there is
    // something to move. An answer other than "Yes", which returns 0, leaves the scene as it is.
    VN_GrafList *list = vn_currentGrafList();
    const VN_Camera *camera = VN_procData->camera;
    if (!list || !camera ||
        VN_dialogRequest2("This will move the camera to the origin and preserve",
                          "relative positions of the remaining elements to the",
                          "camera. Do you want to continue?", "Yes", "No") != 0)
        return;

    // Kept as a value of its own, because the camera's position changes during the loop below. A
    // camera at (3, 2, 10) gives (-3, -2, -10), which takes it to (0, 0, 0).
    const VN_Vector delta = -camera->position;
    const FormerPositions places(list);
    const FormerGoals goals(list);
    vn_MoveSurfaceFrames frames(vn_MoveSurfaceFrames::MOVE);
    // A separate loop, so that the history holds the transforms of all root models before any node
    // moves.
    for (__VN_GrafNode *node : vn_nodes(list))
        if (const __VN_Model *model = vn_modelOf(node); model && !model->father)
            VN_modelSaveHistoryTransform(node, VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    for (const __VN_GrafNode *node : vn_nodes(list))
        moveNode(node, &delta);
    // The fog base is a height, so only the Y part of the shift applies.
    VN_defaultControl.fog.fobase += delta.y;

    // The keys need the same shift as the nodes, otherwise evaluating the curves would bring the
    // elements back to their former places.
    if (VN_ElemDict *dict = vn_currentDict()) {
        moveCurves(dict, VN_CHAP_MODELS, VN_ATTR_MODEL_TRANSLATION, VN_FCV_MODEL_TRANSLATION_X, &delta);
        moveCurves(dict, VN_CHAP_CAMERAS, VN_ATTR_CAMERA_POSITION, VN_FCV_CAMERA_POSITION_X, &delta);
        moveCurves(dict, VN_CHAP_CAMERAS, VN_ATTR_CAMERA_INTEREST, VN_FCV_CAMERA_INTEREST_X, &delta);
        moveCurves(dict, VN_CHAP_LIGHTS, VN_ATTR_LIGHT_POSITION, VN_FCV_LIGHT_POSITION_X, &delta);
        moveCurves(dict, VN_CHAP_LIGHTS, VN_ATTR_LIGHT_INTEREST, VN_FCV_LIGHT_INTEREST_X, &delta);
        // The fog base has a single curve type. Passing the type below it as X makes that curve
        // axis 1, so it receives delta.y.
        moveCurves(dict, VN_CHAP_SCENES, VN_ATTR_FOG_BASE, VN_FCV_FOG_BASE - 1, &delta, VN_RELGR_PARAM); // Y
    }
    frames.follow();
    VN_sceneRefresh();
    // Both calls compare with the state after the refresh, when effectors, formulas and
    // constraints have settled, so they have to stay behind it.
    goals.takeAlong();
    places.tellWhatStayed(delta);
}
