// Motion and Matter, with the commands that the modules share. What else their menus offer is grey.

#include "core/database/chapters.h"
#include "core/database/scenefile.h"
#include "core/editors/motion.h"
#include "core/geometry/primitive.h"
#include "core/matter/matter.h"
#include "core/opensyst/custom_effect.h"
#include "core/ui/module/client.h"
#include "core/ui/module/fcurve_setters.h"

// Serves two modules in the same way: each has a client record and a mode variable of its own, and
// passes the record to vn_clientRun with an event and to vn_clientShowMode for the status. Motion
// brings four commands. Matter's lists of commands and modes are both empty, so its record adds an
// id, a mode variable and a custom-effect menu.
static int32_t motionMode, matterMode;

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
};

// Each record points to its own variable, so the mode of one module does not disturb the other's.
static const VN_ModuleClient motion = {VN_MODULE_MOTION, motionCommands, {}, &motionMode, VN_cusMotionMenu};
static const VN_ModuleClient matter = {VN_MODULE_MATTER, {}, {}, &matterMode, VN_cusMatterMenu};

int VN_motionClient(VN_Event **event)
{
    return vn_clientRun(motion, event);
}

int VN_matterClient(VN_Event **event)
{
    return vn_clientRun(matter, event);
}

int VN_scnGetMode()
{
    return motionMode;
}

int VN_mtrGetMode()
{
    return matterMode;
}

void VN_scnmodStatus()
{
    vn_clientShowMode(motion);
}

void VN_mtrstatus()
{
    vn_clientShowMode(matter);
}

FCURVE_MODE_SETTERS(mot, motion)
FCURVE_MODE_SETTERS(mat, matter)
