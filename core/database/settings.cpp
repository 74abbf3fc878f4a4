/*
 * Holds the editor's global settings, the functions that reset them to defaults, and the table
 * that links menu commands to them. Resetting copies a constant struct or array over the global
 * one; for manipulation and animation, environment variables then override single fields. Display
 * switches are read and written through the table by part number, and menu check marks are looked
 * up in it by command text. Null models have a second switch in the current scene's list, which
 * has priority when there is one. Parts shown just because the manipulation target needs them are
 * remembered apart, so that they count as not chosen by the user.
 */
#include "core/database/settings.h"

#include <stdlib.h>
#include <string.h>

#include "core/anim/edited_curves.h"
#include "core/database/shown_parts.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/long_work.h"
#include "core/system/text.h"

// ---- Defaults ----

static const VN_AnimSettings animationDefaults = {.wholeFramesOnly = 0,
                                                  .highlightKey = 0,
                                                  .confirmKeyEdit = 1,
                                                  .evaluating = 0,
                                                  .simulating = 0,
                                                  .plotMode = 0,
                                                  .constraintUpdating = 0,
                                                  .customEffectsOff = 0,
                                                  .keyTolerance = 0.15f,
                                                  .pasteAsStored = 1,
                                                  .pasteDropFirst = 0,
                                                  .pasteDropBefore = 1,
                                                  .pasteKeepNext = 1,
                                                  .pasteDropLast = 0,
                                                  .pasteDropAfter = 1,
                                                  .insertPadding = 0.01f,
                                                  .envFirstJoint = 0,
                                                  .fcvInterp = 2,
                                                  .dopeSnapKeys = 1,
                                                  .ikCnsType = 0,
                                                  .envOptim = 0};

// Copied as one block into VN_glbIncrem, so the dimensions of both arrays must stay the same.
static const float incrementDefaults[3][4] = {
    {0.01f, 0.002f, 0.01f, 0.05f}, {0.01f, 0.002f, 0.01f, 0.05f}, {0.02f, 0.004f, 0.02f, 0.1f}};

// The fields from connectionTo to the end are the ones that a partial reset keeps;
// VN_duplicationInfoInit lists them by name.
static const VN_DuplicSettings duplicationDefaults = {.materialDup = 1,
                                                      .materialShr = 0,
                                                      .materialAnim = 0,
                                                      .txt2dLclDup = 1,
                                                      .txt2dLclShr = 0,
                                                      .txt2dLclAnim = 0,
                                                      .txt3dLclDup = 1,
                                                      .txt3dLclShr = 0,
                                                      .txt3dLclAnim = 0,
                                                      .txt2dGlbDup = 1,
                                                      .txt2dGlbShr = 1,
                                                      .txt2dGlbAnim = 0,
                                                      .txt3dGlbDup = 1,
                                                      .txt3dGlbShr = 0,
                                                      .txt3dGlbAnim = 0,
                                                      .latticeDup = 1,
                                                      .latticeAnim = 0,
                                                      .klusterDup = 1,
                                                      .klusterAnim = 0,
                                                      .userDataDup = 1,
                                                      .transfoAnim = 0,
                                                      .shapeAnim = 0,
                                                      .deformAnim = 0,
                                                      .connectionTo = 1,
                                                      .createNull = 1,
                                                      .copyDeformed = 1,
                                                      .keepsJoined = 1,
                                                      .startFrame = 1.0f,
                                                      .endFrame = 100.0f,
                                                      .byStep = 1,
                                                      .frameStep = 10.0f,
                                                      .nbCopies = 10};

// The designators must follow the order of the fields in the struct, or the compiler rejects them.
// A field left out here would start as zero unless the struct gives it a default of its own.
static const VN_SchemSettings schematicDefaults = {.growsRight = 0,
                                                   .wrapsRows = 0,
                                                   .relDisplay = 0,
                                                   .dispFlags = 0,
                                                   .fullLayout = 1,
                                                   .sortType = 0,
                                                   .prefixOption = 2,
                                                   .autoClean = 0,
                                                   .recoverEmpties = 1,
                                                   .boxWidth = 0,
                                                   .boxHeight = 0,
                                                   .area = {0.0f, 0.0f, 0.0f, 0.0f},
                                                   .loading = 0,
                                                   .useDefColours = 1,
                                                   .autoScroll = 0,
                                                   .parallelLinks = 0,
                                                   .discardUserPos = 0,
                                                   .update = 1};

// Starts as a plain copy; the environment has no influence until VN_animationInfoInit runs.
VN_AnimSettings VN_glbAnim = animationDefaults;
float VN_glbIncrem[3][4];
// An array can't be initialised from another array, so the comma expression calls the function
// while the program's globals are being set up. Before that the increments are 0, and initialisers
// of globals in other source files can't rely on them.
static const bool incrementsSet = (VN_incrementInfoInit(), true);
VN_DuplicSettings VN_glbDuplic = duplicationDefaults;
VN_SchemSettings VN_glbSchem = schematicDefaults;

int32_t VN_rightHand = 1, VN_shwDircns = 1, VN_shwCZone = 1;
int32_t VN_hrchCpst = 1;
int32_t VN_zoomONCursor = 0;

int32_t VN_shwPnt = 0, VN_shwLin = 0, VN_shwCnt = 0;
// Read by valueOf just while there is no current list; otherwise the list's nullDisplay counts.
int32_t VN_shwNul = 1;
int32_t VN_shwNrm = 0, VN_shwTag = 0, VN_shwLnk = 0, VN_shwCon = 0;
int32_t VN_shwLat = 1;
int32_t VN_shwPol = 0, VN_shwEdg = 0;
int32_t VN_shwSrf = 1, VN_shwSke = 1, VN_shwCtl = 1;
int32_t VN_shwAer = 0, VN_shwPntUns = 0, VN_shwLinUns = 0, VN_shwTagUns = 0, VN_shwConUns = 0;
int32_t VN_shwTxt = 0, VN_shwSup = 0, VN_shwPrj = 0;
int32_t VN_shwInfl = 1;
int32_t VN_shwAss = 0;
int32_t VN_fastIntenv = 0;

// An environment variable counts as switched on if it exists, even with an empty value.
static int32_t isSet(const char *variable)
{
    return getenv(variable) != nullptr;
}

void VN_manipulationInit()
{
    // The whole struct is overwritten first, as the overrides below would otherwise be lost. It is
    // assigned in place, so the pointers to its fields in `marked` stay valid.
    VN_glbManip = vn_manipulationStart;
    // This variable switches something off, hence the negation: without it the field is 1. The
    // next one switches something on.
    VN_glbManip.interactiveFcvUpdate = !isSet("VN_NO_INTERACTIVE_FCV_UPD");
    VN_glbManip.oldJointRoll = isSet("VN_IK_OLD_JOINT_ROLL");
}

void VN_animationInfoInit()
{
    VN_glbAnim = animationDefaults;
    // Both fields become 0 or 1 from the environment at each reset, whatever they held before.
    VN_glbAnim.envFirstJoint = isSet("VN_ENV_RND_FST_JNT");
    VN_glbAnim.envOptim = isSet("VN_v3_7_ENVELOP_OPTIM");
}

void VN_incrementInfoInit()
{
    memcpy(VN_glbIncrem, incrementDefaults, sizeof VN_glbIncrem);
}

// With `full` other than 0 everything returns to the defaults. With 0, the options for copying and
// the frame range survive, and just the choices of what is duplicated, shared or animated are
// reset.
void VN_duplicationInfoInit(int full)
{
    // Must be copied before the defaults overwrite it, as the lines at the end read from it.
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_glbDuplic = duplicationDefaults;
    if (full)
        return;

    // If the user had set nbCopies to 25 and materialShr to 1, a partial reset leaves 25 copies
    // but puts materialShr back to 0. A new field falls back to its default in both cases unless
    // it is added here.
    VN_glbDuplic.connectionTo = former.connectionTo;
    VN_glbDuplic.createNull = former.createNull;
    VN_glbDuplic.copyDeformed = former.copyDeformed;
    VN_glbDuplic.keepsJoined = former.keepsJoined;
    VN_glbDuplic.startFrame = former.startFrame;
    VN_glbDuplic.endFrame = former.endFrame;
    VN_glbDuplic.byStep = former.byStep;
    VN_glbDuplic.frameStep = former.frameStep;
    VN_glbDuplic.nbCopies = former.nbCopies;
}

void VN_schematicInfoInit()
{
    VN_glbSchem = schematicDefaults;
}

// ---- Check marks ----

// Settings with a check mark, by the command of their menu entry. Those of VN_ShownPart come first, in its order
static const struct {
    // Compared as text by vn_isSwitchedOn, which stops at the first match, so a command must not
    // occur twice.
    const char *command;
    int32_t *setting;
    // Lets several entries share a setting, as the two for new chains do with ikCnsType: at most
    // one of them is checked at a time. Since 0 has its own meaning here, an entry can't stand for
    // the value 0 of a setting.
    int32_t choice = 0; // the value with this command; 0: any but 0
} marked[] = {
    {"show points", &VN_shwPnt},
    {"show lines", &VN_shwLin},
    {"show centres", &VN_shwCnt},
    {"show nulls", &VN_shwNul},
    {"show normals", &VN_shwNrm},
    {"show tags", &VN_shwTag},
    {"show links", &VN_shwLnk},
    {"show cones", &VN_shwCon},
    {"show lattices", &VN_shwLat},
    {"show polygons", &VN_shwPol},
    {"show edges", &VN_shwEdg},
    {"show surfaces", &VN_shwSrf},
    {"show skeletons", &VN_shwSke},
    {"show control icons", &VN_shwCtl},
    {"show modified areas", &VN_shwAer},
    {"show unselected points", &VN_shwPntUns},
    {"show unselected lines", &VN_shwLinUns},
    {"show unselected tags", &VN_shwTagUns},
    {"show unselected cones", &VN_shwConUns},
    {"compensate in hierarchies", &VN_hrchCpst},
    {"transform hierarchies", &VN_glbManip.hierarchyManip},
    {"rotate continuously", &VN_glbManip.continuousRotation},
    {"update interactively", &VN_glbManip.interactiveUpdate},
    {"scale classically", &VN_glbManip.scalingMethod},
    {"make surfaces right-handed", &VN_rightHand},
    {"show busy cursor", &VN_busyCursor},
    {"zoom on cursor", &VN_zoomONCursor},
    {"keep modelling relations", &VN_glbManip.modellingRelation},
    {"multi node", &VN_glbManip.multiNode},
    {"show directions", &VN_shwDircns},
    {"show critical zones", &VN_shwCZone},
    {"give new chains preferred axis", &VN_glbAnim.ikCnsType, VN_IKCNS_PREFERRED_AXIS},
    {"give new chains up vector", &VN_glbAnim.ikCnsType, VN_IKCNS_UP_VECTOR},
};

// Each scene has its own switch for null models.
static int valueOf(const int32_t *setting)
{
    // The switch is recognised by its address, so this works for any entry of the table. Without a
    // current list the global value is the answer.
    const VN_GrafList *list = setting == &VN_shwNul ? vn_currentGrafList() : nullptr;
    return list ? list->nullDisplay : *setting;
}

int vn_isShown(VN_ShownPart part)
{
    // The part is used as an index without a check, so it must be below VN_SHOWN_PARTS. The result
    // is the stored value, which needn't be 1 when the part is shown.
    return valueOf(marked[part].setting);
}

static bool isShownForNow[VN_SHOWN_PARTS]; // by vn_showTarget

// Gives 0 for a part that is visible merely for the target, though vn_isShown gives its actual
// state.
int vn_isShownByChoice(VN_ShownPart part)
{
    return isShownForNow[part] ? 0 : vn_isShown(part);
}

static void show(VN_ShownPart part, int on, bool forNow)
{
    int32_t *setting = marked[part].setting;
    *setting = on;
    // For nulls both places are written: the list because valueOf prefers it, and the global value
    // for when there is no list.
    if (VN_GrafList *list = setting == &VN_shwNul ? vn_currentGrafList() : nullptr)
        list->nullDisplay = on;
    // A choice by the user clears this mark, even if the part is already visible. From then on the
    // part stays when the target changes.
    isShownForNow[part] = forNow;
}

void vn_setPartShown(VN_ShownPart part, int on)
{
    show(part, on, /*forNow=*/false);
}

static void showWhile(bool isNeeded, VN_ShownPart part)
{
    // A needed part is shown if it was hidden; one no longer needed is hidden only if it was shown
    // for the target. Say tags are off: target tags shows and marks them, and the next target
    // hides them again. If the user had them on, they are never marked here and stay on. Repeated
    // calls with the same target change nothing.
    if (isNeeded ? !vn_isShown(part) : isShownForNow[part])
        show(part, isNeeded, isNeeded);
}

// Has to run after the target has changed. Going straight from tags to centres handles both in one
// call: the tags are hidden if they were marked, and the centres appear.
void vn_showTarget()
{
    showWhile(VN_glbManip.target == VN_MANIP_TAG, VN_SHOWN_TAGS);
    showWhile(VN_glbManip.target == VN_MANIP_CTR, VN_SHOWN_CENTRES);
}

// Gives 1 for checked, 0 for unchecked and -1 for a command that isn't in the table. As -1 also
// counts as true, callers must compare and not just test the result.
int vn_isSwitchedOn(const char *command)
{
    for (const auto &entry : marked) {
        if (!vn_textsEqual(entry.command, command))
            continue;
        // The position in the table doubles as the part number. These entries ask for the user's
        // choice, so a part shown just for the target has no check mark.
        if (const auto index = &entry - marked; index < VN_SHOWN_PARTS)
            return vn_isShownByChoice(VN_ShownPart(index)) != 0;
        // With ikCnsType at VN_IKCNS_UP_VECTOR, the entry for the up vector gives 1 and the one
        // for the preferred axis 0. Entries without a choice accept any value but 0.
        return entry.choice ? *entry.setting == entry.choice : valueOf(entry.setting) != 0;
    }
    return -1;
}

// ---- State of the editor that scene functions read. Programs without an editor keep these values. ----

int32_t VN_active = VN_MODULE_MODEL;
int32_t VN_rgbActive = 0, VN_rgbmode = 0;
int32_t VN_clearSelectedFcv = 1;
// Remains null in a program without an editor, so scene functions must test it before they follow
// it.
__VN_Grafport *VN_mdlPers = nullptr;
