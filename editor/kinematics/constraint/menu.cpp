// The menu of the constraints, which the Motion and Actor modules share.

#include <iterator>

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/told.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/constraint/limit_dialogs.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/constrain.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

enum ConstraintEntry : int {
    SHOW_DIRECTIONS = 5,
    POSITION_LIMIT,
    ROTATION_LIMIT,
    RELAX = 16,
    RELAX_SYMMETRY = 19,
    SYMMETRY_SETUP
};

static constexpr int relations[] = {VN_REL_POSITION_CONSTRAINT,
                                    VN_REL_ORIENTATION_CONSTRAINT,
                                    VN_REL_DIRECTION_CONSTRAINT,
                                    VN_REL_SCALING_CONSTRAINT,
                                    VN_REL_BOUND_PLANE,
                                    -1,
                                    VN_REL_POSITION_LIMIT,
                                    -1,
                                    VN_REL_TANGENT_CONSTRAINT,
                                    VN_REL_NORMAL_CONSTRAINT,
                                    VN_REL_CLUSTER_CONSTRAINT,
                                    VN_REL_CLUSTER_CENTRE,
                                    VN_REL_CLUSTER_CENTRE_MATRIX,
                                    VN_REL_TWO_POINT_CONSTRAINT,
                                    VN_REL_THREE_POINT_CONSTRAINT,
                                    VN_REL_UP_VECTOR_CONSTRAINT,
                                    -1,
                                    VN_REL_PIVOT_PLANE,
                                    VN_REL_SYMMETRY_CONSTRAINT};

static void toggleDirections()
{
    const int on = !VN_shwDircns;
    VN_actorDirectionFlagSet(on);
    VN_motionDirectionFlagSet(on);
    VN_sceneRefresh();
}

static void relaxSymmetry()
{
    if (VN_symmetryRelax())
        VN_sceneRefresh();
    else
        VN_displayStatusError("Select a model that has a symmetry first.");
}

int VN_constraintMenu(VN_Event *event, int *relation)
{
    const int entry = event->code;
    switch (entry) {
    case SHOW_DIRECTIONS:
        toggleDirections();
        return 0;
    case ROTATION_LIMIT:
        vn_rotationLimitDialog();
        return 0;
    case RELAX:
        return VN_motionRelaxConstraint();
    case RELAX_SYMMETRY:
        relaxSymmetry();
        return 0;
    case SYMMETRY_SETUP:
        VN_dialogSymmetrySetup(nullptr);
        return 0;
    case POSITION_LIMIT:
        if (!vn_positionLimitDialog())
            return 0;
        break;
    default:
        break;
    }
    if (entry < 0 || entry >= int(std::size(relations)))
        return 0;
    *relation = relations[entry];
    return 1;
}

// ---- The user shows to what

int32_t vn_actorConstraintId = 0;

void vn_constrainBy(int relation)
{
    vn_actorConstraintId = relation;
    if (relation == VN_REL_TWO_POINT_CONSTRAINT)
        return vn_enterMode(VN_SHARED_TWO_POINTS);
    if (relation == VN_REL_THREE_POINT_CONSTRAINT)
        return vn_enterMode(VN_SHARED_THREE_POINTS);
    vn_enterMode(VN_SHARED_CONSTRAIN);
    vn_tellConstrained();
}

void vn_constrain(VN_Event *event, int endsMode)
{
    const int entry = event->code;
    int relation = 0;
    if (!VN_constraintMenu(event, &relation)) {
        if (endsMode && entry != ROTATION_LIMIT && entry != RELAX)
            vn_enterMode(0);
    } else if (entry == RELAX) {
        vn_enterMode(VN_SHARED_RELAX);
    } else {
        vn_constrainBy(relation);
    }
}

void vn_constraintClick(VN_Event *event)
{
    switch (vn_actorConstraintId) {
    case VN_REL_TWO_POINT_CONSTRAINT:
        VN_motionSelect2PntsConstr(event, 0);
        return vn_endMode();
    case VN_REL_THREE_POINT_CONSTRAINT:
        VN_motionSelect3PntsConstr(event, 0);
        return vn_endMode();
    default:
        VN_motionSelectConstraint(event, vn_actorConstraintId);
    }
}

// ---- The user shows what is to let go of the selected objects

void VN_relaxConstraintByMouse(VN_Event *event)
{
    if (event->code == gl::MIDDLEMOUSE) {
        VN_flashSelected(2);
        for (const __VN_GrafNode *node : vn_selectedNodes())
            VN_itemRelaxConstraint(node->data, node->type);
    } else {
        __VN_GrafNode *reference = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
        if (!reference)
            return vn_statusNothingPicked("object");
        for (__VN_GrafNode *node : vn_selectedNodes())
            vn_relaxConstraintTo(node, reference, -1);
    }
    VN_sceneRefresh();
}
