// Keys that act at once, when the module's client has read their event.

#include "editor/ui/keymode.h"

#include "core/anim/updlist/scene_refresh.h"
#include "core/editor_calls.h"
#include "core/model/active_module.h"
#include "core/model/module.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "editor/database/scenefile.h"
#include "editor/playbox.h"
#include "editor/spreadsheet.h"
#include "editor/ui/module/client.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Runs the command whose mode number arrives as the code of the event. One switch in VN_fastKey
// leads to a refresh, a step to another frame or key, the framing of views, the selection by name
// or a stored camera. The result 0 leaves the event to the caller, while 1 also covers codes that
// have no case. Both refresh commands mark an active fast playback as dirty before they redraw.
static void forgetPlayback()
{
    if (VN_fastPlayBackActive)
        VN_fastSetDirty(nullptr, -1, 1);
}

static void selectByName()
{
    VN_dialogInfoElemInDatabase();
    // The buttons and the views follow the dialog, since it may have changed the selection.
    vn_showSelectionButtons();
    VN_refreshAll(1);
}

static void recallMemoCamera(const VN_Event &event)
{
    auto *view = static_cast<__VN_Grafport *>(event.data);
    // Without a view or its stored cameras the key has no effect, yet VN_fastKey still returns 1.
    if (!view || !view->memoCams)
        return;
    // One case of the switch serves all slots, so the device in event.value tells them apart:
    // TWOKEY gives 1, FOURKEY gives 3, and ONEKEY, like any other value, gives 0.
    const int slot = event.value == gl::TWOKEY     ? 1
                     : event.value == gl::THREEKEY ? 2
                     : event.value == gl::FOURKEY  ? 3
                                                   : 0;
    vn_memoCamSet(&view->memoCams[slot], view, gl::LEFTMOUSE);
    const int all = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR;
    VN_refreshSystem(view, nullptr, all | VN_REFRESH_SWAP);
    VN_refreshSystem(view, nullptr, all);
}

int VN_fastKey(VN_Event *event)
{
    // A null event is treated like ESCAPEMODE and returns 0 before anything reads the event.
    switch (event ? event->code : VN_KEYMODE_ESCAPEMODE) {
    case VN_KEYMODE_ESCAPEMODE:
        return 0;

    case VN_KEYMODE_FRAME:
        VN_autozoom(nullptr, nullptr, 0, 1, 0); // all views, while VN_supraMode says so
        break;
    case VN_KEYMODE_FRAMESELECTION:
        VN_autozoom(nullptr, nullptr, 0, 0, 0);
        break;
    case VN_KEYMODE_SELECTBYNAME:
        selectByName();
        break;
    case VN_KEYMODE_MEMOCAM1:
        recallMemoCamera(*event);
        break;

    case VN_KEYMODE_REFRESH_SCENE:
        forgetPlayback();
        VN_updateDeformation();
        // The four arguments ask for the next, previous, first and last frame, as the cases below
        // show. With four zeros the scene is brought up to date without such a step.
        VN_sceneStepFrame(0, 0, 0, 0);
        VN_sprdRefreshSprdView(nullptr);
        break;
    case VN_KEYMODE_REFRESH_ALL:
        VN_sprdSetSprdDirty(nullptr);
        forgetPlayback();
        VN_redrawEverything(1);
        break;

    case VN_KEYMODE_NEXTKEY:
    case VN_KEYMODE_PREVIOUSKEY:
        // The first argument is 1 for the next key and 0 for the previous one.
        VN_nextKeyDisplay(event->code == VN_KEYMODE_NEXTKEY, VN_actLoop, 1);
        VN_sceneStepFrame(0, 0, 0, 0);
        break;
    case VN_KEYMODE_NEXTFRAME:
        VN_sceneStepFrame(1, 0, 0, 0);
        break;
    case VN_KEYMODE_PREVIOUSFRAME:
        VN_sceneStepFrame(0, 1, 0, 0);
        break;
    case VN_KEYMODE_FIRSTFRAME:
        VN_sceneStepFrame(0, 0, 1, 0);
        break;
    case VN_KEYMODE_LASTFRAME:
        VN_sceneStepFrame(0, 0, 0, 1);
        break;
    }
    return 1;
}
