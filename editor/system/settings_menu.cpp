#include "core/anim/element_anim.h"
#include "core/database/playctrl.h"
#include "core/database/preference_items.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/event.h"
#include "core/system/thread.h"
#include "editor/model/transform.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/status.h"

// ---- The preferences menu ----

// All surfaces turn over when the hand changes.
static void touchModels()
{
    const int list = VN_procData->grafIndex;
    if (list < 0 || list >= static_cast<int>(VN_grafLists.size()))
        return;
    for (__VN_GrafNode *node = VN_grafLists[list].first; node; node = node->next)
        if (vn_graftypeIsModel(node->type))
            VN_modelTouchGeometry(static_cast<__VN_Model *>(node->data));
}

static void editAnimationPreferences()
{
    VN_dialogAnimationPref();
    VN_sceneKeySetColor(static_cast<float>(VN_frameCurrent) / VN_frameRate, 1, 0);
    VN_refreshAll(1);
}

void VN_menuPreference(VN_Event *event)
{
    const int menu = 160;
    const int item = event->code;

    if (item == ITEM_BUSY_CURSOR) {
        VN_toggleActivity();
        VN_setPrefFlag(menu, item, VN_busyCursor);
    } else if (const int32_t *setting = vn_preferenceOfItem(item)) {
        VN_setPrefFlag(menu, item, !*setting);
    }

    switch (item) {
    case ITEM_INCREMENTS:
        VN_dialogIncrementPref();
        break;
    case ITEM_CLASSICAL_SCALING:
        VN_updateScalingMethod(1);
        break;
    case ITEM_RIGHT_HAND:
        touchModels();
        VN_refreshAll(1);
        break;
    case ITEM_MOUSE_WARP:
        vn_dialogMouseWarp();
        break;
    case ITEM_BACKGROUND_COLOUR:
        vn_dialogBackgroundColor();
        break;
    case ITEM_ANIMATION:
        editAnimationPreferences();
        break;
    case ITEM_AUTOSAVE:
        VN_dialogAutoSave();
        break;
    }
}
