// Handles events before the module gets them: those that concern only the windows end here.

#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "draw/colour_map.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/dopesheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/module.h"
#include "editor/ui/one_step.h"
#include "editor/view/fastplay.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// SCENE leaves out the decor, which is enough after an edit in a dope sheet. Redraws that have to
// rebuild a whole view use WHOLE.
static constexpr int SCENE = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED;
static constexpr int WHOLE = SCENE | VN_REFRESH_DECOR;

// Draws both buffers one after the other
static void refreshBoth(__VN_Grafport *view, int flags)
{
    // The pass with the swap flag has to come first, so that the second pass reaches the other
    // buffer.
    VN_refreshSystem(view, /*list=*/nullptr, flags | VN_REFRESH_SWAP);
    VN_refreshSystem(view, /*list=*/nullptr, flags);
}

// A null view stands for all views. During fast playback these are drawn in two passes with a swap
// between them, otherwise in a single call.
static void redrawAsShown(__VN_Grafport *view)
{
    if (!view) {
        if (VN_fastPlayBackActive)
            refreshBoth(/*view=*/nullptr, WHOLE);
        else
            VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, WHOLE);
        return;
    }

    if (vn_isOverPicture(*view)) {
        refreshBoth(view, WHOLE);
        // Views over pictures share the overlay planes.
        for (__VN_Grafport *other = nullptr; VN_windowGetNextVisible(&other) && other != view;)
            if (vn_isOverPicture(*other))
                refreshBoth(other, WHOLE);
    } else if (view->displayType == VN_DISPLAY_SHADE || view->displayType == VN_DISPLAY_MATTE)
        refreshBoth(view, WHOLE);
    else
        VN_refreshSystem(view, /*list=*/nullptr, WHOLE | VN_REFRESH_BOTH);
}

static void redrawWindows(__VN_Grafport *view)
{
    // Frames and contents are drawn together in each pass. The first pass swaps, so both buffers
    // end up with the same frames and the same contents.
    for (const int swap : {int(VN_REFRESH_SWAP), 0}) {
        if (view)
            VN_windowDraw(view);
        else
            VN_windowDrawAll();
        VN_refreshSystem(view, /*list=*/nullptr, WHOLE | swap);
    }
}

// Gives the desktop its colours and the user's auto-repeat back while the program is an icon.
// vn_handleUnstow takes both away again, so the two have to stay in step.
void vn_handleStow()
{
    VN_colorMapRestore(VN_DESKTOP_COLOURS);
    vn_restoreRepeat();
}

void vn_handleUnstow()
{
    vn_disableRepeat();
    VN_colorMapRestore(VN_PROGRAM_COLOURS);
    // The number is used as an index into VN_appcol, so a canvas that belongs to no module must
    // stop here.
    if (!VN_activeCanvas || VN_activeCanvas->number < 0 || VN_activeCanvas->number >= VN_MODULE_COUNT)
        return;
    // The module's background colour is set after the colour map, since restoring the map could
    // replace this entry.
    const int16_t *colour = VN_appcol[VN_activeCanvas->number];
    gl::mapcolor(VN_serverBack, colour[0], colour[1], colour[2]);
    gl::gflush();
}

// Handles a press in a dialog that stays open while the module runs. The dialog reads the position from the queue.
static bool handleInDialog(VN_Event *event)
{
    for (__VN_Dialog &dialog : VN_systemDialog) {
        if (&dialog != event->data || dialog.window == -1)
            continue;
        // Older keys and clicks have to go before the position is queued, or the dialog would find
        // them ahead of it.
        vn_dropTypedAhead();
        gl::qenter(gl::MOUSEX, event->x);
        gl::qenter(gl::MOUSEY, event->y);
        // NONE means that the dialog left nothing to do. Any other type makes this false, and the
        // event goes on to the module.
        return vn_dialogFilterEvent(&dialog, event, event->value, event->code)->type == VN_EVENT_DIALOG_NONE;
    }
    return false;
}

// Returns true if nothing else has to handle the event
static bool handleEvent(VN_Event *event)
{
    // For VN_EVENT_OTHER the same pointer may be a dialog, so the view must not be used before the
    // type is known.
    __VN_Grafport *view = static_cast<__VN_Grafport *>(event->data);
    switch (event->type) {
    case VN_EVENT_VIEW:
        // Presses in dope sheets end here whatever module is active, even if VN_dopeSheetHandle
        // reports no change. In that case just the redraw is left out.
        if (!view || view->camera->viewType != VN_VIEW_DOPESHEET)
            return false;
        vn_asOneStep("Dope Sheet", [&] {
            if (VN_dopeSheetHandle(event))
                refreshBoth(view, SCENE);
        });
        return true;
    case VN_EVENT_OTHER:
        return handleInDialog(event);
    case VN_EVENT_DROPPED:
        return true;
    case VN_EVENT_REFRESH_ALL:
        // Returning false after drawing lets the module see this event too.
        // VN_EVENT_REFRESH_VIEW_ON works the same way for one view.
        VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, WHOLE | VN_REFRESH_BOTH | VN_REFRESH_SWAP);
        return false;
    case VN_EVENT_REDRAW_VIEW:
        redrawAsShown(view);
        return true;
    case VN_EVENT_REFRESH_VIEW:
        VN_refreshSystem(view, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED);
        return true;
    case VN_EVENT_REFRESH_VIEW_ON:
        VN_refreshSystem(view, /*list=*/nullptr, WHOLE | VN_REFRESH_BOTH | VN_REFRESH_SWAP);
        return false;
    case VN_EVENT_STOWED:
        vn_handleStow();
        return true;
    case VN_EVENT_UNSTOWED:
        vn_handleUnstow();
        return true;
    case VN_EVENT_REDRAW:
        vn_disableRepeat();
        // Dialogs are drawn after the main window and its colours, so that they appear on the
        // finished picture.
        VN_redrawEverything(/*restoreColourMap=*/1);
        VN_dialogRefresh();
        return true;
    case VN_EVENT_QUIT:
        // If the user declines, the request ends here and the module doesn't learn of it.
        if (!vn_confirmExit())
            return true;
        VN_serverClean();
        VN_serverExit(0);
        return true;
    case VN_EVENT_REDRAW_LAYOUT:
        redrawWindows(nullptr);
        return true;
    case VN_EVENT_REDRAW_WINDOW:
        redrawWindows(view);
        return true;
    case VN_EVENT_REDRAW_GADGETS:
        if (view)
            VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
        else
            vn_windowGadjetAll(/*frontBuffer=*/1);
        return true;
    default:
        return false;
    }
}

int vn_eventFilter(VN_Event *event)
{
    return handleEvent(event);
}
