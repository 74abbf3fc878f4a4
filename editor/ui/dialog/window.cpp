// Dialogs on the screen. They are stacked in the order of opening. Closing a dialog needs no redrawing of what is
// below, since dialogs have planes or windows of their own.

#include <algorithm>
#include <string.h>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/view/draw_over.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

using namespace gl;

int32_t VN_dialogsOpen = 0;
int32_t VN_dialogActive = 0;

// Values of __VN_Dialog::mode
enum DrawMode { CLOSED = -1, OWN_RGB = 1, OWN_INDEX = 2, MAIN_WINDOW = 6 };

namespace
{
struct OpenDialog {
    __VN_Dialog *dialog;
    bool isHidden;
    int32_t rgbmode, rgbActive; // values from before the dialog was opened
};
} // namespace

static std::vector<OpenDialog> openDialogs;

static std::vector<OpenDialog>::iterator entryOf(const __VN_Dialog *dialog)
{
    return std::find_if(openDialogs.begin(), openDialogs.end(),
                        [dialog](const OpenDialog &open) { return open.dialog == dialog; });
}

static std::vector<__VN_Dialog *> shownDialogs()
{
    std::vector<__VN_Dialog *> shown;
    for (const OpenDialog &open : openDialogs)
        if (!open.isHidden)
            shown.push_back(open.dialog);
    return shown;
}

static bool isRgb(const __VN_Dialog *dialog)
{
    // 3 to 5 mean the same as OWN_RGB.
    return dialog->mode == OWN_RGB || (dialog->mode >= 3 && dialog->mode <= 5);
}

static bool isInMainWindow(const __VN_Dialog *dialog)
{
    return dialog->mode == MAIN_WINDOW;
}

// Dialogs need the main window to be visible, and input to be answered.
static bool canShow()
{
    return !VN_standaloneRenderer && VN_sysid > 0 && inputPossible();
}

// ---- Where a dialog is drawn

static bool hasItem(const __VN_Dialog *dialog, const VN_Scroll *item)
{
    return dialog && item >= dialog->items && item < dialog->items + dialog->nitems;
}

__VN_Dialog *vn_dialogOfItem(const VN_Scroll *item)
{
    for (__VN_Dialog *dialog : shownDialogs()) {
        if (hasItem(dialog, item))
            return dialog;
        for (int i = 0; i < dialog->nitems; ++i)
            if (dialog->items[i].type == VN_ITEM_COLSLIDERS && dialog->items[i].data &&
                hasItem(static_cast<VN_StructColSliders *>(dialog->items[i].data)->subDialog, item))
                return dialog;
    }
    return nullptr;
}

static const __VN_Dialog *drawnDialog = nullptr;
static bool showChanges(const __VN_Dialog *dialog);

vn_DialogDrawing::vn_DialogDrawing(const VN_Scroll *item) : vn_DialogDrawing(vn_dialogOfItem(item)) {}

vn_DialogDrawing::vn_DialogDrawing(const __VN_Dialog *dialog)
    : formerDialog(drawnDialog), window(winget()), rgbmode(VN_rgbmode)
{
    showChanges(dialog); // returns at once if items are being drawn already
    if (dialog && dialog->window > 0 && (dialog != drawnDialog || window != dialog->window)) {
        isElsewhere = true;
        drawnDialog = dialog;
        VN_rgbmode = isRgb(dialog);
        winset(dialog->window);
    }
    drawnWindow = winget();
    planes = getdrawmode();
    drawmode(VN_rgbmode ? NORMALDRAW : PUPDRAW);
    if (isElsewhere) {
        face = getfont();
        font(VN_irisf);
        pushviewport();
        pushmatrix();
        screenspace();
    }
}

// A hook may have drawn elsewhere or closed the dialog, so the window may no longer exist.
vn_DialogDrawing::~vn_DialogDrawing()
{
    winset(drawnWindow);
    if (winget() == drawnWindow) {
        if (isElsewhere) {
            popmatrix();
            popviewport();
            font(face);
        }
        drawmode(planes);
    }
    if (isElsewhere) {
        VN_rgbmode = rgbmode;
        winset(window);
        drawnDialog = formerDialog;
    }
}

// ---- Opening and drawing

void VN_dialogStart()
{
    VN_dialogActive = 1;
    vn_dialogForgetPress();
    VN_queueKeyboard();
}

// If the window manager has asked the program to quit, passes this on: to the dialog below, or to the module.
static void handOnQuit()
{
    if (std::exchange(vn_dialogQuits, false))
        qenter(WINQUIT, VN_sysid);
}

void VN_dialogEnd()
{
    handOnQuit();
    // Typing a number in a view also ends with this call, perhaps while dialogs are open.
    if (!openDialogs.empty())
        return;
    VN_dialogActive = 0;
    VN_unqueueKeyboard();
}

// Input from before the dialog is visible must not answer it. Events of windows are kept.
static void forgetInput()
{
    std::vector<std::pair<int, int>> kept;
    while (qtest()) {
        short value = 0;
        const int device = qread(&value);
        if (device >= REDRAW)
            kept.emplace_back(device, value);
    }
    for (const auto &[device, value] : kept)
        qenter(device, value);
}

__VN_Dialog *VN_dialogOpen(int number)
{
    if (!canShow())
        return nullptr;
    vn_setMnemonicMode(VN_MNEMONIC_NONE);
    forgetInput();
    __VN_Dialog *dialog = VN_dialogGet(number);
    if (dialog)
        VN_dialogStart();
    return dialog;
}

__VN_Dialog *VN_openDialog(int number)
{
    return VN_dialogOpen(number);
}

// If views or dialogs have their own windows, these cover the pop-up planes of the main window, so the dialog needs a
// window too.
static bool openWindow(__VN_Dialog *dialog)
{
    if (!dialog->ownWindow && !VN_rgbActive) {
        dialog->window = VN_sysid;
        dialog->mode = MAIN_WINDOW;
        return true;
    }
    const int before = winget();
    prefposition(dialog->x1, dialog->x2, dialog->y1, dialog->y2 + TITLE_HEIGHT);
    noborder();
    dialog->window = winopen(dialog->title ? dialog->title : "");
    if (dialog->window == -1)
        return false;
    VN_rgbmode ? RGBmode() : cmode();
    gconfig();
    dialog->mode = VN_rgbmode ? OWN_RGB : OWN_INDEX;
    VN_rgbActive = 1;
    winset(before);
    return true;
}

static void drawFrame(const __VN_Dialog *dialog)
{
    const int top = dialog->y2 + TITLE_HEIGHT;
    vn_dialogFill(VN_dialogLight, dialog->x1, dialog->y1, dialog->x2, top);
    vn_dialogColour(VN_dialogDark);
    sboxi(dialog->x1, dialog->y1, dialog->x2, top);
    VN_sboxfi(dialog->x1, dialog->y2, dialog->x2, top);

    const int width = dialog->x2 - dialog->x1 + 1;
    const std::string title = vn_fittedText(dialog->title ? dialog->title : "", width - 2);
    vn_dialogColour(VN_dialogLight);
    cmov2i(dialog->x1 + (width - strwidth(title.c_str())) / 2,
           dialog->y2 + (TITLE_HEIGHT + 2 - VN_ascend) / 2);
    charstr(title.c_str());
}

// ---- Items

// How the items of open dialogs looked when they were drawn
static std::unordered_map<const VN_Scroll *, vn_ItemLooks> drawnLooks;
// Keeps showChanges from calling itself: it draws items by vn_DialogDrawing, whose constructor calls showChanges
static bool isDrawingItems = false;

// Calls visit(dialog, item, isActive) for each item, and for those inside of colour sliders
template <class Visit>
static void eachItem(__VN_Dialog *dialog, bool isActive, const Visit &visit)
{
    for (int i = 0; i < dialog->nitems; ++i) {
        const VN_Scroll &item = dialog->items[i];
        const bool isActiveItem = isActive && i == dialog->active && item.state == VN_STATE_ACTIVE;
        visit(dialog, i + 1, isActiveItem);
        if (const auto *group = vn_dataOf<VN_StructColSliders>(&item); group && group->subDialog)
            eachItem(group->subDialog, isActiveItem, visit);
    }
}

static void drawItem(__VN_Dialog *dialog, int item, bool isActive)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    vn_itemDraw(scroll, isActive);
    if (item == dialog->defaultItem)
        vn_dialogDefaultButtonMark(dialog);
}

// Draws the slider that belongs to a text.
static void drawLinkedSlider(__VN_Dialog *dialog, int textItem)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, textItem);
    if (const auto *edit = vn_dataOf<VN_TextEdit>(scroll); edit && edit->linkedSlider && scroll->visible)
        VN_sliderSet(dialog, edit->linkedSlider, edit->text ? edit->text : "", /*redraw=*/0);
}

static void drawAll(__VN_Dialog *dialog)
{
    const TemporaryValue drawsItems(isDrawingItems, true);
    const vn_DialogDrawing drawing(dialog);
    drawFrame(dialog);
    for (int i = 0; i < dialog->nitems; ++i)
        drawItem(dialog, i + 1, i == dialog->active && dialog->items[i].state == VN_STATE_ACTIVE);
    for (int i = 0; i < dialog->nitems; ++i) // last, since a long title may reach into a slider
        drawLinkedSlider(dialog, i + 1);
    eachItem(dialog, /*isActive=*/true, [](const __VN_Dialog *owner, int item, bool isActive) {
        drawnLooks[vn_dialogItem(owner, item)] = vn_itemLooks(owner, item, isActive);
    });
}

// Returns whether an item had changed.
static bool showChanges(const __VN_Dialog *dialog)
{
    const auto open = entryOf(dialog);
    if (isDrawingItems || open == openDialogs.end() || open->isHidden)
        return false;
    bool hasChanged = false;
    isDrawingItems = true;
    eachItem(open->dialog, /*isActive=*/true, [&](__VN_Dialog *owner, int item, bool isActive) {
        const VN_Scroll *scroll = vn_dialogItem(owner, item);
        if (vn_itemLooks(owner, item, isActive) == drawnLooks[scroll])
            return;
        const vn_DialogDrawing drawing(dialog);
        drawItem(owner, item, isActive);
        if (!vn_isBeingTyped(scroll))
            drawLinkedSlider(owner, item);
        drawnLooks[scroll] = vn_itemLooks(owner, item, isActive); // drawing may have scrolled its text
        hasChanged = true;
    });
    isDrawingItems = false;
    return hasChanged;
}

static bool overlap(const __VN_Dialog *a, const __VN_Dialog *b)
{
    return a->window == b->window && a->x1 <= b->x2 && b->x1 <= a->x2 && a->y1 <= b->y2 + TITLE_HEIGHT &&
           b->y1 <= a->y2 + TITLE_HEIGHT;
}

void vn_dialogsShowChanges()
{
    if (openDialogs.empty())
        return;
    const std::vector<__VN_Dialog *> shown = shownDialogs();
    for (size_t i = 0; i < shown.size(); ++i)
        if (showChanges(shown[i]))
            for (size_t above = i + 1; above < shown.size(); ++above)
                if (overlap(shown[i], shown[above]))
                    VN_dialDraw(shown[above], VN_DIALOG_REDRAW);
}

// Makes the first text active and selects it, so that typing replaces it. A prefix is skipped if a name follows, since
// most objects have no prefix.
static void activateFirstText(__VN_Dialog *dialog)
{
    int first = 0;
    std::string label;
    for (const int item : vn_dialogReadingOrder(dialog)) {
        const VN_Scroll *scroll = vn_dialogItem(dialog, item);
        if (const auto *title = vn_dataOf<VN_TitleData>(scroll))
            label = title->title ? title->title : "";
        if (!vn_dataOf<VN_TextEdit>(scroll) || scroll->state == VN_STATE_GHOSTED)
            continue;
        first = item;
        if (label != "Prefix")
            break;
    }
    if (!first)
        return;
    auto *edit = vn_dataOf<VN_TextEdit>(dialog, first);
    dialog->active = first - 1;
    edit->firstVisible = edit->movingEnd = edit->cursor = 0;
    edit->selectionEnd = edit->text ? int32_t(strlen(edit->text)) : 0;
}

// Moves the pointer as the user has configured: to the default button or to the middle of the dialog
static void movePointer(const __VN_Dialog *dialog)
{
    if (vn_mouse.dialogJump == VN_POINTER_STAYS || VN_deviceUse)
        return;
    int x = (dialog->x1 + dialog->x2) / 2, y = (dialog->y1 + dialog->y2) / 2;
    if (vn_mouse.dialogJump == VN_POINTER_TO_BUTTON && dialog->defaultItem > 0 &&
        dialog->defaultItem <= dialog->nitems) {
        const VN_Scroll &button = dialog->item(dialog->defaultItem);
        x = (button.x1 + button.x2) / 2;
        y = (button.y1 + button.y2) / 2;
    }
    setvaluator(MOUSEX, x, 0, VN_xmaxscreen);
    setvaluator(MOUSEY, y, 0, VN_ymaxscreen);
}

void VN_dialDraw(__VN_Dialog *dialog, int first)
{
    if (!dialog)
        return;
    if (entryOf(dialog) == openDialogs.end()) {
        if (!canShow())
            return;
        vn_dialogsShowChanges(); // the new dialog may cover others
        const OpenDialog open = {dialog, false, VN_rgbmode, VN_rgbActive};
        if (!openWindow(dialog))
            return;
        openDialogs.push_back(open);
        VN_dialogsOpen = int32_t(openDialogs.size());
    }
    if (first)
        activateFirstText(dialog);
    drawAll(dialog);
    if (dialog->changeHook) {
        const vn_DialogDrawing drawing(dialog);
        dialog->changeHook(dialog);
    }
    if (first)
        movePointer(dialog);
    gflush();
}

void VN_dialogDraw(__VN_Dialog *dialog)
{
    if (!dialog)
        return;
    const int32_t rgbmode = VN_rgbmode, rgbActive = VN_rgbActive;
    const bool isNew = entryOf(dialog) == openDialogs.end();
    if (dialog->rgb)
        VN_rgbmode = VN_rgbActive = 1;
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);

    const auto open = entryOf(dialog);
    if (open == openDialogs.end()) {
        VN_rgbmode = rgbmode;
        VN_rgbActive = rgbActive;
    } else if (isNew) { // VN_dialDraw stored the flags as they were set above
        open->rgbmode = rgbmode;
        open->rgbActive = rgbActive;
    }
}

void VN_showDialog(__VN_Dialog *dialog)
{
    VN_dialogDraw(dialog);
}

// ---- Closing and redrawing

static void closeWindow(__VN_Dialog *dialog)
{
    if (isInMainWindow(dialog)) {
        const vn_DialogDrawing drawing(dialog);
        color(0);
        VN_sboxfi(dialog->x1, dialog->y1, dialog->x2, dialog->y2 + TITLE_HEIGHT);
    } else if (dialog->window > 0) {
        winclose(dialog->window);
    }
    dialog->window = dialog->mode = CLOSED;
    eachItem(dialog, /*isActive=*/true, [](__VN_Dialog *owner, int item, bool) {
        owner->window = CLOSED;
        drawnLooks.erase(vn_dialogItem(owner, item));
    });
}

void VN_dialogRefresh()
{
    for (__VN_Dialog *dialog : shownDialogs())
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
}

void VN_dialClose(__VN_Dialog *dialog, int redraw)
{
    if (!dialog)
        return;
    const auto open = entryOf(dialog);
    if (open != openDialogs.end()) {
        openDialogs.erase(open);
        VN_dialogsOpen = int32_t(openDialogs.size());
        vn_dialogForgetTyping(dialog);
        const bool wasInMainWindow = isInMainWindow(dialog);
        closeWindow(dialog);
        if (redraw && wasInMainWindow)
            for (__VN_Dialog *below : shownDialogs())
                if (isInMainWindow(below))
                    VN_dialDraw(below, VN_DIALOG_REDRAW);
    }
    handOnQuit();
    if (openDialogs.empty())
        VN_dialogEnd();
    if (VN_sysid > 0) {
        winset(VN_sysid);
        drawmode(NORMALDRAW);
    }
}

void VN_dialogClose(__VN_Dialog *dialog)
{
    const auto open = entryOf(dialog);
    if (open != openDialogs.end()) {
        // If another dialog was opened later, it still uses the present flags. So it takes over the values to restore.
        const bool isLast = open + 1 == openDialogs.end();
        (isLast ? VN_rgbmode : open[1].rgbmode) = open->rgbmode;
        (isLast ? VN_rgbActive : open[1].rgbActive) = open->rgbActive;
    }
    VN_dialClose(dialog, /*redraw=*/1);
}

void vn_dialogCloseId(int number)
{
    for (__VN_Dialog *dialog : shownDialogs())
        if (number == 0 || dialog->number == number)
            VN_dialogClose(dialog);
}

void VN_dialogClosedTmp()
{
    for (OpenDialog &open : openDialogs) {
        open.isHidden = true;
        closeWindow(open.dialog);
    }
}

void VN_dialogOpenTmp()
{
    for (OpenDialog &open : openDialogs) {
        if (!open.isHidden || !openWindow(open.dialog))
            continue;
        open.isHidden = false;
        VN_dialDraw(open.dialog, VN_DIALOG_REDRAW);
    }
}

void VN_dialogRefreshDrawOver()
{
    if (!VN_rgbActive)
        return;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);) {
        if (view->displayType == VN_DISPLAY_ROTO_W)
            VN_overDrawDisplay(view, /*force=*/1);
        else if (view->displayType == VN_DISPLAY_ROTO_SH)
            VN_rgbRefreshOne(view, /*swap=*/1);
    }
}

// ---- Finding dialogs

int vn_dialIsOpenWinId(int window)
{
    return vn_fndDialogActive(window) != nullptr;
}

__VN_Dialog *vn_fndDialogActive(int window)
{
    const std::vector<__VN_Dialog *> shown = shownDialogs();
    const auto match = std::find_if(shown.rbegin(), shown.rend(),
                                    [window](const __VN_Dialog *dialog) { return dialog->window == window; });
    return match == shown.rend() ? nullptr : *match;
}

std::vector<__VN_Dialog *> vn_dialogsShown()
{
    return shownDialogs();
}

__VN_Dialog *vn_dialogAt(int x, int y)
{
    const std::vector<__VN_Dialog *> shown = shownDialogs();
    const auto match = std::find_if(shown.rbegin(), shown.rend(), [=](const __VN_Dialog *dialog) {
        return x >= dialog->x1 && x <= dialog->x2 && y >= dialog->y1 && y <= dialog->y2 + TITLE_HEIGHT;
    });
    return match == shown.rend() ? nullptr : *match;
}

void vn_dialogsSetCursor(int shape)
{
    const int window = winget();
    for (const __VN_Dialog *dialog : shownDialogs()) {
        winset(dialog->window);
        setcursor(shape, /*unused1=*/0, /*unused2=*/0);
    }
    winset(window);
}
