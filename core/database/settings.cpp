#include "core/database/settings.h"

#include <stdlib.h>
#include <string.h>

#include "core/anim/edited_curves.h"
#include "core/database/preference_items.h"
#include "core/database/shown_parts.h"
#include "core/editor_calls.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "core/system/process.h"

// ---- Start values ----

static const VN_AnimSettings animationStart = {.imageLock = 0,
                                               .highlightKey = 0,
                                               .confirmKeyEdit = 1,
                                               .evaluating = 0,
                                               .simulating = 0,
                                               .plotMode = 0,
                                               .constraintUpdating = 0,
                                               .customLock = 0,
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

static const float incrementStart[3][4] = {
    {0.01f, 0.002f, 0.01f, 0.05f}, {0.01f, 0.002f, 0.01f, 0.05f}, {0.02f, 0.004f, 0.02f, 0.1f}};

static const VN_DuplicSettings duplicationStart = {.materialDup = 1,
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
                                                   .geometryCurr = 1,
                                                   .polyMerge = 1,
                                                   .startFrame = 1.0f,
                                                   .endFrame = 100.0f,
                                                   .byStep = 1,
                                                   .frameStep = 10.0f,
                                                   .nbCopies = 10};

static const VN_SchemSettings schematicStart = {.organisation = 0,
                                                .repartition = 0,
                                                .relDisplay = 0,
                                                .dispFlags = 0,
                                                .fullLayout = 1,
                                                .sortType = 0,
                                                .prefixOption = 2,
                                                .autoClean = 0,
                                                .recoverEmpties = 0,
                                                .boxWidth = 0,
                                                .boxHeight = 0,
                                                .area = {0.0f, 0.0f, 0.0f, 0.0f},
                                                .loading = 0,
                                                .useDefColours = 1,
                                                .autoScroll = 0,
                                                .parallelLinks = 0,
                                                .discardUserPos = 0,
                                                .update = 1};

VN_AnimSettings VN_glbAnim = animationStart;
float VN_glbIncrem[3][4];
static const bool incrementsSet = (VN_incrementInfoInit(), true);
VN_DuplicSettings VN_glbDuplic = duplicationStart;
VN_SchemSettings VN_glbSchem = schematicStart;

int32_t VN_rightHand = 1, VN_shwDircns = 1, VN_shwCZone = 1;
int32_t VN_hrchCpst = 1;
int32_t VN_zoomONCursor = 0;

int32_t VN_shwPnt = 0, VN_shwLin = 0, VN_shwCnt = 0;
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

// Switches of the environment count when they are set, even to nothing.
static int32_t isSet(const char *variable)
{
    return getenv(variable) != nullptr;
}

void VN_manipulationInit()
{
    VN_glbManip = vn_manipulationStart;
    VN_glbManip.interactiveFcvUpdate = !isSet("VN_NO_INTERACTIVE_FCV_UPD");
    VN_glbManip.oldJointRoll = isSet("VN_IK_OLD_JOINT_ROLL");
}

void VN_animationInfoInit()
{
    VN_glbAnim = animationStart;
    VN_glbAnim.envFirstJoint = isSet("VN_ENV_RND_FST_JNT");
    VN_glbAnim.envOptim = isSet("VN_v3_7_ENVELOP_OPTIM");
}

void VN_incrementInfoInit()
{
    memcpy(VN_glbIncrem, incrementStart, sizeof VN_glbIncrem);
}

void VN_duplicationInfoInit(int full)
{
    const VN_DuplicSettings kept = VN_glbDuplic;
    VN_glbDuplic = duplicationStart;
    if (full)
        return;

    VN_glbDuplic.connectionTo = kept.connectionTo;
    VN_glbDuplic.createNull = kept.createNull;
    VN_glbDuplic.geometryCurr = kept.geometryCurr;
    VN_glbDuplic.polyMerge = kept.polyMerge;
    VN_glbDuplic.startFrame = kept.startFrame;
    VN_glbDuplic.endFrame = kept.endFrame;
    VN_glbDuplic.byStep = kept.byStep;
    VN_glbDuplic.frameStep = kept.frameStep;
    VN_glbDuplic.nbCopies = kept.nbCopies;
}

void VN_schematicInfoInit()
{
    VN_glbSchem = schematicStart;
}

// ---- Check marks ----

void VN_setModuleFlag(int button, int menu, int item, int value)
{
    // Without a screen there are no menus.
    if (VN_standaloneRenderer)
        return;
    for (int module = 0; module < 4; ++module)
        VN_menuStateSet(module, button, menu, item, 0, value);
}

static int32_t *showFlag(int flag)
{
    static int32_t *const flags[] = {&VN_shwPnt,    &VN_shwLin,    &VN_shwCnt,    &VN_shwNul,   &VN_shwNrm,
                                     &VN_shwTag,    &VN_shwLnk,    &VN_shwCon,    &VN_shwLat,   &VN_shwPol,
                                     &VN_shwEdg,    &VN_shwSrf,    &VN_shwSke,    &VN_shwCtl,   &VN_shwAer,
                                     &VN_shwPntUns, &VN_shwLinUns, &VN_shwTagUns, &VN_shwConUns};
    return flag >= 0 && flag < static_cast<int>(std::size(flags)) ? flags[flag] : nullptr;
}

int VN_getShowFlag(int flag)
{
    const int32_t *setting = showFlag(flag);
    const VN_GrafList *list = vn_currentGrafList();
    return setting == &VN_shwNul && list ? list->nullDisplay : setting ? *setting : 0;
}

void VN_setShowFlag(int menu, int flag, int value)
{
    VN_setModuleFlag(VN_SHOW_GROUP, menu, flag, value);
    int32_t *setting = showFlag(flag);
    if (!setting)
        return;

    *setting = value;
    if (VN_GrafList *list = setting == &VN_shwNul ? vn_currentGrafList() : nullptr)
        list->nullDisplay = value;
}

void vn_showPart(VN_ShownPart part, int on)
{
    VN_setShowFlag(VN_SHOW_MENU, part, on);
}

int32_t *vn_preferenceOfItem(int item)
{
    static int32_t *const settings[] = {&VN_hrchCpst,
                                        &VN_glbManip.hierarchyManip,
                                        &VN_glbManip.continuousRotation,
                                        &VN_glbManip.interactiveUpdate,
                                        nullptr,
                                        &VN_glbManip.scalingMethod,
                                        &VN_rightHand,
                                        &VN_busyCursor,
                                        &VN_zoomONCursor,
                                        nullptr,
                                        nullptr,
                                        &VN_glbManip.modellingRelation};
    return item >= 0 && item < static_cast<int>(std::size(settings)) ? settings[item] : nullptr;
}

void VN_setPrefFlag(int menu, int item, int value)
{
    VN_setModuleFlag(510, menu, item, value);
    if (int32_t *setting = vn_preferenceOfItem(item))
        *setting = item == ITEM_CLASSICAL_SCALING ? value != 0 : value;
}

void vn_markPreferences()
{
    for (int item = 0; item < ITEM_ANIMATION; ++item)
        if (const int32_t *setting = vn_preferenceOfItem(item))
            VN_setModuleFlag(510, 160, item, *setting);
}

// ---- Marks in the menus of the modules ----

void VN_skeletonFlagSet(int which, int value)
{
    const auto mark = [](int entry, int on) { VN_menuStateSet(VN_MODULE_ACTOR, 6300, 6300, entry, 0, on); };
    if (which == 10) {
        VN_shwCZone = value;
        mark(10, value);
    } else if (which == 8 || which == 9) {
        VN_glbAnim.ikCnsType = value;
        mark(8, value == 1);
        mark(9, value == 2);
    }
}

void VN_actorDirectionFlagSet(int on)
{
    VN_shwDircns = on;
    VN_menuStateSet(VN_MODULE_ACTOR, 723, 723, 5, 0, on);
}

void VN_motionDirectionFlagSet(int on)
{
    VN_shwDircns = on;
    VN_menuStateSet(VN_MODULE_MOTION, 723, 723, 5, 0, on);
}

// ---- State of the editor that the scene reads. Without an editor it stays as it is here. ----

int32_t VN_active = VN_MODULE_MODEL;
int32_t VN_rgbActive = 0;
int32_t VN_clearSelectedFcv = 1;
__VN_Grafport *VN_mdlPers = nullptr;
