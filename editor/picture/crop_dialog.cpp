// Crops a texture's picture in a large view. If the picture doesn't fit into the view, the user moves it with a small
// overview or with scroll bars.

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/dialog/typed_text.h"
#include "core/matter/texture2d.h"
#include "core/picture/crop_view.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "dialogs/crop_picture.h"
#include "dialogs/texture_file_2d.h"
#include "draw/interface_colours.h"
#include "editor/database/chosen_file.h"
#include "editor/picture/crop_view.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

namespace
{

// An item of the texture editor's dialog, hence the qualified name: the unqualified item names
// below belong to the crop dialog.
constexpr int FILE_OF_EDITOR = dialogs::texture_file_2d::PICTURE;
using enum dialogs::crop_picture::Item;

// A scroll bar along one axis: an arrow at each end, and the thumb between them
struct Bar {
    int start, end, side;   // side: length of an arrow
    // Pixels of the picture, both ends included: first 0 and last 299 make 300 visible pixels.
    int total, first, last; // size of the picture, and its visible part

    int trough() const { return end - start + 1 - 2 * side; }
    // Scales picture pixels to the trough. With start 100, end 299 and side 20 the trough has 160
    // pixels. If 200 to 599 of 800 are visible, the thumb runs from 120 + 40 = 160 to 120 + 120 -
    // 1 = 239, half the trough for half the picture.
    int thumbStart() const { return start + side + trough() * first / total; }
    int thumbEnd() const { return start + side + trough() * (last + 1) / total - 1; }
    // The reverse scale, for distances: 10 pixels along that trough are 50 pixels of the picture.
    // The lower limit of 1 prevents a division by zero in a bar that has room for its arrows only.
    int pixelsFor(int distance) const { return distance * total / std::max(trough(), 1); }
    bool isUseful() const { return first > 0 || last < total - 1; }
};

// Borrows the editor's view for as long as the object lives: the constructor moves it into the
// dialog and the destructor puts back its place, scale and mode. The crop is left as the user made
// it, so the caller has to undo it after a cancel.
class CropDialog
{
  public:
    CropDialog(VN_CropView *cropped, __VN_Dialog *opened)
        : view(*cropped), dialog(opened), area(view.screenRect), scaleX(view.scaleX), scaleY(view.scaleY),
          mode(view.viewMode)
    {
        vn_cropMoveTo(&view, inside(VIEW));
        // Shows the crop without mirroring. A picture mirrored for the editor can't remain, as the
        // move above has dropped it.
        view.scaleX = view.scaleY = 1;
        view.viewMode = mode == VN_CROPVIEW_CROPPED ? VN_CROPVIEW_CROPPED : VN_CROPVIEW_ACTUAL;
        navigator.picture = view.picture;
        navigator.scaleX = navigator.scaleY = 1;
        // The navigator has no size yet, so this call doesn't try to erase a box at a former
        // place.
        vn_cropMoveTo(&navigator, inside(NAVIGATOR));
        // Needs the view's new size, and sets the visible part that showMode() reads through
        // bar().
        centre();

        int isLight = 0;
        VN_getStateItem(dialog, LIGHT, &isLight);
        vn_cropColor = isLight ? VN_dialogLight : VN_dialogDark;
        vn_cropShowNumbers(view, dialog, /*isCropDialog=*/true);
        showMode();
        // The hook captures nothing and finds the object through this static pointer, so there can
        // be one CropDialog at a time.
        shown = this;
        dialog->changeHook = [](__VN_Dialog *) {
            shown->draw();
            return 1;
        };
    }
    ~CropDialog()
    {
        dialog->changeHook = nullptr;
        // Frees the reduced pictures that the navigator made. Its `picture` is the view's own and
        // must stay.
        vn_cropMoveTo(&navigator, {});
        view.scaleX = scaleX;
        view.scaleY = scaleY;
        view.viewMode = mode;
        // Erases the box in the dialog before taking the former place, and drops the pictures made
        // for the dialog's size.
        vn_cropMoveTo(&view, area);
        vn_cropColor = VN_dialogLight;
    }
    CropDialog(const CropDialog &) = delete;

    // Returns false if the user cancels.
    bool run(__VN_LclMap *texture, const std::string &file)
    {
        VN_dialogDraw(dialog);
        for (;;) {
            const int item = VN_dialogGetEvent(dialog);
            if (item <= 0)
                continue;
            // Takes over numbers that the user has typed before the item acts, so OK and SAVE use
            // them as well.
            bind(texture);
            if (item == OK || item == CANCEL)
                return item == OK;
            if (item == INFORMATION) {
                VN_dialPictureInfo(file.c_str());
            } else if (item == SAVE) {
                save();
            } else {
                const vn_DialogDrawing drawing(dialog);
                handle(item);
            }
            // The item may have changed the crop and the numbers shown for it; this passes them on
            // to the texture.
            bind(texture);
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        }
    }

  private:
    const VN_Scroll &boxOf(int item) const { return dialog->item(item); }

    // Returns the area of an item inside its frame, in the window's coordinates.
    VN_Irect inside(int item) const
    {
        // Leaves out one pixel at each side for the frame. An item from 110 to 209 in a dialog
        // that starts at 100 gives 11 to 108.
        const VN_Scroll &area = boxOf(item);
        return {area.x1 - dialog->x1 + 1, area.x2 - dialog->x1 - 1, area.y1 - dialog->y1 + 1,
                area.y2 - dialog->y1 - 1};
    }

    void bind(__VN_LclMap *texture)
    {
        const vn_DialogDrawing drawing(dialog);
        vn_bindCrop(&view, texture, dialog, /*redraw=*/1, /*inCropDialog=*/1);
    }

    // ---- The visible part

    void showPartAt(int x, int y)
    {
        // A picture smaller than the view is visible as a whole; the limits below then leave 0 as
        // the one possible position.
        const int width = std::min(int(view.viewWidth), int(view.picture->width)),
                  height = std::min(int(view.viewHeight), int(view.picture->height));
        x = std::clamp(x, 0, view.picture->width - width);
        y = std::clamp(y, 0, view.picture->height - height);
        // The navigator's crop is the one record of the visible part. Both scroll bars and the
        // navigator's box follow from it, so it has to change together with the part that the view
        // shows.
        navigator.crop = {x, x + width - 1, y, y + height - 1};
        vn_cropShowPart(&view, navigator.crop);
    }

    void centre()
    {
        // Puts the middle of the crop into the middle of the view: a crop from 100 to 299 in a
        // view of 300 pixels starts the visible part at 50, with 50 pixels to spare on both sides.
        // Near the picture's edge, showPartAt() shifts it back inside.
        showPartAt((view.crop.xmin + view.crop.xmax - view.viewWidth + 1) / 2,
                   (view.crop.ymin + view.crop.ymax - view.viewHeight + 1) / 2);
    }

    void showMode()
    {
        const bool isActual = view.viewMode == VN_CROPVIEW_ACTUAL,
                   isCropped = view.viewMode == VN_CROPVIEW_CROPPED;
        VN_setStateItem(dialog, WHOLE, !isActual && !isCropped);
        VN_setStateItem(dialog, CROPPED, isCropped);
        VN_setStateItem(dialog, ACTUAL, isActual);
        for (const int item : {X_MIN, X_MAX, Y_MIN, Y_MAX, RESET})
            VN_setStateGhost(dialog, item, isCropped);
        // Reads the visible part, so it must be up to date before this call.
        const bool scrollsX = isActual && bar(HORIZONTAL).isUseful(),
                   scrollsY = isActual && bar(VERTICAL).isUseful();
        VN_setStateGhost(dialog, HORIZONTAL, !scrollsX);
        VN_setStateGhost(dialog, VERTICAL, !scrollsY);
        VN_setStateGhost(dialog, NAVIGATOR, !scrollsX && !scrollsY);
    }

    void draw()
    {
        vn_cropViewDraw(&view, /*handles=*/1);
        vn_cropViewDraw(&navigator, /*handles=*/0);
        // Outside the actual size the view isn't limited to a part that the box could mark.
        if (view.viewMode != VN_CROPVIEW_ACTUAL)
            vn_cropViewBoxOff(&navigator);
        drawBar(HORIZONTAL);
        drawBar(VERTICAL);
    }

    void redraw()
    {
        const vn_DialogDrawing drawing(dialog);
        draw();
        // Sends the buffered drawing at once, so the picture keeps up with the pointer while a
        // button is held.
        gl::gflush();
    }

    // ---- Scroll bars

    Bar bar(int item) const
    {
        const VN_Scroll &area = boxOf(item);
        const VN_Irect &visible = navigator.crop;
        // The bar's thickness serves as the length of an arrow, which makes the arrow fields
        // square.
        return item == HORIZONTAL
                   ? Bar{area.x1,      area.x2,     area.y2 - area.y1 + 1, view.picture->width,
                         visible.xmin, visible.xmax}
                   : Bar{area.y1,      area.y2,     area.x2 - area.x1 + 1, view.picture->height,
                         visible.ymin, visible.ymax};
    }

    void drawBar(int item) const
    {
        const VN_Scroll &area = boxOf(item);
        const Bar shape = bar(item);
        const bool isFlat = item == HORIZONTAL;
        const auto box = [&](int colour, int from, int to, int margin) {
            if (isFlat)
                vn_dialogFill(colour, from + margin, area.y1 + margin, to - margin, area.y2 - margin);
            else
                vn_dialogFill(colour, area.x1 + margin, from + margin, area.x2 - margin, to - margin);
        };
        // tip: position of the arrow's tip; back: of the two opposite corners
        const auto arrow = [&](int tip, int back) {
            const int across = (isFlat ? area.y1 : area.x1) + shape.side / 2, half = shape.side / 3;
            if (isFlat)
                vn_dialogTriangle(tip, across, back, across - half, back, across + half);
            else
                vn_dialogTriangle(across, tip, across - half, back, across + half, back);
        };
        // The light area is one pixel smaller at each side, so the dark one remains as a frame.
        // The thumb below is drawn in the same way.
        box(VN_dialogDark, shape.start, shape.end, 0);
        box(VN_dialogLight, shape.start, shape.end, 1);
        vn_dialogColour(VN_dialogDark);
        arrow(shape.start + 4, shape.start + shape.side - 4);
        arrow(shape.end - 4, shape.end - shape.side + 4);
        if (view.viewMode == VN_CROPVIEW_ACTUAL && shape.isUseful()) {
            box(VN_dialogDark, shape.thumbStart(), shape.thumbEnd(), 1);
            box(VN_dialogGray, shape.thumbStart(), shape.thumbEnd(), 2);
        }
    }

    void scrollTo(int item, int first)
    {
        // Passes the other axis its present position, so just one moves. Positions beyond the
        // picture are allowed here, as showPartAt() limits them.
        item == HORIZONTAL ? showPartAt(first, navigator.crop.ymin) : showPartAt(navigator.crop.xmin, first);
        redraw();
    }

    static int pointer(int item) { return gl::getvaluator(item == HORIZONTAL ? gl::MOUSEX : gl::MOUSEY); }

    void scroll(int item)
    {
        constexpr int step = 6;
        const int from = pointer(item);
        // The state when the button went down. Dragging the thumb measures from it, so rounding
        // doesn't add up over many small moves.
        const Bar pressed = bar(item);
        const int distance = from < pressed.start + pressed.side ? -step
                             : from > pressed.end - pressed.side ? step
                                                                 : 0;
        if (distance != 0) {
            // Steps at least once, even if the button is already up. The position is read anew for
            // each step because the last one changed it.
            do {
                scrollTo(item, bar(item).first + distance);
                vn_waitToRepeat();
            } while (vn_buttonHeld());
        } else if (from < pressed.thumbStart()) {
            // Brings the near end of the thumb to the pointer: with the thumb at 160 and 5 picture
            // pixels to one of the trough, a press at 140 moves the part from 200 to 100.
            scrollTo(item, pressed.first - pressed.pixelsFor(pressed.thumbStart() - from));
        } else if (from > pressed.thumbEnd()) {
            scrollTo(item, pressed.first + pressed.pixelsFor(from - pressed.thumbEnd()));
        } else {
            for (int last = from; vn_buttonHeld(); gl::gsync())
                if (const int position = pointer(item); position != last)
                    scrollTo(item, pressed.first + pressed.pixelsFor((last = position) - from));
        }
    }

    // ---- Events

    void handle(int item)
    {
        const bool isActual = view.viewMode == VN_CROPVIEW_ACTUAL;
        switch (item) {
        case VIEW:
            // The cropped picture has no box to drag. `fromTop` isn't used, since run() binds the
            // texture afterwards.
            if (VN_Irect fromTop; view.viewMode != VN_CROPVIEW_CROPPED)
                vn_cropViewEventHandler(&view, &fromTop, dialog, /*inCropDialog=*/1);
            return;
        case NAVIGATOR:
            // The box has moved in the navigator; its lower left corner becomes the start of the
            // part in the large view.
            if (isActual && vn_cropMoveBox(&navigator))
                showPartAt(navigator.crop.xmin, navigator.crop.ymin);
            return;
        case HORIZONTAL:
        case VERTICAL:
            if (isActual && bar(item).isUseful())
                scroll(item);
            return;
        case RESET:
            vn_cropViewResetCrop(&view);
            // At actual size the crop becomes the visible part instead of the whole picture, so
            // its edges lie within the view and can be dragged.
            if (isActual)
                view.crop = navigator.crop;
            // Has to happen before run() binds again: that reads the numbers in the dialog and
            // would bring back the former crop.
            return vn_cropShowNumbers(view, dialog, /*isCropDialog=*/true);
        case WHOLE:
        case CROPPED:
        case ACTUAL:
            vn_cropViewBoxOff(&view);
            view.viewMode = item == WHOLE     ? VN_CROPVIEW_WHOLE
                            : item == CROPPED ? VN_CROPVIEW_CROPPED
                                              : VN_CROPVIEW_ACTUAL;
            // Before showMode(), which decides by the visible part whether the scroll bars are of
            // use.
            centre();
            return showMode();
        case LIGHT:
        case DARK:
            vn_chooseRadio(dialog, std::initializer_list<int>{LIGHT, DARK}, item);
            vn_cropColor = item == LIGHT ? VN_dialogLight : VN_dialogDark;
            return;
        default:
            return;
        }
    }

    void save() const
    {
        const auto file = vn_chooseElementPlace(chapters::pictures, "pic", "Cropped_picture");
        if (!file)
            return;
        VN_cursorChange(VN_CURSOR_BUSY);
        const ReplaceOthersFiles also; // the user has agreed
        // Cut from the picture itself, so the file has its full resolution, without mirroring or
        // exchanged axes. The copy belongs to this function.
        VN_PictureRGBA *cropped = VN_cropPic(view.picture, view.crop);
        if (!cropped || !VN_pictureRGBAWrite(file->path.c_str(), cropped, file->name.c_str()))
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot save file %s", file->path.c_str());
        VN_pictureDisposeRGBA(&cropped);
        VN_cursorChange(VN_CURSOR_NORMAL);
    }

    static inline CropDialog *shown;
    VN_CropView &view;
    VN_CropView navigator = {}; // its crop is the visible part of `view`
    __VN_Dialog *const dialog;
    // Initialised from `view`, so these must be declared after it.
    const VN_Irect area;
    const int scaleX, scaleY;
    const VN_CropViewMode mode;
};
} // namespace

void vn_cropDialog(VN_CropView *view, __VN_Dialog *editor, __VN_LclMap *texture)
{
    if (!view->picture)
        return;
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    const VN_Irect former = view->crop;
    bool isAccepted = false;
    try {
        // The temporary object ends with this statement and thereby returns the view to the editor
        // while the dialog is still open. If NoInput ends the loop, this happens too, and the
        // result counts as cancelled.
        isAccepted = CropDialog(view, dialog).run(texture, vn_typedText(editor, FILE_OF_EDITOR));
    } catch (const gl::NoInput &) { // no further input can come
    }
    VN_dialogClose(dialog);
    if (!isAccepted)
        view->crop = former;
    // Must come before vn_bindCrop(), which takes the crop from the editor's number fields and
    // would otherwise read the old ones.
    vn_cropShowNumbers(*view, editor, /*isCropDialog=*/false);
    vn_bindCrop(view, texture, editor);
}
