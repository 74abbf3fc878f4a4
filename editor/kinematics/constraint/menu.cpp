// The menu of the constraints, which the Motion and Actor modules share.

#include <iterator>

#include "core/anim/updlist.h"
#include "core/anim/updlist/scene_refresh.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/told.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/constraint/limit.h"
#include "editor/matter/pick_command.h"
#include "editor/motion.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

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
    case VN_CONSTRAINT_SHOW_DIRECTIONS:
        toggleDirections();
        return 0;
    case VN_CONSTRAINT_ROTATION_LIMIT:
        vn_rotationLimitDialog();
        return 0;
    case VN_CONSTRAINT_RELAX:
        return VN_motionRelaxConstraint();
    case VN_CONSTRAINT_RELAX_SYMMETRY:
        relaxSymmetry();
        return 0;
    case VN_CONSTRAINT_SYMMETRY_SETUP:
        VN_dialogSymmetrySetup(nullptr);
        return 0;
    case VN_CONSTRAINT_POSITION_LIMIT:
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

bool vn_chooseConstraint(VN_Event *event, int *relation, const vn_ConstraintModes &modes,
                         void (*setMode)(int))
{
    const int entry = event->code;
    if (!VN_constraintMenu(event, relation))
        return false;
    const int mode = entry == VN_CONSTRAINT_RELAX                 ? modes.relax
                     : *relation == VN_REL_TWO_POINT_CONSTRAINT   ? modes.twoPoints
                     : *relation == VN_REL_THREE_POINT_CONSTRAINT ? modes.threePoints
                                                                  : modes.constrain;
    setMode(mode);
    if (mode == modes.constrain)
        vn_tellConstrained();
    return true;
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
