// The Motion module, with the commands that the modules share. What else its menus offer is grey.

#include "core/editors/motion.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/scenefile.h"
#include "core/geometry/primitive.h"
#include "core/opensyst/custom_effect.h"
#include "core/ui/module/client.h"
#include "core/ui/module/fcurve_setters.h"

static int32_t motionMode;

enum : int { COPY_CONNECTIONS = 60 }; // mode of the Motion module, clear of the shared ones

static void latestScene(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[VN_CHAP_SCENES], 12);
}

// Its menu has an entry for animations before these.
static constexpr VN_ModuleCommand motionCommands[] = {
    vn_command<VN_dialogGetFromDatabase, -1, 5>(10, 3),
    vn_command<VN_dialogGetFromDatabase, -1, 9>(10, 4),
    vn_command<VN_dialogGetText>(10, 6),
    vn_commandNeeding<VN_dialogGetFromDatabase>(10, 8, latestScene),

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

static const VN_ModuleClient motion = {VN_MODULE_MOTION, motionCommands, motionModes, &motionMode,
                                       VN_cusMotionMenu};

int VN_motionClient(VN_Event **event)
{
    return vn_clientRun(motion, event);
}

int VN_scnGetMode()
{
    return motionMode;
}

void VN_scnmodStatus()
{
    vn_clientShowMode(motion);
}

FCURVE_MODE_SETTERS(mot, motion)
