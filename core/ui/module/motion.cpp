// The Motion module, with the commands that the modules share. What else its menus offer is grey.

#include "core/editors/motion.h"
#include "core/anim/fcurve.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/scenefile.h"
#include "core/editors/anim_dialog.h"
#include "core/geometry/primitive.h"
#include "core/opensyst/custom_effect.h"
#include "core/ui/menu.h"
#include "core/ui/module/client.h"
#include "core/ui/module/fcurve_setters.h"

// Runs the Motion module: loading scenes and animations, filtering tracks, and work on channels.
// Rows of the table lead straight to a function with fixed arguments, or to a handler that works
// out the arguments when it is called. The handlers share filtersTracks: toggleFilter changes it,
// getAnimation reads it to choose the kind of load, and mark shows it in the menu. The client
// record joins the table, the modes and the mode variable for vn_clientRun.
static int32_t motionMode;

// Used both by the row that enters the mode and by the one that describes it, so the two cannot
// drift apart.
enum : int { COPY_CONNECTIONS = 60 }; // mode of the Motion module, clear of the shared ones

// The chapter's id is read from VN_dbcid at each call, where entries 3 and 4 of the same menu pass
// a fixed -1.
static void latestScene(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[VN_CHAP_SCENES], 12);
}

// Its "Filter Tracks" is on at the start; who switches it on again is shown which.
static bool filtersTracks = true;

static void getKeys(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[VN_CHAP_STRUCT_KEYS], 1);
}

static void getAnimation(VN_Event **)
{
    constexpr int LOAD = 1, LOAD_FILTERED = 14;
    // Sends 14 with the filter on and 1 with it off. The flag is read at each load, so a switch
    // counts from the next one.
    VN_dialogGetFromDatabase(VN_dbcid.id[VN_CHAP_ANIMATION], filtersTracks ? LOAD_FILTERED : LOAD);
}

static void mark()
{
    // MENU and FILTER repeat the row of toggleFilter, menu 9913 and entry 2. If that row moves,
    // these must move with it.
    constexpr int GET = 110, MENU = 9913, FILTER = 2;
    VN_menuStateSet(VN_MODULE_MOTION, GET, MENU, FILTER, 0, filtersTracks);
}

static void toggleFilter(VN_Event **)
{
    // Switching off asks nothing, as the && stops at the first operand. Switching on opens the
    // dialog, and the filter stays off if that answers zero.
    filtersTracks = !filtersTracks && VN_dialogFilterTracks();
    mark();
}

// Its menu has an entry for animations before these.
static constexpr VN_ModuleCommand motionCommands[] = {
    vn_command<VN_dialogGetFromDatabase, -1, 5>(10, 3),
    vn_command<VN_dialogGetFromDatabase, -1, 9>(10, 4),
    vn_command<VN_dialogGetText>(10, 6),
    vn_commandNeeding<VN_dialogGetFromDatabase>(10, 8, latestScene),
    vn_commandNeeding<VN_dbLoadHierAnimFromDict>(9913, 0, getKeys),
    vn_commandNeeding<VN_dbLoadHierAnimFromDict>(9913, 1, getAnimation),
    vn_commandNeeding<VN_fcvBuildList>(9913, 2, toggleFilter),
    vn_commandNeeding<VN_fcvBuildList>(9913, 3, vn_callCommand<VN_dialogFilterTracks>),
    vn_command<VN_dialogSaveStructKey>(25, 4),

    // Channels
    vn_command<VN_dialogChnGlobalSetup>(6510, 0),
    vn_command<VN_dialogChnItemSetup>(6510, 1),
    vn_command<VN_chnActivateSelection, 1>(6510, 5),
    vn_command<VN_chnActivateSelection, 0>(6510, 6),
    vn_modeCommand(6510, 7, COPY_CONNECTIONS),
    vn_command<VN_dialogChnReset, 1>(6510, 8),
    vn_command<VN_dialogChnSetupGet, 0>(6510, 9),
    vn_command<VN_dialogChnSetupSave>(6510, 10),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_LIVE, 0>(6511, 0),
    vn_command<vn_chnCalibrateReset, 1>(6511, 1),
    vn_command<vn_chnCalibrateReset, 0>(6511, 2),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_KEYFRAME, 0>(6512, 0),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_RECORD, 0>(6512, 1),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_RECORD, 1>(6512, 2),
    vn_command<VN_channelMenuSet, 6512, 3>(6512, 3),
    vn_command<VN_channelMenuSet, 6512, 4>(6512, 4),
    vn_command<VN_channelMenuSet, 6512, 5>(6512, 5),
    vn_command<VN_channelMenuSet, 6512, 6>(6512, 6),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_TAKE, 0>(6519, 0),
    vn_command<VN_dialogChnTakeRecordSetup>(6519, 1),
    vn_command<VN_dialogChnLoadTakeData>(6519, 2),
    vn_command<VN_channelMenuSet, 6519, 3>(6519, 3),
    vn_command<VN_channelMenuSet, 6519, 4>(6519, 4),
    vn_command<VN_channelMenuSet, 6519, 5>(6519, 5),
};

static constexpr VN_ModuleMode motionModes[] = {
    vn_mode<VN_chnCopySelection>(COPY_CONNECTIONS, -1, "Copy Channel Connections", "Pick Object",
                                 "Pick Object", "Pick Object"),
};

// Unlike the Model module, this one fills the sixth member, with mark.
static const VN_ModuleClient motion = {VN_MODULE_MOTION, motionCommands,   motionModes,
                                       &motionMode,      VN_cusMotionMenu, mark};

int VN_motionClient(VN_Event **event)
{
    return vn_clientRun(motion, event);
}

// Reads the variable whose address the record holds, so the answer follows a change made through
// the record.
int VN_scnGetMode()
{
    return motionMode;
}

void VN_scnmodStatus()
{
    vn_clientShowMode(motion);
}

FCURVE_MODE_SETTERS(mot, motion)
