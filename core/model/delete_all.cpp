// The command that empties a scene

#include "core/anim/edited_curves.h"
#include "core/database/scene_info.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/constraint.h"
#include "core/matter/matter_start.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "core/system/question.h"

static bool userAgrees()
{
    const char *warning = VN_sceneDirty() ? "WARNING : The scene has been modified..." : " ";
    return vn_dialogAskLoss("You will lose all your work...", warning, "Delete anyway ?", "Ok", "Cancel") ==
           0;
}

void VN_deleteAll()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->first || (!VN_standaloneRenderer && !userAgrees()))
        return;

    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        VN_itemRelaxConstraint(VN_procData->camera, type);
    VN_sceneFileReset();
    VN_matterFadeInit();
    if (VN_scngl && VN_scngl->first)
        VN_fcvScnglClear(); // the curve editor shows curves that are deleted next
    VN_sceneDeleteAllNotInHistory();
    // Undo could only bring back parts of the scene
    vn_historyEndOfScene(VN_procData->dictIndex);

    if (!VN_standaloneRenderer)
        vn_noteAllSaved();
}
