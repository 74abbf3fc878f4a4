// The Actor module: skeletons, envelopes, constraints and dynamics.

#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/editor_calls.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/schematic.h"
#include "core/system/event.h"
#include "editor/deform/envelope.h"
#include "editor/deform/quick_stretch.h"
#include "editor/effects/custom_effect.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/dynamic_constraint.h"
#include "editor/kinematics/dynamics.h"
#include "editor/kinematics/inverse_kinematics.h"
#include "editor/motion.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "platform/gl/gl.h"

int32_t vn_actorMode = 0;
int32_t vn_actorConstraintId = 0;
int32_t vn_actorNewChain = 1;
__VN_Model *vn_actorMoveJoint = nullptr;

extern const VN_ModuleClient actor;

static void setMode(int mode)
{
    vn_clientSetMode(actor, mode);
}

// ---- Clicks ----

template <int Is3D>
static void chainClick(VN_Event **event)
{
    if ((*event)->code == gl::MIDDLEMOUSE)
        vn_actorNewChain = 1;
    else if (!vn_actorNewChain)
        vn_jointInsert(*event, vn_actorMode, Is3D);
    else if (vn_jointInsertNull(*event, Is3D))
        vn_actorNewChain = 0;
}

static void chainsDone()
{
    VN_schemComputeHierarchiesBBox(vn_currentDict());
}

static void skeletonColourClick(VN_Event **event)
{
    vn_envelopSkelColour((*event)->code == gl::LEFTMOUSE);
}

static void constraintClick(VN_Event **event)
{
    VN_motionSelectConstraint(*event, vn_actorConstraintId);
}

template <void (*Pick)(VN_Event *, int)>
static void severalClick(VN_Event **event)
{
    Pick(*event, vn_actorConstraintId);
    vn_endMode();
}

static void relaxClick(VN_Event **event)
{
    VN_relaxConstraintByMouse(*event);
    VN_refreshSelected(1);
}

template <int Branch>
static void chosenJointClick(VN_Event **event)
{
    vn_dialogJointOrBranchMove(*event, vn_actorMoveJoint, Branch);
}

static void showControls()
{
    VN_setShowFlag(150, 13, 1);
}

template <VN_EnvBndMdlType Type>
static void boundClick(VN_Event **event)
{
    showControls();
    vn_envJntAssBound(*event, Type);
}

enum ActorMode : int {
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
    CONSTRAIN,
    AUTO_ENVELOPE,
    INNER_CURVE,
    OUTER_CURVE,
    SPHERE_OBSTACLE = 27,
    PLANE_OBSTACLE,
    BOX_OBSTACLE,
    SIMULATE_ON = 31,
    RELAX = 35,
    MOVE_JOINT,
    MOVE_CHOSEN_JOINT,
    MOVE_BRANCH,
    MOVE_CHOSEN_BRANCH,
    TWO_POINTS,
    THREE_POINTS,
    GLOBAL_CHAIN,
    SKELETON_DATA = 44,
    FORCING_BOUND,
    EXCLUDING_BOUND,
    LIMITING_BOUND
};

template <VN_EnvBndMdlType Type>
static constexpr VN_ModuleMode boundMode(int mode)
{
    return {mode,
            6400,
            "Select Joint Bounding Model",
            "Bounding Box",
            "Bounding Cylinder",
            "Bounding Sphere",
            boundClick<Type>};
}

static constexpr VN_ModuleMode running(int mode, const char *text, const char *right)
{
    return {mode, 6150, text, "", "", right, nullptr};
}

static constexpr VN_ModuleMode modes[] = {
    vn_mode<vn_doDynamicControlLink, 7, 0>(CONTROL, 6200, "Control Select", "Pick Control", "Pick Control",
                                           "End Mode", vn_justEnd),
    running(SIMULATE, "Simulation", "Interrupt Simulation"),
    running(SIMULATE_ON, "Continue Simulation", "Interrupt Simulation"),
    running(STABILIZE, "Stabilize", "Interrupt Stabilize"),
    vn_mode<vn_doDynamicControlLink, 9, 0>(SPHERE_OBSTACLE, 6250, "Bounding Sphere Obstacle Select",
                                           "Pick Node", "Pick Branch", "End Mode", vn_justEnd),
    vn_mode<vn_doDynamicControlLink, 9, -1>(PLANE_OBSTACLE, 6250, "Bounding Plane Obstacle Select",
                                            "Pick Node", "Pick Branch", "End Mode", vn_justEnd),
    vn_mode<vn_doDynamicControlLink, 9, 1>(BOX_OBSTACLE, 6250, "Bounding Box Obstacle Select", "Pick Node",
                                           "Pick Branch", "End Mode", vn_justEnd),

    vn_mode<vn_envelopeAttach>(ENVELOPE, 6400, "Select Flexible Envelope", "Pick Object", "Pick Object",
                               "End Mode", vn_justEnd),
    vn_mode<vn_chainAttach, 1>(ENVELOPE_CHAIN, 6400, "Select Chain to Envelop", "Pick Chain", "Pick Chain",
                               "End Mode", vn_justEnd),
    vn_mode<vn_chainAttach, 0>(GLOBAL_CHAIN, 6400, "Select Chain to Envelop", "Pick Chain", "Pick Chain",
                               "End Mode", vn_justEnd),
    vn_mode<vn_envelopReassignMan>(REASSIGN, 6400, "Reassign Vertices Manually", "Pick Joint",
                                   "Assign to NO Joint", "End Mode", vn_justEnd),
    {SKELETON_COLOUR, 6400, "Set Skeleton Colour", "Set Colour", "Reset Colour", "End Mode",
     skeletonColourClick, vn_justEnd},
    vn_mode<vn_envelopJntColour>(JOINT_COLOUR, 6400, "Select Joint Colour", "Change Colour", "Change Colour",
                                 "End Mode", vn_justEnd),
    vn_mode<vn_autoEnvelopSet>(AUTO_ENVELOPE, 6400, "Set Automatic Flexible Envelope", "Pick Curve",
                               "Default Circle", "End Mode", vn_justEnd),
    vn_mode<vn_envelopGetDefCrv, 1>(INNER_CURVE, 6400, "Inner Deformation Curve", "Pick Spline",
                                    "Remove Spline", "End Mode", vn_justEnd),
    vn_mode<vn_envelopGetDefCrv, 0>(OUTER_CURVE, 6400, "Outer Deformation Curve", "Pick Spline",
                                    "Remove Spline", "End Mode", vn_justEnd),
    boundMode<VN_ENVBND_FORCING>(FORCING_BOUND),
    boundMode<VN_ENVBND_EXCLUDING>(EXCLUDING_BOUND),
    boundMode<VN_ENVBND_LIMITING>(LIMITING_BOUND),

    {CHAIN_2D, 6300, "Draw 2D Articulated Chain", "Add Joint", "Start New Chain", "End Mode", chainClick<0>,
     chainsDone},
    {CHAIN_3D, 6300, "Draw 3D Articulated Chain", "Add Joint", "Start New Chain", "End Mode", chainClick<1>,
     chainsDone},
    vn_mode<vn_jointBranchMove, 0>(MOVE_JOINT, 6300, "Move Joint", "X Translate", "Free Translate",
                                   "End Mode", vn_justEnd),
    vn_mode<vn_jointBranchMove, 1>(MOVE_BRANCH, 6300, "Move Branch", "X Translate", "Free Translate",
                                   "End Mode", vn_justEnd),
    {MOVE_CHOSEN_JOINT, 6300, "Move Joint", "X Translate", "Free Translate", "End Mode", chosenJointClick<0>,
     vn_justEnd},
    {MOVE_CHOSEN_BRANCH, 6300, "Move Branch", "X Translate", "Free Translate", "End Mode",
     chosenJointClick<1>, vn_justEnd},
    vn_mode<vn_envelopSkeletonSet>(SKELETON_DATA, 6300, "Set/Reset Skeleton Data", "Set Skeleton",
                                   "Reset Skeleton", "End Mode", vn_justEnd),

    {CONSTRAIN, 723, "Constraint", "Pick Reference", "Pick Reference", "End Mode", constraintClick,
     vn_justEnd},
    {RELAX, -1, "Relax Constraint", "Pick Item", "Relax All", "End Mode", relaxClick, vn_justEnd},
    {TWO_POINTS, 723, "Please pick TWO models.", "Pick Reference", "Re-Select", "End Mode",
     severalClick<VN_motionSelect2PntsConstr>, vn_justEnd},
    {THREE_POINTS, 723, "Please pick THREE models. First model defines X-axis.", "Pick Reference",
     "Re-Select", "End Mode", severalClick<VN_motionSelect3PntsConstr>, vn_justEnd},
};

// ---- Menus ----

static void constraintMenu(VN_Event **event)
{
    constexpr int centreEntry = 7, relaxEntry = 16;
    const int entry = (*event)->code;
    if (!VN_constraintMenu(*event, &vn_actorConstraintId)) {
        if (entry != centreEntry && entry != relaxEntry)
            setMode(0);
        return;
    }
    const int mode = entry == relaxEntry                                     ? RELAX
                     : vn_actorConstraintId == VN_REL_TWO_POINT_CONSTRAINT   ? TWO_POINTS
                     : vn_actorConstraintId == VN_REL_THREE_POINT_CONSTRAINT ? THREE_POINTS
                                                                             : CONSTRAIN;
    setMode(mode);
    if (mode == CONSTRAIN)
        vn_tellConstrained();
}

template <int Dialog>
static void physics(VN_Event **)
{
    constexpr int matter = 6110;
    if (vn_dynadialogCheckValidity(Dialog))
        vn_doDialogDynamics(Dialog);
    if (Dialog == matter)
        setMode(0);
}

template <int Mode, void (*Run)()>
static void simulate(VN_Event **)
{
    setMode(Mode);
    Run();
    setMode(0);
}

static void fromStart()
{
    vn_simulateSegmentLaunch(1);
}

static void goOn()
{
    vn_simulateSegmentLaunch(0);
}

static void simulationOperation(VN_Event **event)
{
    if (vn_dynaOperationCheckValidity())
        vn_doOperationDynamics((*event)->code);
}

template <int Obstacles>
static void relaxLinks(VN_Event **)
{
    if (vn_doDynamicControlShow(Obstacles) > 0)
        vn_doDynamicControlRelax(Obstacles);
}

static void showLinks(VN_Event **)
{
    const int32_t shown = VN_shwCtl;
    VN_shwCtl = 1;
    vn_doDynamicControlShow(0);
    VN_shwCtl = shown;
}

static void addForce(VN_Event **event)
{
    vn_doGetDynamicConstraint((*event)->code);
    showControls();
}

template <int Mode>
static void drawChain(VN_Event **)
{
    setMode(Mode);
    vn_actorNewChain = 1;
    VN_setShowFlag(150, 3, 1);
    VN_setShowFlag(150, 12, 1);
}

static void flattenEffectors(VN_Event **)
{
    vn_effectorRotationConstraint();
    setMode(0);
}

template <int Relation>
static void constrainChain(VN_Event **)
{
    vn_actorConstraintId = Relation;
    setMode(CONSTRAIN);
    vn_tellConstrained();
}

// Of new chains; chosen once more, none
template <int Which>
static void chainConstraint(VN_Event **)
{
    constexpr int type = Which == 8 ? 1 : 2;
    VN_skeletonFlagSet(Which, VN_glbAnim.ikCnsType == type ? 0 : type);
}

static void toggleZones(VN_Event **)
{
    VN_skeletonFlagSet(10, VN_shwCZone <= 0);
    VN_refreshAll(1);
}

template <int Mode>
static void moveChosen(VN_Event **)
{
    vn_actorMoveJoint = vn_dialogJointSelected();
    setMode(vn_actorMoveJoint ? Mode : 0);
}

constexpr int ENVELOPE_GROUP = 6400;

static void toggleFastSkins(VN_Event **)
{
    VN_fastIntenv = !VN_fastIntenv;
    VN_menuStateSet(VN_MODULE_ACTOR, ENVELOPE_GROUP, 6400, 7, 0, VN_fastIntenv);
}

static void toggleAssignment(VN_Event **)
{
    VN_shwAss = !VN_shwAss;
    VN_menuStateSet(VN_MODULE_ACTOR, ENVELOPE_GROUP, 6410, 0, 0, VN_shwAss);
    VN_refreshSelected(1);
}

static constexpr VN_ModuleCommand commands[] = {
    {723, VN_ENTRY_ANY, constraintMenu},

    {6100, 0, physics<6100>},
    {6100, 1, physics<6110>},
    {6100, 2, physics<6120>},
    vn_command<vn_dodynamicInfoRemove>(6100, 3),
    vn_command<vn_simulateSaveKey>(6150, 0),
    {6150, 1, simulate<SIMULATE, fromStart>},
    {6150, 2, simulate<SIMULATE_ON, goOn>},
    {6150, 3, simulate<STABILIZE, vn_stabilizeLaunch>},
    {6150, VN_ENTRY_ANY, simulationOperation},
    vn_modeCommand(6200, 1, CONTROL),
    {6200, 2, relaxLinks<0>},
    {6200, 3, showLinks},
    {6201, VN_ENTRY_ANY, addForce},
    vn_modeCommand(6250, 0, SPHERE_OBSTACLE),
    vn_modeCommand(6250, 1, PLANE_OBSTACLE),
    vn_modeCommand(6250, 2, BOX_OBSTACLE),
    {6250, 3, relaxLinks<1>},
    vn_command<vn_doDynamicControlShow, 1>(6250, 4),

    {6300, 0, drawChain<CHAIN_2D>},
    {6300, 1, drawChain<CHAIN_3D>},
    {6300, 4, flattenEffectors},
    vn_command<vn_convert2D3DChain>(6300, 5),
    {6300, 6, constrainChain<VN_REL_PREFERRED_AXIS>},
    {6300, 7, constrainChain<VN_REL_UP_VECTOR_CONSTRAINT>},
    {6300, 8, chainConstraint<8>},
    {6300, 9, chainConstraint<9>},
    {6300, 10, toggleZones},
    vn_modeCommand(6300, 11, SKELETON_DATA),
    vn_command<vn_envelopReset>(6300, 12),
    vn_modeCommand(6310, 0, MOVE_JOINT),
    {6310, 1, moveChosen<MOVE_CHOSEN_JOINT>},
    vn_modeCommand(6320, 0, MOVE_BRANCH),
    {6320, 1, moveChosen<MOVE_CHOSEN_BRANCH>},

    vn_modeCommand(6400, 0, AUTO_ENVELOPE),
    vn_modeCommand(6400, 1, ENVELOPE),
    vn_modeCommand(6400, 2, ENVELOPE_CHAIN),
    vn_modeCommand(6400, 3, GLOBAL_CHAIN),
    {6400, 7, toggleFastSkins},
    {6410, 0, toggleAssignment},
    vn_modeCommand(6410, 1, SKELETON_COLOUR),
    vn_modeCommand(6410, 2, JOINT_COLOUR),
    vn_command<vn_dialogEnvWeight>(6410, 4),
    vn_modeCommand(6410, 5, REASSIGN),
    vn_command<vn_envelopReassignAuto>(6410, 6),
    vn_command<vn_envelopDefCrvPrm, 1>(6420, 0),
    vn_command<vn_envelopDefCrvPrm, 0>(6420, 1),
    vn_command<vn_dialogEnvJntArea>(6420, 2),
    vn_modeCommand(6430, 0, INNER_CURVE),
    vn_modeCommand(6430, 1, OUTER_CURVE),
    vn_modeCommand(6440, 0, FORCING_BOUND),
    vn_modeCommand(6440, 1, LIMITING_BOUND),
    vn_modeCommand(6440, 2, EXCLUDING_BOUND),
    vn_command<VN_dialogQuickStretchSetup>(6151, 0),
    vn_command<VN_QuickStretchGetControl>(6151, 1),
    vn_command<VN_QuickStretchRelax>(6151, 2),
};

static void mark()
{
    VN_menuStateSet(VN_MODULE_ACTOR, ENVELOPE_GROUP, 6400, 7, 0, VN_fastIntenv);
    VN_menuStateSet(VN_MODULE_ACTOR, ENVELOPE_GROUP, 6410, 0, 0, VN_shwAss);
    VN_skeletonFlagSet(10, VN_shwCZone);
    VN_skeletonFlagSet(9, VN_glbAnim.ikCnsType);
    VN_actorDirectionFlagSet(VN_shwDircns);
}

const VN_ModuleClient actor = {VN_MODULE_ACTOR, commands, modes, &vn_actorMode, VN_cusActorMenu, mark};

int VN_actorClient(VN_Event **event)
{
    return vn_clientRun(actor, event);
}

int VN_actorGetMode()
{
    return vn_actorMode;
}

void VN_actorStatus()
{
    vn_clientShowMode(actor);
}

FCURVE_MODE_SETTERS(act, actor)
