// Mouse input in dope sheets. Beside their names, rows are opened, closed and switched. Over the keys, the user draws
// the zone, and moves and resizes it, alone or with its keys.

#include <algorithm>
#include <cstdlib>
#include <string>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/dope_sheet_setup.h"
#include "editor/dopesheet.h"
#include "editor/dopesheet/draw.h"
#include "editor/dopesheet/keys.h"
#include "editor/info_dialog.h"
#include "editor/kinematics/constraint.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// ---- The name column

// Stores which rows are open, so that they are open again when the rows are listed anew.
static void rememberOpen(const vn_DopeItem &item, const vn_DopeRelation *relation)
{
    if (!relation) {
        if (__VN_Elem *elem = vn_dopeElem(item.chapter, item.elem))
            elem->dopeState = item.open ? VN_DOPE_ITEM_OPEN : VN_DOPE_CLOSED;
        return;
    }
    // The state of a relation is kept in the elements of its curves, which all get the same value.
    // Curves that vn_dopeFcurve() doesn't find are skipped before their element is used.
    for (const vn_DopeCurve &curve : relation->curves)
        if (vn_dopeFcurve(curve))
            vn_dopeElem(curve.chapter, curve.elem)->dopeState =
                relation->open ? VN_DOPE_RELATION_OPEN : VN_DOPE_CLOSED;
}

// The left button opens an item, then a relation. The middle button closes them.
static void openOrClose(const vn_DopeRow &row, int button)
{
    vn_DopeItem &item = vn_dopeItems[size_t(row.item)];
    vn_DopeRelation *relation = row.relation < 0 ? nullptr : &item.relations[size_t(row.relation)];
    if (item.kind != vn_DopeKind::OBJECT || (button != gl::LEFTMOUSE && button != gl::MIDDLEMOUSE))
        return;

    const bool opens = button == gl::LEFTMOUSE;
    // The middle button closes one level at a time: on the row of a curve it closes the relation,
    // on the row of the relation itself the whole item. The left button opens the relation in both
    // cases. Rows without a relation stand for the item.
    if (!relation || (!opens && row.curve < 0)) {
        // An item without relations has nothing to show and stays closed, even with the left
        // button. Relations without curves are treated alike below.
        item.open = opens && !item.relations.empty();
        rememberOpen(item, /*relation=*/nullptr);
    } else {
        relation->open = opens && !relation->curves.empty();
        rememberOpen(item, relation);
    }
    // The rows have changed, so they are laid out again before the views use them. All active dope
    // sheets show the same rows, not only the one that was clicked.
    vn_dopeLayOut();
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (view->camera->viewType == VN_VIEW_DOPESHEET)
            VN_dopeSheetFrame(view, /*force=*/0);
}

static bool clickName(__VN_Grafport *view, const VN_Event &press)
{
    const vn_DopeArea area(view);
    const float height = area.heightAt(press.y);
    const vn_DopeRow *pointedRow = vn_dopeRowAt(height, /*above=*/true);
    if (!pointedRow)
        return false;

    // A copy, so that the row stays valid for the calls below while the list of rows is laid out
    // again.
    const vn_DopeRow row = *pointedRow;
    const vn_DopeItem &item = vn_itemOf(row);
    // The search also finds the space above a row. A click there is meant for the owner of the
    // element, and shows the info of its node if it has one.
    if (height >= float(row.top)) {
        const __VN_Elem *elem = vn_dopeOwner(item.chapter, item.elem);
        if (elem && elem->grafNode)
            VN_dialogGrafNodeInfo(elem->grafNode);
    } else if (press.x >= area.pixels.xmin - vn_dopeStateWidth) {
        // The states are the strip at the right end of the names, directly beside the keys. The
        // rest of the row opens and closes.
        vn_dopeSwitch(row);
        VN_sceneRefresh();
    } else {
        openOrClose(row, press.code);
    }
    return true;
}

// ---- The zone

namespace
{
// Settled when the button is pressed and unchanged until it is released. The middle button takes
// the keys along.
struct Drag {
    vn_DopePart part;
    bool movesKeys;
};
} // namespace

static vn_DopePart partAt(const vn_DopeArea &area, int x, float height)
{
    const int start = area.pixelOfFrame(float(VN_dopeSh.startFrame)),
              end = area.pixelOfFrame(float(VN_dopeSh.endFrame));
    if (height < float(vn_dopeZoneRow.bottom) || height > float(vn_dopeZoneRow.top))
        return vn_DopePart::NONE;

    constexpr int OUTSIDE = 12; // pixels: edges of narrow frames can be grabbed from further away
    // An edge can be grabbed over a whole frame outside, or 12 pixels if frames are narrower.
    // Inside, it takes at most a quarter of the zone, so the middle remains for moving. For a zone
    // from pixel 100 to 140 with frames of 5 pixels, the left edge is 88 to 109, the inside 110 to
    // 130 and the right edge 131 to 152.
    const int outside = std::max(area.pixelsOfFrame(), OUTSIDE),
              inside = std::min(outside, (end - start) / 4);
    return x > end - inside && x <= end + outside       ? vn_DopePart::RIGHT_EDGE
           : x >= start - outside && x < start + inside ? vn_DopePart::LEFT_EDGE
           : x >= start && x <= end                     ? vn_DopePart::INSIDE
                                                        : vn_DopePart::NONE;
}

// If an edge is dragged beyond the other one, the two swap. With keys, the zone keeps one frame instead, as the order
// of keys can't be reversed.
static vn_DopeBox resized(const vn_DopeBox &box, const Drag &drag, int frames)
{
    vn_DopeBox result = box;
    if (drag.part == vn_DopePart::RIGHT_EDGE) {
        // `end` is the frame after the last one. From 10 to 15, dragging the right edge by -8
        // gives 7, which is before the start: the zone becomes 7 to 11 and still contains frame
        // 10. With keys, it becomes 10 to 11. The test of `frames` lets a new box without frames
        // stay empty until the pointer reaches another frame.
        result.end += frames;
        if (result.end <= box.start && drag.movesKeys)
            result.end = box.start + 1;
        else if (result.end <= box.start && frames)
            result = {result.end, box.start + 1, box.bottom, box.top};
    } else {
        // The same for the left edge: from 10 to 15, dragging by 8 gives 14 to 18, which keeps
        // frame 14, the last one before. With keys, it is 14 to 15.
        result.start += frames;
        if (result.start >= box.end && drag.movesKeys)
            result.start = box.end - 1;
        else if (result.start >= box.end && frames)
            result = {box.end - 1, std::max(result.start, box.end), box.bottom, box.top};
    }
    return result;
}

static vn_DopeBox moved(const vn_DopeBox &box, const Drag &drag, int frames, float height)
{
    // Keys change their frames but not their rows, so only an empty zone follows the pointer up
    // and down.
    if (drag.movesKeys)
        height = 0;
    return {box.start + frames, box.end + frames, box.bottom + height, box.top + height};
}

// Redraws the zone while the user drags it. Returns its last position.
static vn_DopeBox followPointer(__VN_Grafport *view, const vn_DopeBox &box, const Drag &drag,
                                const VN_Event &press)
{
    const vn_DopeArea area(view);
    vn_DopeBox newBox = box;
    // Drawn once before the loop, so that the box is visible even if the pointer doesn't move.
    vn_dopeDragDraw(view, newBox, drag.movesKeys);
    int lastX = press.x, lastY = press.y;
    while (vn_buttonHeld()) {
        const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
        // While the pointer rests, gsync() waits for the next vertical retrace, so the loop
        // doesn't run at full speed.
        if (x == lastX && y == lastY) {
            gl::gsync();
            continue;
        }
        lastX = x;
        lastY = y;
        // Counted from the press and applied to the original box, not to the last one. So rounding
        // doesn't add up, and going back to the start restores the box.
        const int frames = area.frameAt(x) - area.frameAt(press.x);
        newBox = drag.part == vn_DopePart::INSIDE
                     ? moved(box, drag, frames, area.heightAt(y) - area.heightAt(press.y))
                     : resized(box, drag, frames);
        vn_dopeDragDraw(view, newBox, drag.movesKeys);
    }
    return newBox;
}

static bool drawZone(__VN_Grafport *view, const VN_Event &press)
{
    const vn_DopeArea area(view);
    const vn_DopeRow *pointedRow = vn_dopeRowAt(area.heightAt(press.y));
    if (!pointedRow)
        return false;

    VN_statusDisplayMessage("Create editing box", VN_SEVERITY_STATUS);
    const vn_DopeRow row = *pointedRow;
    const int frame = area.frameAt(press.x);
    // The new zone starts without frames and is drawn by its right edge; resized() swaps the edges
    // if the user goes left. A click without a drag leaves a zone without frames, in which
    // VN_DOPE_PASTE inserts keys.
    const vn_DopeBox box = followPointer(view, {frame, frame, float(row.bottom), float(row.top)},
                                         {vn_DopePart::RIGHT_EDGE, /*movesKeys=*/false}, press);
    vn_dopeShowZone(row, box.start, box.end);
    // This holds in all modules, until the box is removed
    VN_displayStatusMessage("Only the objects in the box are animated.");
    return true;
}

static bool removeZone()
{
    VN_statusDisplayMessage("Remove editing box", VN_SEVERITY_STATUS);
    vn_dopeHideZone();
    // Objects outside the box weren't animated while it was there, so the scene is evaluated
    // again.
    vn_showEvaluated(VN_REFRESH_ALL);
    return true;
}

static const char *messageOf(const Drag &drag, bool push)
{
    if (drag.part == vn_DopePart::INSIDE)
        return !drag.movesKeys ? "Move editing box" : push ? "Move keys and push" : "Move keys and drop";
    return !drag.movesKeys ? "Resize editing box" : push ? "Scale keys and push" : "Scale keys and drop";
}

// Returns the model whose half-cycle mark is at the pointer, or null.
static __VN_Model *mirroredAt(const vn_DopeArea &area, const VN_Event &press)
{
    constexpr int REACH = 4; // pixels
    const float height = area.heightAt(press.y);
    const vn_DopeRow *row = vn_dopeRowAt(height, /*above=*/true);
    // Marks stand in the space above a row. A pointer on the row itself is meant for its keys.
    if (!row || height < float(row->top))
        return nullptr;
    // A mark can be hit up to 4 pixels to its left and right, and from the top of the row up to
    // its own height.
    for (const vn_DopeMark &mark : vn_dopeHalfCycles(*row))
        if (std::abs(area.pixelOfFrame(mark.frame) - press.x) <= REACH &&
            height <= float(row->top) + mark.height)
            return vn_modelOf(vn_dopeElem(vn_itemOf(*row).chapter, vn_itemOf(*row).elem));
    return nullptr;
}

static bool clickKeys(__VN_Grafport *view, const VN_Event &press)
{
    const vn_DopeArea area(view);
    // Marks and structure keys are tested before the zone, so they react even where the zone
    // covers them, and to all buttons.
    if (__VN_Model *model = mirroredAt(area, press)) {
        VN_dialogSymmetrySetup(model);
        return true;
    }
    if (const int key = vn_dopeStructureKeyAt(area, press.x, press.y); key >= 0) {
        const std::string name = vn_dopeName(chapters::structKeys, key);
        vn_printMessage(VN_SEVERITY_MESSAGE, "Key #%d : %s", key, name.empty() ? "unknown" : name.c_str());
        // Only a message was shown, so there is nothing to draw again.
        return false;
    }
    // Without a zone, the left and middle buttons both draw one, and the right button has nothing
    // to remove.
    if (!VN_dopeSh.zoneShown)
        return press.code != gl::RIGHTMOUSE && drawZone(view, press);
    if (press.code == gl::RIGHTMOUSE)
        return removeZone();

    const Drag drag = {partAt(area, press.x, area.heightAt(press.y)), press.code == gl::MIDDLEMOUSE};
    // Beside the zone, the left button draws a new one in place of the old. The middle button does
    // nothing there, as no keys were grabbed.
    if (drag.part == vn_DopePart::NONE)
        return !drag.movesKeys && drawZone(view, press);

    // Read before the drag, so that the message and the final move agree even if the key is
    // released in between.
    const bool push = !vn_shiftHeld();
    VN_statusDisplayMessage(messageOf(drag, push), VN_SEVERITY_STATUS);
    const vn_DopeBox box = followPointer(
        view,
        {VN_dopeSh.startFrame, VN_dopeSh.endFrame, float(vn_dopeZoneRow.bottom), float(vn_dopeZoneRow.top)},
        drag, press);
    if (drag.movesKeys) {
        // Only frames are passed on: moved() and resized() have kept the height of the box.
        vn_dopeMoveKeys(drag.part, box.start, box.end, push);
        vn_refreshFcurves();
        VN_sceneRefresh();
        return true;
    }

    // The middle of the box decides which row it belongs to, so a box dropped between two heights
    // settles on one row. If no row is there, the zone was dragged away and is removed.
    const vn_DopeRow *row = vn_dopeRowAt((box.bottom + box.top) / 2);
    if (!row)
        return removeZone();
    vn_dopeShowZone(*row, box.start, box.end);
    return true;
}

int VN_dopeSheetHandle(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    if (VN_checkSupra(event, /*allowed=*/-1) || vn_dopeRows.empty())
        return 0;
    // The names are to the left of the viewport, the keys within it.
    const bool changed = event->x < view->viewport.xmin ? clickName(view, *event) : clickKeys(view, *event);
    // The click may have made or removed the zone, which changes what the buttons do.
    vn_dopeShowButtons();
    return changed;
}

void vn_dopeShowButtons()
{
    if (VN_dopeSh.zoneShown)
        VN_statusDisplayMouse("Move Box", "Move Keys", "Remove Box");
    else
        VN_statusDisplayMouse("Draw Box", "Draw Box", "");
}

// ---- Settings

void VN_dopeSetupDialogue()
{
    using enum dialogs::dope_sheet_setup::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // The choice is kept here until OK, so CANCEL leaves the setting as it was.
    int snap = VN_glbAnim.dopeSnapKeys != 0, item = 0;
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    while (item != OK && item != CANCEL) {
        // Both buttons are set before each event, so exactly one of them is on.
        VN_setStateItem(dialog, SNAP, snap);
        VN_setStateItem(dialog, NO_SNAP, !snap);
        item = VN_dialogGetEvent(dialog);
        if (item == SNAP || item == NO_SNAP)
            snap = item == SNAP;
    }
    if (item == OK)
        VN_glbAnim.dopeSnapKeys = snap;
    VN_dialogClose(dialog);
}
