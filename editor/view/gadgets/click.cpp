// Finds the part of a view under a press and runs its action. Handles the menus of the title bar.

#include <string>

#include "core/anim/dopesheet.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/dopesheet.h"
#include "editor/fcurve_editor.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu.h"
#include "editor/ui/one_step.h"
#include "editor/view/camera_control.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// ---- The part under a press ----

static __VN_Grafport *viewAt(int x, int y)
{
    // Both edges of a frame count as inside, so a press on a border shared by two views goes to
    // the one that comes first in the walk. The result is null when no visible view holds the
    // point.
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextVisible(&view)) {
        const VN_Irect &frame = view->frame;
        if (x >= frame.xmin && x <= frame.xmax && y >= frame.ymin && y <= frame.ymax)
            return view;
    }
    return nullptr;
}

// Expects a point at or below the lower edge of the title bar. The camera control is tested before
// the curve list, so it wins where the two overlap.
static VN_ViewPart partOfScene(const __VN_Grafport *view, int x, int y)
{
    // Only the left and lower limits of the corner are tested. The frame bounds x on the right,
    // and the caller has already turned away presses in the title bar.
    const bool fromCorner =
        x > view->frame.xmax - VN_ctrlWidth && y > view->frame.ymax - VN_titleHeight - VN_ctrlHeight;
    if (view->ctrlCam && view->ctrlCam->shown && fromCorner)
        return VN_PART_CAM_HANDLER;
    const bool isCurves = view->camera->viewType == VN_VIEW_FCURVES;
    return isCurves && vn_inWFcvList(const_cast<__VN_Grafport *>(view), x, y) ? VN_PART_FCV_LIST
                                                                              : VN_PART_GRAFPORT;
}

// x is measured from the left end of the title bar.
static VN_ViewPart partOfRow(int viewType, int x)
{
    // The callback can't end the walk, so the test for VN_PART_NONE keeps the first match. This
    // matters where two extents touch, since both ends count as inside.
    VN_ViewPart hit = VN_PART_NONE;
    vn_eachGadget(viewType, [&](const VN_Gadget &gadget, VN_GadgetExtent extent) {
        if (hit == VN_PART_NONE && x >= extent.x && x <= extent.x + extent.width)
            hit = gadget.part;
    });
    return hit;
}

// Tries the parts with fixed places first and the row of gadgets for this kind of view last. The
// conditions have to agree with those of TitleBar::draw(), or a press would hit a gadget that
// isn't drawn. The order of the tests decides who gets a pixel that two ranges share.
VN_ViewPart vn_viewPartAt(const __VN_Grafport *view, int x, int y)
{
    const VN_Irect &frame = view->frame;
    const int kind = view->camera->viewType, titleBottom = frame.ymax - VN_titleHeight;
    if (y <= titleBottom)
        return partOfScene(view, x, y);
    // The top three pixel rows of the frame count as scene, not as title bar.
    if (y > frame.ymax - 3)
        return VN_PART_GRAFPORT;

    const int fromLeft = x - frame.xmin, fromRight = frame.xmax - x, gap = VN_memoSpacing;
    const bool isPlane = kind >= VN_VIEW_FRONT && kind <= VN_VIEW_RIGHT;
    const auto within = [](int value, int low, int high) { return value >= low && value <= high; };
    const auto isOn = [&](VN_ViewPart part, int reach) {
        const VN_GadgetExtent extent = vn_gadgetExtent(part);
        return within(fromLeft, extent.x - reach, extent.x + extent.width + reach);
    };

    if (within(fromLeft, 3, 13))
        return VN_PART_SELECT;
    if (within(fromRight, 3, 13))
        return VN_PART_ZOOM;
    // Comes before SETUP because both ranges include vn_titleSetup + gap. In a plane view that
    // pixel belongs to CLIP.
    if (isPlane && within(fromRight, vn_titleSetup + gap, vn_titleSetup + 2 * gap + 30))
        return VN_PART_CLIP;
    // This range and that of the display mode share the distances 69 and 70. A press 70 pixels
    // from the right opens SETUP in a shaded view, but reaches the display mode in a wire view,
    // where SETUP is absent.
    if (view->displayType != VN_DISPLAY_WIRE && within(fromRight, 69, vn_titleSetup + gap))
        return VN_PART_SETUP;
    if (vn_showsScene(view) && within(fromRight, 20, 70))
        return VN_PART_DISP_MODE;
    if (within(fromLeft, 29, 106))
        return VN_PART_TITLE;
    // Four cells with three gaps between them. A press in a gap counts too, so the action has to
    // work out the cell from x.
    if (kind != VN_VIEW_SPREADSHEET &&
        within(fromLeft, VN_memoLeftOffset, VN_memoLeftOffset + 4 * VN_memoWidth + 3 * gap))
        return VN_PART_MEMO_CAM;
    const bool isTable = kind == VN_VIEW_DOPESHEET || kind == VN_VIEW_SPREADSHEET;
    if (!isTable && isOn(VN_PART_LAYOUT, 0))
        return VN_PART_LAYOUT;
    if ((isPlane || kind == VN_VIEW_PERSPECTIVE) && isOn(VN_PART_ONE_TO_ONE, 1))
        return VN_PART_ONE_TO_ONE;
    // Returns VN_PART_NONE for a press between two gadgets, which the callers turn into an empty
    // event.
    return partOfRow(kind, fromLeft);
}

// Serves both the log and the name of the undo step. Parts without a label give an empty string
// instead of null, and so does the layout gadget, whose label is made of glyphs.
static const char *nameOf(VN_ViewPart part)
{
    const VN_Gadget *gadget = vn_gadget(part);
    return gadget && gadget->label && part != VN_PART_LAYOUT ? gadget->label : "";
}

void VN_viewSelect(VN_Canvas *, VN_Event *event, int x, int y)
{
    // Custom layout takes the press before any view is looked up, except in learn mode, where the
    // press must still be recorded as a part.
    if (VN_supraMode == VN_KEYMODE_CUSTOM_LAYOUT && !vn_learnMode())
        return vn_windowCustomLayout(event, x, y);

    __VN_Grafport *view = viewAt(x, y);
    // A press outside the views leaves the event as it came, while a press on an empty spot of a
    // title bar clears it.
    if (!view)
        return;
    const VN_ViewPart part = vn_viewPartAt(view, x, y);
    if (part == VN_PART_NONE) {
        event->type = VN_EVENT_NONE;
        return;
    }
    // The mask keeps the index within the four letters whatever the position holds. Presses on the
    // scene aren't logged.
    if (part != VN_PART_GRAFPORT)
        VN_log(VN_LOGTYPE_USER, "View %c: [%d] %s", "CADB"[view->position & 3], part, nameOf(part));

    if (!vn_learnMode())
        return vn_viewSelectHandle(event, x, y, part, view);
    // Memo cameras can't be learned. The event stays as it is and no action runs.
    if (part == VN_PART_MEMO_CAM)
        return;
    // In learn mode the part is reported, not run: value carries the part and data the view. A
    // receiver can hand these to vn_viewSelectHandle() to run the action later.
    event->type = VN_EVENT_LEARNED;
    event->value = part;
    event->x = x;
    event->y = y;
    event->data = view;
}

// Trusts the given part and doesn't compare it with x and y. The view may be null and is then
// looked up from the point.
void vn_viewSelectHandle(VN_Event *event, int x, int y, VN_ViewPart part, __VN_Grafport *view)
{
    if (!view)
        view = viewAt(x, y);
    if (!view)
        return;

    const VN_Gadget *gadget = vn_gadget(part);
    // An inactive view still answers to its zoom box and its title. Without the title there would
    // be no way to make it active again from here.
    if (!gadget || !(view->active || part == VN_PART_ZOOM || part == VN_PART_TITLE))
        return vn_leaveNoEvent(event);

    // The click lives on the stack, so an action must not keep the pointer after it returns.
    VN_ViewClick click = {event, x, y, view, part};
    if (part == VN_PART_GRAFPORT) // passed on to the module, which makes its own undo step
        return gadget->act(&click);
    vn_asOneStep(nameOf(part), [&] { gadget->act(&click); });
}

// Runs no action. It only turns a press on the scene or camera control of an active view into
// VN_EVENT_VIEW, and clears the event for anything else, including a press outside the views.
void VN_viewGrafportSelect(VN_Canvas *, VN_Event *event, int x, int y)
{
    __VN_Grafport *view = viewAt(x, y);
    const VN_ViewPart part = view && view->active ? vn_viewPartAt(view, x, y) : VN_PART_NONE;
    if (part != VN_PART_GRAFPORT && part != VN_PART_CAM_HANDLER) {
        event->type = VN_EVENT_NONE;
        return;
    }
    vn_leaveEvent(event, VN_EVENT_VIEW, view);
    event->x = x;
    event->y = y;
}

// ---- The highlighted view ----

static void drawOutline(const __VN_Grafport *view)
{
    const VN_Irect &frame = view->frame;
    gl::color(view->hilite ? VN_windowFrameHilite : VN_windowText);
    gl::sboxi(frame.xmin, frame.ymin, frame.xmax, frame.ymax);
    // The lower edge is the same pixel row as in TitleBar::drawBackground(), so a change of
    // highlight recolours the existing lines instead of adding new ones.
    gl::sboxi(frame.xmin, frame.ymax - VN_titleHeight + 1, frame.xmax, frame.ymax);
}

// Keeps at most one view highlighted. A second call for the same view removes its highlight.
void vn_windowHiliteToggle(__VN_Grafport *view)
{
    const InMainWindow current;
    // Drawing into both buffers shows the change at once and keeps it after the next swap.
    // Switching the front buffer off at the end leaves only the back buffer enabled.
    gl::frontbuffer(1);
    gl::backbuffer(1);
    for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);)
        if (other != view && other->hilite) {
            // Hidden views lose the flag as well, or they would come back highlighted beside
            // another view. Only the drawing depends on visibility.
            other->hilite = 0;
            if (other->visible)
                drawOutline(other);
        }
    view->hilite = !view->hilite;
    drawOutline(view);
    gl::frontbuffer(0);
}

// ---- Kinds of views ----

static int indexOfList(const VN_GrafList *list)
{
    // Compares addresses, not contents, so only a list that is an element of VN_grafLists is
    // found. Anything else gives -1.
    for (int i = 0; i < VN_nbGrafLists; ++i)
        if (&VN_grafLists[size_t(i)] == list)
            return i;
    return -1;
}

static bool hasOwnButtons(const __VN_Grafport *view)
{
    return view->camera->viewType == VN_VIEW_SPREADSHEET || view->camera->viewType == VN_VIEW_DOPESHEET;
}

static void showKind(__VN_Grafport *view, int slot)
{
    // Has to be read before the camera changes, because the test looks at the kind of the current
    // camera.
    const bool hadOwnButtons = hasOwnButtons(view);
    VN_setCurrentCam(view, slot);
    VN_windowSizeSet(view, view->sizeMode);
    // A curve view shows the list that VN_scngl points to. The other kinds follow the list of the
    // running module.
    if (slot == VN_SLOT_FCURVES)
        view->grafList = indexOfList(VN_scngl);
    else
        view->grafList = VN_procData->grafIndex;
    VN_getWindowViewport(view);
    if (slot == VN_SLOT_SPREADSHEET) {
        VN_spdViewSizeNew(view);
        vn_sprdShowButtons();
    } else if (view->camera->viewType == VN_VIEW_DOPESHEET) {
        vn_dopeShowButtons();
    } else if (hadOwnButtons) {
        // Needed only when leaving a spreadsheet or dope sheet, whose buttons would otherwise
        // stay. A change between two other kinds leaves the messages alone.
        VN_displayMessages(VN_supraMode);
    }
}

static void changeKind(__VN_Grafport *view, int entry)
{
    // The state before and after the change is compared, so both values must be taken before the
    // entry is applied.
    const bool wasDopeSheet = view->camera->viewType == VN_VIEW_DOPESHEET;
    const bool hadDopeSheet = VN_windowCamActive(VN_VIEW_DOPESHEET);
    if (entry == VN_ENTRY_INACTIVE)
        view->active = !view->active;
    else
        showKind(view, entry);

    const bool hasDopeSheet = VN_windowCamActive(VN_VIEW_DOPESHEET);
    // Requests the data only when the first dope sheet appears. A further one finds it already
    // there.
    if (hasDopeSheet && !hadDopeSheet)
        vn_dopeRequest(VN_DOPE_ALL_NEW);
    if (!hasDopeSheet) { // also when a loaded setup has replaced it
        vn_dopeCatchUp();
        VN_dopeSh.zoneShown = 0;
    }
    // Frees the data only if this view showed the dope sheet and no other view still does.
    if (wasDopeSheet && !hasDopeSheet)
        VN_dopeSheetFree();

    if (vn_isOverPicture(*view)) {
        VN_dovPictSetPos(view);
        VN_dovSetViewport(view);
        VN_refreshSystem(view, nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    }
}

// Entries are the slots of the kinds, followed by VN_ENTRY_INACTIVE, which flips the active flag
// instead of choosing a kind. Values outside this range are ignored. A view without a menu still
// changes.
void vn_windowCameraMenuSet(__VN_Grafport *view, int entry)
{
    if (entry < 0 || entry > VN_ENTRY_INACTIVE)
        return;

    __VN_Menu *menu = view->cameraMenu;
    if (menu && entry != VN_ENTRY_INACTIVE) {
        // The kinds act as radio buttons: all marks go before the new one is set.
        for (int i = 0; i < NB_VIEW_KINDS; ++i)
            VN_setMenuFlag(menu, i, /*check=*/0);
        VN_setMenuFlag(menu, entry, /*check=*/1);
    }
    changeKind(view, entry);
    if (menu) {
        // Holds on to menu->current while the mark for inactivity is set, so that the menu still
        // remembers the kind as its current entry. It comes after changeKind(), which may have
        // flipped the flag.
        const TemporaryValue shown(menu->current);
        VN_setMenuFlag(menu, VN_ENTRY_INACTIVE, !view->active);
    }
}

void VN_windowGhostMenu(__VN_Grafport *view)
{
    if (!view->cameraMenu || view->displayType == VN_DISPLAY_ROTO_W)
        return;
    // The spreadsheet slot itself is excluded. The others are ghosted unless the view shows wires.
    for (int slot = VN_SLOT_FCURVES; slot < VN_SLOT_SPREADSHEET; ++slot)
        VN_setMenuGhost(view->cameraMenu, slot, view->displayType != VN_DISPLAY_WIRE);
}

// The display types of inactive views, restored when they become active again
static struct {
    // The type shown and the alternative type, kept per view under the lower two bits of its
    // position.
    VN_DisplayType display, other;
} beforeInactive[4];

static void toggleActive(__VN_Grafport *view, VN_Event *event)
{
    auto &[display, other] = beforeInactive[view->position & 3];
    if (view->active) {
        display = view->displayType;
        other = view->altDisplayType;
        // Switches to wires while the view still counts as active. The flag is flipped further
        // down.
        if (display != VN_DISPLAY_WIRE)
            VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    } else {
        view->active = 1;
        if (display != VN_DISPLAY_WIRE) {
            VN_dispModeToggle(view, VN_dispModeConvert(view, display));
            view->altDisplayType = other;
        }
        // Goes back to 0 because vn_windowCameraMenuSet() flips the flag. When a view is
        // activated, it runs 0, 1 for the display change, 0 here, and 1 after the call. Without
        // this line the view would end up inactive.
        view->active = 0;
    }
    vn_windowCameraMenuSet(view, VN_ENTRY_INACTIVE);
    vn_leaveEvent(event, VN_EVENT_REDRAW_WINDOW, view);
}

static void chooseKind(__VN_Grafport *view, int slot, VN_Event *event)
{
    // Both values are taken first, since the change of kind can alter the size.
    const int zoomed = view->zoomed;
    const VN_Grafsize size = view->sizeMode;
    // An inactive view becomes active before it gets its new kind. This path doesn't bring back
    // the types in beforeInactive.
    if (!view->active)
        vn_windowCameraMenuSet(view, VN_ENTRY_INACTIVE);
    vn_windowPrepareKind(view, slot);
    vn_windowCameraMenuSet(view, slot);

    vn_leaveEvent(event, VN_EVENT_REDRAW_WINDOW, view);
    // A new size affects the neighbours too, so the whole layout is redrawn instead of one window.
    if (!zoomed && view->sizeMode != size)
        event->type = VN_EVENT_REDRAW_LAYOUT;
}

void vn_windowTitleClick(__VN_Grafport *view, VN_Event *event)
{
    if (!event)
        return;

    // The right button switches between active and inactive, the middle one returns to the
    // previous kind, and the left one opens the menu. Only the left one needs a menu.
    if (event->code == gl::RIGHTMOUSE)
        return toggleActive(view, event);
    if (event->code == gl::MIDDLEMOUSE)
        return chooseKind(view, view->prevSlot, event);
    if (event->code != gl::LEFTMOUSE || !view->cameraMenu) {
        event->type = VN_EVENT_NONE;
        return;
    }

    VN_windowGhostMenu(view);
    const int shown = VN_camIdConvert(view->camera->viewType);
    const int chosen = VN_popupList(view, view->cameraMenu);
    if (chosen == VN_ENTRY_INACTIVE) {
        toggleActive(view, event);
        // The kind hasn't changed, so its mark is set again after the choice of the inactive
        // entry. The event then replaces the one left by toggleActive().
        VN_setMenuFlag(view->cameraMenu, shown, /*check=*/1);
        event->type = VN_EVENT_REDRAW_GADGETS;
    } else if (chosen < 0 || chosen > VN_ENTRY_INACTIVE || (chosen == shown && view->active)) {
        // Choosing the kind already shown does nothing in an active view. In an inactive one it
        // goes on to chooseKind(), which makes the view active.
        vn_leaveNoEvent(event);
    } else {
        chooseKind(view, chosen, event);
    }
}

void vn_windowZoomClick(__VN_Grafport *view, VN_Event *event)
{
    const int button = event->code;
    if (view->ctrlCam && view->ctrlCam->shown)
        VN_eraseTurnTable(view);

    // Any button ends the zoom. Otherwise left zooms, middle makes the view tall and right makes
    // it wide.
    if (view->zoomed) {
        VN_unZoomWindow(view);
        event->type = VN_EVENT_REDRAW_LAYOUT;
    } else if (button == gl::LEFTMOUSE) {
        vn_windowZoomToggle(view);
        VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
        vn_leaveEvent(event, VN_EVENT_REFRESH_VIEW_ON, view);
    } else if (button == gl::MIDDLEMOUSE || button == gl::RIGHTMOUSE) {
        const VN_Grafsize wanted = button == gl::MIDDLEMOUSE ? VN_SIZE_TALL : VN_SIZE_WIDE;
        // A view that isn't of normal size returns to normal first. The right button on a tall
        // view therefore gives a normal view, not a wide one.
        VN_windowSizeSet(view, view->sizeMode == VN_SIZE_NORMAL ? wanted : VN_SIZE_NORMAL);
        event->type = VN_EVENT_REDRAW_LAYOUT;
    }

    if (vn_isOverPicture(*view))
        VN_refreshSystem(view, nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
}

// ---- What schematics and spreadsheets show ----

static constexpr struct {
    int flag;
    const char *alone, *amongOthers;
} schematicModes[] = {{VN_SCHEM_SHOW_LIGHT_LINKS, "Light Mode", "Lt"},
                      {VN_SCHEM_SHOW_MODEL_LINKS, "Model Mode", "Ml"},
                      {VN_SCHEM_SHOW_ANIMATION, "Motion Mode", "Mn"},
                      {VN_SCHEM_SHOW_MATTER, "Matter Mode", "Mr"}};
// Must equal all flags of schematicModes combined. A new mode needs a new value here.
static constexpr int allModes = 15;

// The result is either a literal or a buffer that the next call overwrites, so use it at once. The
// longest text has 11 characters and fits the 12 reserved in the table.
const char *vn_windowModeText(const VN_Camera *camera)
{
    static std::string text;
    if (camera->schematicFlags == 0)
        return "Plain Mode";
    if (camera->schematicFlags == allModes)
        return "All Modes";

    text.clear();
    for (const auto &mode : schematicModes) {
        // A single mode gets its full name. Several are joined in table order: light links with
        // animation give "Lt/Mn".
        if (camera->schematicFlags == mode.flag)
            return mode.alone;
        if (camera->schematicFlags & mode.flag)
            text += (text.empty() ? "" : "/") + std::string(mode.amongOthers);
    }
    return text.c_str();
}

// Returns 0 only if there is no menu. A 1 doesn't mean that the flags have changed.
int vn_windowPopupSchematic(__VN_Grafport *view)
{
    if (!view->schematicMenu)
        return 0;

    int shown = view->camera->schematicFlags;
    VN_popupListMultiSelection(view, view->schematicMenu, &shown);
    view->camera->schematicFlags = uint16_t(shown);
    vn_schematicShowKinds(vn_currentDict(), shown);
    return 1;
}

int vn_windowPopupSprdSetup(__VN_Grafport *view)
{
    const int chosen = view->sprdMenu ? VN_popupList(view, view->sprdMenu) : -1;
    if (chosen < 0)
        return 0;
    // Loads without drawing. The result 1 tells the caller that a setup was loaded, 0 that there
    // was no menu or no choice.
    VN_sprdLoadPreDefSetup(view, chosen, /*redraw=*/0);
    return 1;
}
