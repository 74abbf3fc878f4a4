// Commands on constraints that are shared by the Motion and Actor modules

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/constraint/limit_dialogs.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/constrain.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/devices.h"

void vn_toggleDirections()
{
    VN_shwDircns = !VN_shwDircns;
    VN_sceneRefresh();
}

void vn_relaxSymmetry()
{
    if (VN_symmetryRelax())
        VN_sceneRefresh();
    else
        VN_displayStatusError("Select a model that has a symmetry first.");
}

// ---- Add constraints to what the user picks

int32_t vn_actorConstraintId = 0;

void vn_constrainBy(int relation)
{
    // These two have modes of their own and skip the test for refusal that the other constraints
    // must pass.
    const bool takesPoints =
        relation == VN_REL_TWO_POINT_CONSTRAINT || relation == VN_REL_THREE_POINT_CONSTRAINT;
    if (!takesPoints && vn_refusesConstraint(relation))
        return vn_enterMode(VN_NO_MODE); // ends the mode of the constraint chosen before
    // Set before the mode is entered, because vn_constraintClick() reads it to know which
    // constraint a click is for.
    vn_actorConstraintId = relation;
    if (takesPoints)
        return vn_enterMode(relation == VN_REL_TWO_POINT_CONSTRAINT ? VN_SHARED_TWO_POINTS
                                                                    : VN_SHARED_THREE_POINTS);
    vn_enterMode(VN_SHARED_CONSTRAIN);
    vn_tellConstrained(relation);
}

void vn_limitPosition()
{
    // A refused constraint doesn't even open the dialog. The dialog returns true only for a new
    // limit that needs a reference; a changed or cancelled one ends here, without a mode.
    if (!vn_refusesConstraint(VN_REL_POSITION_LIMIT) && vn_positionLimitDialog())
        vn_constrainBy(VN_REL_POSITION_LIMIT);
}

void vn_constraintClick(VN_Event *event)
{
    // The two point constraints end their mode here after the call. For the others this function
    // leaves the mode as it is.
    switch (vn_actorConstraintId) {
    case VN_REL_TWO_POINT_CONSTRAINT:
        VN_motionSelect2PntsConstr(event);
        return vn_endMode();
    case VN_REL_THREE_POINT_CONSTRAINT:
        VN_motionSelect3PntsConstr(event);
        return vn_endMode();
    default:
        VN_motionSelectConstraint(event, vn_actorConstraintId);
    }
}

// ---- Remove constraints

void vn_relaxConstraints()
{
    // A nonzero result means that the user still has to choose, which happens in the relax mode.
    if (VN_motionRelaxConstraint())
        vn_enterMode(VN_SHARED_RELAX);
}

// The middle button removes all constraints, others only those to the picked object.
void VN_relaxConstraintByMouse(VN_Event *event)
{
    // This branch picks nothing, so the middle button works wherever the pointer is.
    if (event->code == gl::MIDDLEMOUSE) {
        VN_flashSelected(/*highlight=*/2);
        for (const __VN_GrafNode *node : vn_selectedNodes())
            VN_itemRelaxConstraint(node->data, node->type);
    } else {
        // The reference is picked once and then used for each selected node. If there is none, no
        // constraint is touched.
        __VN_GrafNode *reference = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data));
        if (!reference)
            return vn_statusNothingPicked("object");
        for (__VN_GrafNode *node : vn_selectedNodes())
            vn_relaxConstraintTo(node, reference, /*wantedId=*/-1);
    }
    VN_sceneRefresh();
}
