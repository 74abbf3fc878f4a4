// The Actor module: skeletons, envelopes, constraints and dynamics.

#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/deform/envelope.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/schematic.h"
#include "core/system/event.h"
#include "core/system/temporary_value.h"
#include "dialogs/chain_settings.h"
#include "dialogs/joint.h"
#include "dialogs/matter.h"
#include "editor/deform/envelope.h"
#include "editor/deform/stretch_commands.h"
#include "editor/effects/custom_effect.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/dynamic_link_commands.h"
#include "editor/kinematics/dynamics_dialogs.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/motion/constrain.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "platform/gl/gl.h"

// Holds the module's current mode. The shared loop reaches it through the pointer in
// vn_actorModule: vn_clientSetMode writes it, and vn_clientRun sets it to 0 when the module
// starts. chainClick also passes it to vn_jointInsert, where it is CHAIN_2D or CHAIN_3D.
int32_t vn_actorMode = 0;
// While this is set, the next left click starts a chain instead of extending the last one. The
// middle button and drawChain set it; chainClick clears it once a chain has been started.
int32_t vn_actorNewChain = 1;
// The joint that the two "from list" modes move. moveChosen stores it before it enters one of
// them, and chosenJointClick reads it at each click.
__VN_Model *vn_actorMoveJoint = nullptr;

// Commands change the mode through here instead of writing vn_actorMode, so that the former mode's
// hook and button and the status texts are dealt with too.
static void setMode(int mode)
{
    vn_clientSetMode(vn_actorModule, mode);
}

// Arguments of the functions in the tables below
static constexpr int CONTROLS = 0, OBSTACLES = 1; // whose links are shown or removed
// Passed to vn_chainAttach: RIGID_CHAIN and ENVELOPE_CHAIN share that function and differ only in
// this argument.
static constexpr int RIGID = 0, GLOBAL = 1; // envelopes
static constexpr int ONLY_JOINT = 0, WITH_BRANCH = 1;
static constexpr int OUTER = 0, INNER = 1; // side of a bent joint

// ---- Clicks ----

template <int Is3D>
static void chainClick(VN_Event **event)
{
    // A middle click adds no joint; it only makes the next left click start another chain. Left,
    // left, middle, left thus starts a chain, adds a joint, ends the chain and starts a second
    // one. If vn_jointInsertNull returns 0, the flag stays set and the next click tries again. The
    // right button doesn't get here, since viewClicked ends modes that have an `end` function.
    if ((*event)->code == gl::MIDDLEMOUSE)
        vn_actorNewChain = 1;
    else if (!vn_actorNewChain)
        vn_jointInsert(*event, vn_actorMode, Is3D);
    else if (vn_jointInsertNull(*event, Is3D))
        vn_actorNewChain = 0;
}

// The `end` function of both chain modes: the boxes are computed once when drawing is finished by
// the right button or a key, not after each joint.
static void chainsDone()
{
    VN_schemComputeHierarchiesBBox(vn_currentDict());
}

// Passes 1 for the left button, which sets the colour, and 0 for the middle one, which resets it.
// The right button ends the mode before it could count as a reset.
static void skeletonColourClick(VN_Event **event)
{
    vn_envelopSkelColour((*event)->code == gl::LEFTMOUSE);
}

// Unlike vn_jointBranchMove, which is given only the event and the flag, this moves the joint
// chosen beforehand, wherever the user clicks in the view.
template <int Branch>
static void chosenJointClick(VN_Event **event)
{
    vn_dialogJointOrBranchMove(*event, vn_actorMoveJoint, Branch);
}

static void showControls()
{
    vn_setPartShown(VN_SHOWN_CONTROLS, /*on=*/1);
}

// All three mouse buttons arrive here, because the rows made by boundMode have no `end` function.
// The event is passed on whole, since its button tells box, cylinder and sphere apart.
template <VN_EnvBndMdlType Type>
static void boundClick(VN_Event **event)
{
    showControls();
    vn_envJntAssBound(*event, Type);
}

// Values without a number count on from the one before: SIMULATE is 9, so CHAIN_2D is 16 and
// CHAIN_3D 17. Adding a name in the middle of such a run shifts the rest, which may then meet a
// shared number. findMode searches the module's own rows first, so the shared mode with that
// number could no longer be reached.
enum ActorMode : int { // the numbers between them are those of VN_SharedMode
    CONTROL = 7,
    SIMULATE = 9,
    STABILIZE,
    ENVELOPE,
    ENVELOPE_CHAIN,
    REASSIGN,
    SKELETON_COLOUR,
    JOINT_COLOUR,
    CHAIN_2D,
    CHAIN_3D,
    AUTO_ENVELOPE = 19,
    INNER_CURVE,
    OUTER_CURVE,
    SPHERE_OBSTACLE = 27,
    PLANE_OBSTACLE,
    BOX_OBSTACLE,
    SIMULATE_ON = 31,
    MOVE_JOINT = 36,
    MOVE_CHOSEN_JOINT,
    MOVE_BRANCH,
    MOVE_CHOSEN_BRANCH,
    RIGID_CHAIN = 42,
    SKELETON_DATA = 44,
    FORCING_BOUND,
    EXCLUDING_BOUND,
    LIMITING_BOUND
};

// Leaves `end` null on purpose: the right button picks the sphere here, so it can't end the mode
// as it does elsewhere. Escape still does, as keyPressed sets VN_NO_MODE with or without an `end`
// function.
template <VN_EnvBndMdlType Type>
static constexpr VN_ModuleMode boundMode(int mode)
{
    return {mode,
            "Select Joint Bounding Model",
            "Bounding Box",
            "Bounding Cylinder",
            "Bounding Sphere",
            boundClick<Type>};
}

// A row for work in progress. It has no click function, so viewClicked ignores clicks in ordinary
// views, and the row serves only to show its texts while `simulate` runs.
static constexpr VN_ModuleMode running(int mode, const char *text, const char *right)
{
    return {mode, text, "", "", right, nullptr};
}

// Rows are found by their number, so their order is free. The last field matters even when there
// is nothing to clean up: vn_noCleanup makes the right button end the mode, whereas null would
// send that button to the click function.
static constexpr VN_ModuleMode modes[] = {
    {CONTROL, "Control Select", "Pick Control", "Pick Control", "End Mode",
     vn_call<vn_doDynamicControlLink, int(VN_DYNCONS_NAIL), 0>, vn_noCleanup},
    running(SIMULATE, "Simulation", "Interrupt Simulation"),
    running(SIMULATE_ON, "Continue Simulation", "Interrupt Simulation"),
    running(STABILIZE, "Stabilize", "Interrupt Stabilize"),
    {SPHERE_OBSTACLE, "Bounding Sphere Obstacle Select", "Pick Node", "Pick Branch", "End Mode",
     vn_call<vn_doDynamicControlLink, int(VN_DYNCONS_OBSTACLE), int(VN_OBSTACLE_SPHERE)>, vn_noCleanup},
    {PLANE_OBSTACLE, "Bounding Plane Obstacle Select", "Pick Node", "Pick Branch", "End Mode",
     vn_call<vn_doDynamicControlLink, int(VN_DYNCONS_OBSTACLE), int(VN_OBSTACLE_PLANE)>, vn_noCleanup},
    {BOX_OBSTACLE, "Bounding Box Obstacle Select", "Pick Node", "Pick Branch", "End Mode",
     vn_call<vn_doDynamicControlLink, int(VN_DYNCONS_OBSTACLE), int(VN_OBSTACLE_BOX)>, vn_noCleanup},

    {ENVELOPE, "Select Flexible Envelope", "Pick Object", "Pick Object", "End Mode",
     vn_call<vn_envelopeAttach>, vn_noCleanup},
    {ENVELOPE_CHAIN, "Select Chain to Envelop", "Pick Chain", "Pick Chain", "End Mode",
     vn_call<vn_chainAttach, GLOBAL>, vn_noCleanup},
    {RIGID_CHAIN, "Select Chain to Envelop", "Pick Chain", "Pick Chain", "End Mode",
     vn_call<vn_chainAttach, RIGID>, vn_noCleanup},
    {REASSIGN, "Reassign Vertices Manually", "Pick Joint", "Assign to NO Joint", "End Mode",
     vn_call<vn_envelopReassignMan>, vn_noCleanup},
    {SKELETON_COLOUR, "Set Skeleton Colour", "Set Colour", "Reset Colour", "End Mode", skeletonColourClick,
     vn_noCleanup},
    {JOINT_COLOUR, "Select Joint Colour", "Change Colour", "Change Colour", "End Mode",
     vn_call<vn_envelopJntColour>, vn_noCleanup},
    {AUTO_ENVELOPE, "Set Automatic Flexible Envelope", "Pick Curve", "Default Circle", "End Mode",
     vn_call<vn_autoEnvelopSet>, vn_noCleanup},
    {INNER_CURVE, "Inner Deformation Curve", "Pick Curve", "Remove Curve", "End Mode",
     vn_call<vn_envelopGetDefCrv, INNER>, vn_noCleanup},
    {OUTER_CURVE, "Outer Deformation Curve", "Pick Curve", "Remove Curve", "End Mode",
     vn_call<vn_envelopGetDefCrv, OUTER>, vn_noCleanup},
    boundMode<VN_ENVBND_FORCING>(FORCING_BOUND),
    boundMode<VN_ENVBND_EXCLUDING>(EXCLUDING_BOUND),
    boundMode<VN_ENVBND_LIMITING>(LIMITING_BOUND),

    {CHAIN_2D, "Draw 2D Articulated Chain", "Add Joint", "End Chain", "End Mode", chainClick<0>, chainsDone},
    {CHAIN_3D, "Draw 3D Articulated Chain", "Add Joint", "End Chain", "End Mode", chainClick<1>, chainsDone},
    {MOVE_JOINT, "Move Joint", "X Translate", "Free Translate", "End Mode",
     vn_call<vn_jointBranchMove, ONLY_JOINT>, vn_noCleanup},
    {MOVE_BRANCH, "Move Branch", "X Translate", "Free Translate", "End Mode",
     vn_call<vn_jointBranchMove, WITH_BRANCH>, vn_noCleanup},
    {MOVE_CHOSEN_JOINT, "Move Joint", "X Translate", "Free Translate", "End Mode",
     chosenJointClick<ONLY_JOINT>, vn_noCleanup},
    {MOVE_CHOSEN_BRANCH, "Move Branch", "X Translate", "Free Translate", "End Mode",
     chosenJointClick<WITH_BRANCH>, vn_noCleanup},
    {SKELETON_DATA, "Set/Reset Skeleton Data", "Set Skeleton", "Reset Skeleton", "End Mode",
     vn_call<vn_envelopSkeletonSet>, vn_noCleanup},

};

// ---- Menus ----

template <int Dialog>
static void physics(VN_Event **)
{
    // The dialog opens only if the check for this same dialog succeeds.
    if (vn_dynadialogCheckValidity(Dialog))
        vn_doDialogDynamics(Dialog);
    // Only the matter dialog leaves the current mode, and it does so even if the check above
    // failed. The chain and joint dialogs keep the mode.
    if (Dialog == dialogs::matter::DIALOG)
        setMode(VN_NO_MODE);
}

// The mode lasts only as long as the call of Run, which must therefore finish its work before it
// returns. Setting the mode first puts the "Interrupt" help on the screen during the run.
template <int Mode, void (*Run)()>
static void simulate(VN_Event **)
{
    setMode(Mode);
    Run();
    setMode(VN_NO_MODE);
}

// A wrapper without parameters, as `simulate` takes a plain void function. vn_stabilizeLaunch
// already has that form and is used directly.
static void simulateFromStart()
{
    vn_simulateSegmentLaunch(/*fromStart=*/1);
}

static void continueSimulation()
{
    vn_simulateSegmentLaunch(/*fromStart=*/0);
}

template <vn_DynaOperation Operation>
static void changeSimulation(VN_Event **)
{
    if (vn_dynaOperationCheckValidity())
        vn_doOperationDynamics(Operation);
}

// Showing the links also tells whether there are any: they are removed only if the result is
// positive. Both calls must get the same argument, or controls would be tested and obstacles
// removed.
template <int Obstacles>
static void relaxLinks(VN_Event **)
{
    if (vn_doDynamicControlShow(Obstacles) > 0)
        vn_doDynamicControlRelax(Obstacles);
}

static void showLinks(VN_Event **)
{
    // The object needs a name to live until the function returns. An unnamed temporary would be
    // destroyed at the end of its own statement, before the links are shown.
    const TemporaryValue shown(VN_shwCtl, 1);
    vn_doDynamicControlShow(CONTROLS);
}

template <int Control> // vn_DynamicControl
static void addForce(VN_Event **)
{
    vn_doGetDynamicConstraint(Control);
    showControls();
}

// The flag may still be 0 from a chain drawn earlier, and the first click would then add a joint
// to that one. Nulls and skeletons are switched on so that the new chain can be seen while it is
// drawn.
template <int Mode>
static void drawChain(VN_Event **)
{
    setMode(Mode);
    vn_actorNewChain = 1;
    vn_setPartShown(VN_SHOWN_NULLS, /*on=*/1);
    vn_setPartShown(VN_SHOWN_SKELETONS, /*on=*/1);
}

static void flattenEffectors(VN_Event **)
{
    vn_effectorRotationConstraint();
    setMode(VN_NO_MODE);
}

// Sets the constraint of new chains. Choosing the same type again removes it
template <VN_IKCnsType Type>
static void chainConstraint(VN_Event **)
{
    // With VN_IKCNS_UP_VECTOR as Type, no constraint becomes up vector, and up vector becomes
    // none. A preferred axis is replaced in one step, as the single field holds one type at a
    // time.
    VN_glbAnim.ikCnsType = VN_glbAnim.ikCnsType == Type ? VN_IKCNS_NONE : Type;
}

static void toggleZones(VN_Event **)
{
    // Zero and negative values both count as off: 0 or -1 becomes 1, and 1 becomes 0. A plain `!`
    // would turn -1 into 0 and so leave the zones hidden.
    VN_shwCZone = VN_shwCZone <= 0;
}

// If the dialog returns no joint, the current mode ends instead, so this command never enters the
// mode with a null joint.
template <int Mode>
static void moveChosen(VN_Event **)
{
    vn_actorMoveJoint = vn_dialogJointSelected();
    setMode(vn_actorMoveJoint ? Mode : VN_NO_MODE);
}

static void toggleFastSkins(VN_Event **)
{
    VN_fastIntenv = !VN_fastIntenv;
    // The name must be the same as in `commands` and in mark(), since the check mark is found by
    // it.
    vn_markCommand("show envelopes fast", VN_fastIntenv);
}

static void toggleAssignment(VN_Event **)
{
    VN_shwAss = !VN_shwAss;
    vn_markCommand("show assignment", VN_shwAss);
}

// For commands that don't wait for a pick
template <auto Function, auto... Arguments>
static void endModeAndCall(VN_Event **event)
{
    // The mode is left before the call, not after it, so that a mode which Function itself may
    // enter is kept.
    setMode(VN_NO_MODE);
    vn_call<Function, Arguments...>(event);
}

// The type of the second field selects the constructor: a function is run, while a number is the
// mode to enter, as in "link controls", which enters mode 7. Names are compared exactly with those
// of the menu entries and buttons, so renaming a row here alone greys its menu entry.
static constexpr VN_ModuleCommand commands[] = {
    {"show directions", endModeAndCall<vn_toggleDirections>},
    {"limit position", endModeAndCall<vn_limitPosition>},
    {"relax symmetry", endModeAndCall<vn_relaxSymmetry>},
    {"symmetry setup", endModeAndCall<VN_dialogSymmetrySetup, nullptr>},

    {"chain properties", physics<dialogs::chain_settings::DIALOG>},
    {"matter properties", physics<dialogs::matter::DIALOG>},
    {"joint properties", physics<dialogs::joint::DIALOG>},
    {"remove physical properties", vn_call<vn_dodynamicInfoRemove>},
    {"key transition", vn_call<vn_simulateSaveKey>},
    {"simulate", simulate<SIMULATE, simulateFromStart>},
    {"continue simulation", simulate<SIMULATE_ON, continueSimulation>},
    {"stabilize", simulate<STABILIZE, vn_stabilizeLaunch>},
    {"deactivate simulation", changeSimulation<VN_DYNA_SWITCH_OFF>},
    {"activate simulation", changeSimulation<VN_DYNA_SWITCH_ON>},
    {"clear simulation", changeSimulation<VN_DYNA_CLEAR>},
    {"clear simulation and transitions", changeSimulation<VN_DYNA_CLEAR_ALL>},
    {"link controls", CONTROL},
    {"relax controls", relaxLinks<CONTROLS>},
    {"show controls", showLinks},
    {"add gravity", addForce<VN_ADD_GRAVITY>},
    {"add force", addForce<VN_ADD_FORCE>},
    {"add wind", addForce<VN_ADD_WIND>},
    {"add fan", addForce<VN_ADD_FAN>},
    {"add nail", addForce<VN_ADD_NAIL>},
    {"add sphere obstacle", SPHERE_OBSTACLE},
    {"add plane obstacle", PLANE_OBSTACLE},
    {"add box obstacle", BOX_OBSTACLE},
    {"relax obstacles", relaxLinks<OBSTACLES>},
    {"show obstacles", vn_call<vn_doDynamicControlShow, OBSTACLES>},

    {"draw 2D chain", drawChain<CHAIN_2D>},
    {"draw 3D chain", drawChain<CHAIN_3D>},
    {"constrain effector rotation", flattenEffectors},
    {"convert chain", vn_call<vn_convert2D3DChain>},
    {"constrain preferred axis", vn_call<vn_constrainBy, VN_REL_PREFERRED_AXIS>},
    {"give new chains preferred axis", chainConstraint<VN_IKCNS_PREFERRED_AXIS>},
    {"give new chains up vector", chainConstraint<VN_IKCNS_UP_VECTOR>},
    {"show critical zones", toggleZones},
    {"set skeleton data", SKELETON_DATA},
    {"reset skeleton", vn_call<vn_envelopReset>},
    {"move joint", MOVE_JOINT},
    {"move joint from list", moveChosen<MOVE_CHOSEN_JOINT>},
    {"move branch", MOVE_BRANCH},
    {"move branch from list", moveChosen<MOVE_CHOSEN_BRANCH>},

    {"envelop automatically", AUTO_ENVELOPE},
    {"select envelope", ENVELOPE},
    {"select chain to envelop", ENVELOPE_CHAIN},
    {"select rigid chain to envelop", RIGID_CHAIN},
    {"show envelopes fast", toggleFastSkins},
    {"show assignment", toggleAssignment},
    {"colour skeleton", SKELETON_COLOUR},
    {"colour joint", JOINT_COLOUR},
    {"joint weights", vn_call<vn_dialogEnvWeight>},
    {"reassign by hand", REASSIGN},
    {"reassign", vn_call<vn_envelopReassignAuto>},
    {"inner curve settings", vn_call<vn_envelopDefCrvPrm, INNER>},
    {"outer curve settings", vn_call<vn_envelopDefCrvPrm, OUTER>},
    {"joint area", vn_call<vn_dialogEnvJntArea>},
    {"pick inner curve", INNER_CURVE},
    {"pick outer curve", OUTER_CURVE},
    {"set forcing bounds", FORCING_BOUND},
    {"set limiting bounds", LIMITING_BOUND},
    {"set excluding bounds", EXCLUDING_BOUND},
    {"stretch setup", vn_call<VN_dialogQuickStretchSetup>},
    {"get stretch controls", vn_call<VN_QuickStretchGetControl>},
    {"relax stretch", vn_call<VN_QuickStretchRelax>},
};

// Both settings are globals that outlive a visit to the module, so their check marks are set again
// from the present values whenever it begins.
static void mark()
{
    vn_markCommand("show envelopes fast", VN_fastIntenv);
    vn_markCommand("show assignment", VN_shwAss);
}

// The fields follow the order of VN_ModuleClient. updateMarks is left null, as no check mark here
// has to be renewed after each event.
const VN_ModuleClient vn_actorModule = {VN_MODULE_ACTOR, commands,        modes,
                                        &vn_actorMode,   VN_cusActorMenu, mark};

int VN_actorClient(VN_Event **event)
{
    return vn_clientRun(vn_actorModule, event);
}

int VN_actorGetMode()
{
    return vn_actorMode;
}

void VN_actorStatus()
{
    vn_clientShowMode(vn_actorModule);
}

FCURVE_MODE_SETTERS(act, vn_actorModule)
