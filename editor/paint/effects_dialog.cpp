// The dialog to choose and set painterly effects, to test them on a part of the picture, and to apply them to all of it

#include <algorithm>
#include <string>
#include <vector>

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/dialog/typed_text.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/paint_effects.h"
#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "editor/paint/clips.h"
#include "editor/paint/effects.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::paint_effects::Item;

// The effects with their default settings
const std::vector<vn_PainterlyEffect> &originals()
{
    // Copied at the first call, which has to come before the dialog writes values into the list;
    // vn_paintEffectsDialog() sees to that.
    static const std::vector<vn_PainterlyEffect> all(vn_paintEffectList().begin(),
                                                     vn_paintEffectList().end());
    return all;
}

// An index into vn_paintEffectList(). The settings stay too, as they are written into that list.
int chosenEffect = 0; // kept for the next time

// Runs the dialog on the caller's picture and on the global list of effects, both changed in
// place. APPLY repaints the picture at once, so UNDO and CANCEL go back to the copy in former;
// PREVIEW works on a copy of the region. The hook of the dialog finds the object through a static
// pointer, so only one can be in use at a time.
class EffectsDialog
{
  public:
    EffectsDialog(__VN_Dialog *opened, vn_PaintPicture &painted)
        : dialog(opened), picture(painted), former(painted), region(painted.area())
    {
        VN_setStateGhost(dialog, LOAD, /*ghost=*/1);
        VN_setStateGhost(dialog, SAVE, /*ghost=*/1);
        showMenu();
        showEffect();
        shown = this;
        // The hook is a plain function pointer and can't capture this, hence shown.
        dialog->changeHook = [](__VN_Dialog *) {
            shown->draw();
            return 1;
        };
    }
    // The dialog outlives this object, and its hook would otherwise draw through a dead pointer.
    ~EffectsDialog() { dialog->changeHook = nullptr; }
    EffectsDialog(const EffectsDialog &) = delete;

    bool run()
    {
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        for (;;) {
            const VN_Event *event = VN_dialogHandleEvent(dialog);
            const int item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
            // Before readControls(), so the last numbers typed are dropped. Settings read by
            // earlier events stay in the list.
            if (item == CANCEL) {
                picture = former;
                return false;
            }
            // Reads the numbers before the item is handled: a preview uses what has just been
            // typed, and on a change of effect the values still go to the old one.
            if (item > 0)
                readControls();
            // OK doesn't apply the effect; it only tells whether an earlier APPLY is still in
            // force.
            if (item == OK)
                return isChanged;
            handle(item);
        }
    }

  private:
    vn_PainterlyEffect &effect() const { return vn_paintEffectList()[size_t(chosenEffect)]; }

    // ---- The menu, with a submenu for each volume

    static constexpr int firstMenu = 3;

    // Greys out effects that aren't installed, and chooses another one if needed.
    void showMenu() const
    {
        const auto effects = vn_paintEffectList();
        const auto isMissing = [](const vn_PainterlyEffect &one) { return one.path().empty(); };
        // If no effect is installed, the choice stays as it is and applying reports the missing
        // library.
        if (const auto possible = std::ranges::find_if_not(effects, isMissing);
            isMissing(effect()) && possible != effects.end())
            chosenEffect = int(possible - effects.begin());

        __VN_Menu *menu = vn_dataOf<VN_PopupData>(dialog, EFFECT)->menu;
        int entry = 0;
        for (size_t i = 0; i < effects.size(); ++i) {
            // Counts within a volume and starts again at 0 with the next one: the list has 16
            // effects of volume 1, so index 16 is entry 0 of volume 2, in menu 4.
            entry = i > 0 && effects[i].volume == effects[i - 1].volume ? entry + 1 : 0;
            __VN_Menu *volume = VN_menuFindRecursive(menu, firstMenu - 1 + effects[i].volume);
            VN_setMenuGhost(volume, entry, isMissing(effects[i]));
            if (int(i) != chosenEffect || !volume)
                continue;
            menu->current = effects[i].volume - 1;
            volume->current = entry;
        }
    }

    // ---- Controls. A list can replace the second slider

    static int itemOf(size_t control) { return control == 0 ? FIRST : control == 1 ? SECOND : THIRD; }

    void showItems(int first, int last, bool isVisible) const
    {
        for (int item = first; item <= last; ++item)
            VN_scrollSetVisible(dialog, item, isVisible);
    }

    void showEffect() const
    {
        VN_setItemTitle(dialog, TITLE, effect().title);
        const vn_PaintControl &second = effect().controls[1];
        const bool hasList = !second.choices.empty();
        showItems(SECOND, SECOND + 3, !hasList); // a number, its label, arrows and slider
        showItems(LIST, LIST_LABEL, hasList);
        showItems(THIRD, THIRD + 3, effect().controls[2].label != nullptr);
        for (size_t i = 0; i < effect().controls.size(); ++i) {
            const vn_PaintControl &control = effect().controls[i];
            if (!control.label || !control.choices.empty())
                continue;
            // The labels of the second and third number follow them directly; the first has a
            // label with an item number of its own.
            VN_setItemTitle(dialog, i == 0 ? int(FIRST_LABEL) : itemOf(i) + 1, control.label);
            VN_setSliderMinMaxi(dialog, itemOf(i), control.least, control.most);
        }
        if (hasList) {
            VN_setItemTitle(dialog, LIST_LABEL, second.label);
            VN_popupReplaceItemList(dialog, LIST, /*menuId=*/1, int(second.choices.size()),
                                    second.choices.data());
        }
        showValues();
    }

    void showValues() const
    {
        for (size_t i = 0; i < effect().controls.size(); ++i) {
            const vn_PaintControl &control = effect().controls[i];
            if (!control.choices.empty())
                VN_setPopMenuSel(dialog, LIST, /*menuId=*/1, control.value);
            else if (control.label)
                vn_showNumber(dialog, itemOf(i), control.value, /*decimals=*/0);
        }
    }

    void readControls() const
    {
        for (size_t i = 0; i < effect().controls.size(); ++i) {
            vn_PaintControl &control = effect().controls[i];
            // A typed number outside the limits is brought back to the nearest: 150 for a range of
            // 0 to 10 becomes 10.
            if (control.label)
                control.value = std::clamp(control.choices.empty() ? VN_getTexedLong(dialog, itemOf(i))
                                                                   : VN_popupGetSelItem(dialog, LIST),
                                           control.least, control.most);
        }
    }

    void chooseEffect()
    {
        VN_EventType type;
        int menu, entry, custom;
        VN_popupFindLastSelect(vn_dataOf<VN_PopupData>(dialog, EFFECT)->menu, &type, &menu, &entry, &custom);
        const auto effects = vn_paintEffectList();
        // Turns the numbers of showMenu() back into an index. Menu 4, entry 3 means volume 2,
        // which starts at 16, so the effect is 19, Colored Pencil.
        const auto first = std::ranges::find(effects, menu - firstMenu + 1, &vn_PainterlyEffect::volume);
        if (first == effects.end())
            return;
        chosenEffect = int(first - effects.begin()) + entry;
        tried = {};
        showEffect();
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }

    // ---- Applying the effect

    bool apply(vn_PaintPicture *target, bool showsProgress) const
    {
        // In the order of vn_PaintEffectError, whose value is the index.
        static constexpr const char *reasons[] = {"",
                                                  "Error using the Painterly Effect library",
                                                  "Error opening the Painterly Effect library",
                                                  "The effect has failed",
                                                  "Cannot allocate memory",
                                                  "Cannot find the Painterly Effect library"};
        VN_cursorChange(VN_CURSOR_BUSY);
        const vn_PaintEffectError error = vn_paintFXApply(effect(), target, showsProgress);
        VN_cursorChange(VN_CURSOR_NORMAL);
        if (error != VN_FX_DONE)
            VN_statusDisplayMessage(reasons[error], VN_SEVERITY_ERROR);
        return error == VN_FX_DONE;
    }

    void handle(int item)
    {
        switch (item) {
        case SOURCE:
            return chooseRegion();
        case EFFECT:
            return chooseEffect();
        case DEFAULT:
            effect() = originals()[size_t(chosenEffect)];
            return showValues();
        case PREVIEW:
            // Taken from the picture as it is now, with effects already applied. After a failure
            // the view is emptied and doesn't show the untreated piece.
            tried = vn_paintPiece(picture, region);
            if (!apply(&tried, /*showsProgress=*/false))
                tried = {};
            return redraw();
        case APPLY:
            // apply() stands first so that it runs even if the picture has changed before; a
            // failure doesn't clear the flag.
            isChanged = apply(&picture, /*showsProgress=*/true) || isChanged;
            return redraw();
        case UNDO:
            // Takes back every APPLY since the dialog was opened, not just the last.
            picture = former;
            isChanged = false;
            return redraw();
        default:
            return;
        }
    }

    // ---- Views

    VN_Irect inside(int item) const
    {
        const VN_Scroll &area = dialog->item(item);
        return {area.x1 + 1, area.x2 - 1, area.y1 + 1, area.y2 - 1};
    }

    // Returns the screen area of a picture, centred in the view and as large as possible.
    VN_Irect areaOf(int item, const vn_PaintPicture &drawn) const
    {
        const VN_Irect view = inside(item);
        const int width = view.xmax - view.xmin + 1, height = view.ymax - view.ymin + 1;
        // The smaller ratio fits both ways: 400 x 100 pixels in a view of 200 x 100 give 0.5, so
        // 200 x 50 with 25 free rows below.
        const double scale = std::min(double(width) / drawn.width, double(height) / drawn.height);
        // At least one pixel, since a very narrow picture would round to 0 and pixelBelow()
        // divides by the size.
        const int w = std::max(int(drawn.width * scale), 1), h = std::max(int(drawn.height * scale), 1);
        const int x = view.xmin + (width - w) / 2, y = view.ymin + (height - h) / 2;
        return {x, x + w - 1, y, y + h - 1};
    }

    void drawPicture(int item, const vn_PaintPicture &drawn) const
    {
        const VN_Irect view = inside(item);
        vn_dialogFill(VN_dialogGray, view.xmin, view.ymin, view.xmax, view.ymax);
        if (!drawn)
            return;
        const VN_Irect area = areaOf(item, drawn);
        const int width = area.xmax - area.xmin + 1, height = area.ymax - area.ymin + 1;
        std::vector<uint32_t> pixels;
        pixels.reserve(size_t(width) * size_t(height));
        // 64 bits keep the product from overflowing. At 200 screen pixels for 400, x = 199 reads
        // pixel 398.
        for (int64_t y = 0; y < height; ++y)
            for (int64_t x = 0; x < width; ++x)
                pixels.push_back(drawn.at(int(x * drawn.width / width), int(y * drawn.height / height)));
        gl::rectzoom(1, 1);
        gl::lrectwrite(area.xmin - dialog->x1, area.ymin - dialog->y1, area.xmax - dialog->x1,
                       area.ymax - dialog->y1, pixels.data());
    }

    void drawRegion() const
    {
        const VN_Irect area = areaOf(SOURCE, picture);
        const auto screenPosition = [](int pixel, int size, int from, int to) {
            return from + int(int64_t(pixel) * (to - from + 1) / size);
        };
        vn_dialogColour(VN_dialogLight);
        gl::setlinestyle(VN_STYLE_DASHED);
        // The last pixel of the region is included: its right edge is the start of the next pixel
        // minus 1. With 100 pixels on 200, pixels 10 to 19 cover 20 to 39.
        gl::recti(screenPosition(region.x0, picture.width, area.xmin, area.xmax),
                  screenPosition(region.y0, picture.height, area.ymin, area.ymax),
                  screenPosition(region.x1 + 1, picture.width, area.xmin, area.xmax) - 1,
                  screenPosition(region.y1 + 1, picture.height, area.ymin, area.ymax) - 1);
        // The line style stays set in GL, so later lines would be dashed too.
        gl::setlinestyle(VN_STYLE_SOLID);
    }

    void draw() const
    {
        drawPicture(SOURCE, picture);
        drawRegion();
        drawPicture(PREVIEW_VIEW, tried);
    }

    void redraw() const
    {
        const vn_DialogDrawing drawing(dialog);
        draw();
        gl::gflush();
    }

    std::pair<int, int> pixelBelow() const
    {
        const VN_Irect area = areaOf(SOURCE, picture);
        const auto pixelAt = [](int pointer, int size, int from, int to) {
            // The clamp lets a drag go on outside the view; it then holds the pixel at the edge.
            return std::clamp(int(int64_t(pointer - from) * size / (to - from + 1)), 0, size - 1);
        };
        return {pixelAt(gl::getvaluator(VN_coordx), picture.width, area.xmin, area.xmax),
                pixelAt(gl::getvaluator(VN_coordy), picture.height, area.ymin, area.ymax)};
    }

    // A click without a drag selects the whole picture.
    void chooseRegion()
    {
        const auto [startX, startY] = pixelBelow();
        do {
            const auto [x, y] = pixelBelow();
            const vn_PaintArea newRegion = vn_PaintArea{startX, startY, x, y}.ordered();
            // In a do loop, continue goes on to the condition, so releasing the button ends the
            // loop even if the pointer hasn't moved.
            if (newRegion == region)
                continue;
            region = newRegion;
            redraw();
            // Waits for the next vertical retrace, so a drag redraws at most once a frame.
            gl::gsync();
        } while (vn_buttonHeld());
        // A strip one pixel wide or high counts as a click too.
        if (region.width() < 2 || region.height() < 2)
            region = picture.area();
        redraw();
    }

    static inline EffectsDialog *shown;
    __VN_Dialog *const dialog;
    vn_PaintPicture &picture;
    const vn_PaintPicture former;
    vn_PaintPicture tried; // the region with the effect
    vn_PaintArea region;
    bool isChanged = false;
};
} // namespace

bool vn_paintEffectsDialog(vn_PaintPicture *picture)
{
    if (!picture || !*picture)
        return false;
    originals();
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    // The temporary object is gone at the end of this statement, so its hook is removed before the
    // dialog closes.
    const bool isChanged = EffectsDialog(dialog, *picture).run();
    VN_dialogClose(dialog);
    return isChanged;
}
