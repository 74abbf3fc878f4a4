// The colour reduction shows a picture, its palette, and beside them the picture with the colours of this palette.
// Sequences of pictures can be reduced, too.

#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/database/painted_files.h"
#include "core/dialog/field.h"
#include "core/picture/picture.h"
#include "core/picture/reduce_colours.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/frame_file.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/colour_reduction.h"
#include "draw/interface_colours.h"
#include "editor/palette/palette_editor.h"
#include "editor/palette/palette_parameters.h"
#include "editor/palette/picture_files.h"
#include "editor/palette/reduction_dialog.h"
#include "editor/palette/shown_progress.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::colour_reduction::Item;

// Connects the roles that vn_PaletteEditor works with to the items of this dialog. Items that
// aren't listed, such as LOAD, SAVE and ALPHA, are dealt with in ReductionDialog::handle().
constexpr vn_PaletteItems items =
    vn_paletteItems<dialogs::colour_reduction::Item>({{VN_PAL_GRID, GRID},
                                                      {VN_PAL_OPERATIONS, OPERATIONS},
                                                      {VN_PAL_FOLLOW, FOLLOW},
                                                      {VN_PAL_LOAD, LOAD_PALETTE},
                                                      {VN_PAL_SAVE, SAVE_PALETTE},
                                                      {VN_PAL_MODEL, MODEL},
                                                      {VN_PAL_FIELDS, CHANNELS, 4},
                                                      {VN_PAL_USE, USE_COUNTS, 7},
                                                      {VN_PAL_SIZE, SIZE}});

// Holds together the original in RGBA, the palette and reduced picture in `work`, and the palette
// editor, which runs the event loop and calls back through the functions set in the constructor.
// The reduced picture has one palette index for each pixel of the original, in the same order, so
// both views share one zoom and pan. Whatever replaces the original must therefore drop the
// reduced picture, as load() does. The object owns `original`, but `work` belongs to the caller.
class ReductionDialog
{
  public:
    ReductionDialog(__VN_Dialog *opened, vn_PaletteWork &palette)
        : dialog(opened), work(palette), editor(opened, items, palette)
    {
        // With SEQUENCE on, files are reduced and written one after the other, and the picture in
        // the dialog stays as it is.
        editor.applyToPicture = [this](bool dithers) {
            return vn_itemIsOn(dialog, SEQUENCE) ? reduceAll(dithers) : apply(dithers);
        };
        editor.reducePicture = [this] { return original && vn_makePalette(work, *original, usesAlpha()); };
        // pick() calls this too: a new colour for an entry changes the look of the result although
        // its pixels keep their indices.
        editor.pictureChanged = [this] {
            const vn_DialogDrawing drawing(dialog);
            drawResult();
        };
        editor.beforeWait = [this] { handleHeldKeys(); };
        for (const int item : {LOADED, SAVED})
            VN_setItemTitle(dialog, item, "");
        VN_setStateItem(dialog, SEQUENCE, /*state=*/0);
        vn_chooseRadio(dialog, palettes, NEW_EACH);
        for (const auto &[item, text] : {std::pair(FIRST_FRAME, "1"), {LAST_FRAME, "100"}, {STEP, "1"}})
            VN_setTexed(dialog, item, text);
        // The hook captures nothing and finds the object through this static pointer, so just one
        // ReductionDialog can be in use at a time.
        shown = this;
        dialog->changeHook = [](__VN_Dialog *) {
            shown->drawOriginal();
            shown->drawResult();
            shown->editor.draw();
            return 1;
        };
    }
    ~ReductionDialog()
    {
        // VN_colReductDialog() closes the dialog after this object is gone, so the hook must not
        // be left behind to use it.
        dialog->changeHook = nullptr;
        VN_pictureDisposeRGBA(&original);
    }
    ReductionDialog(const ReductionDialog &) = delete;

    void run()
    {
        // handle() changes the data and doesn't call showState() itself; the titles and greyed
        // items depend on the callback given here.
        editor.run(
            {CLOSE}, [this] { showState(); },
            [this](const VN_Event &event) { handle(event.code, event.value); });
    }

  private:
    // Radio buttons for the palette of a sequence. One is chosen from the start, so reduceAll()
    // uses the current palette when neither NEW_EACH nor BEST is on.
    static constexpr std::initializer_list<int> palettes = {NEW_EACH, AS_IT_IS, BEST};

    bool hasResult() const { return !work.picture.pixels.empty(); }
    bool usesAlpha() const { return vn_itemIsOn(dialog, ALPHA); }

    void showState() const
    {
        const vn_Palette &palette = work.palette;
        const auto title = [this](int item, const char *format, auto... numbers) {
            char text[120];
            // A title that is too long is cut. Numbers without a place in the format are ignored,
            // which lets the title without a result share the call further down.
            snprintf(text, sizeof text, format, numbers...);
            VN_setItemTitle(dialog, item, text);
        };
        title(PALETTE_TITLE, "Palette (%d entries, %d bits)", palette.size(), palette.bits);
        if (original)
            title(ORIGINAL_TITLE, "Original (%d by %d, %d colours)", int(original->width),
                  int(original->height), nbColours);
        const auto isUsed = [](const vn_PaletteEntry &entry) { return entry.useCount > 0; };
        title(RESULT_TITLE, hasResult() ? "Resulting Picture (using %d entries)" : "Resulting Picture",
              int(std::ranges::count_if(palette.entries, isUsed)));

        const auto grey = [this](std::initializer_list<int> greyed, bool isGrey) {
            for (const int item : greyed)
                VN_setStateGhost(dialog, item, isGrey);
        };
        // handle() uses `original` for ALPHA and work.picture for SAVE without a check of its own,
        // so it relies on these two calls.
        grey({ORIGINAL, SEQUENCE, ALPHA}, !original);
        grey({RESULT, SAVE}, !hasResult());
        grey({SEQUENCE_LABEL, NEW_EACH, AS_IT_IS, FIRST_LABEL, FIRST_FRAME, FIRST_ARROWS, LAST_LABEL,
              LAST_FRAME, LAST_ARROWS, STEP_LABEL, STEP, STEP_ARROWS, BEST},
             !vn_itemIsOn(dialog, SEQUENCE));
        grey({UNDO}, !VN_isUndo(work.steps()));
        grey({REDO}, !VN_isRedo(work.steps()));
    }

    // ---- The views: both show the same part at the same size

    VN_Irect inside(int item) const
    {
        // Leaves out a frame of one pixel on each side. Both ends belong to the view: an item from
        // 10 to 111 gives 11 to 110, which is 110 - 11 + 1 = 100 pixels.
        const VN_Scroll &area = dialog->item(item);
        return {area.x1 + 1, area.x2 - 1, area.y1 + 1, area.y2 - 1};
    }

    // Centres a small picture; a large one fills the view.
    void place(int x, int y)
    {
        const VN_Irect view = inside(ORIGINAL);
        // Returns the first picture pixel of the view, negative if there is a margin. A view of
        // 300 screen pixels at zoom 2 has room for 150 picture pixels: a picture 100 wide starts
        // at (100 - 150) / 2 = -25, and one 400 wide may start anywhere from 0 to 250.
        const auto fit = [this](int start, int room, int size) {
            const int visible = room / zoom;
            return visible >= size ? (size - visible) / 2 : std::clamp(start, 0, size - visible);
        };
        panX = fit(x, view.xmax - view.xmin + 1, original->width);
        panY = fit(y, view.ymax - view.ymin + 1, original->height);
    }

    // Paints one view with the colours that colourAt returns for an index into the original's
    // pixels. `original` must not be null even for the result, as its size determines the index
    // and the part that is drawn.
    template <class Colour>
    void drawView(int item, Colour colourAt) const
    {
        const VN_Irect view = inside(item);
        // Clears the margins around a small picture. vn_dialogFill gets the item's coordinates as
        // they are, while the gl calls below get them relative to dialog->x1 and dialog->y1.
        vn_dialogFill(VN_dialogGray, view.xmin, view.ymin, view.xmax, view.ymax);
        const int seenX = (view.xmax - view.xmin + 1) / zoom, seenY = (view.ymax - view.ymin + 1) / zoom;
        // Takes one more column and row than fit as a whole, since zoom may not divide the view:
        // 300 screen pixels at zoom 7 hold 42 picture pixels and 6 screen pixels of the next.
        const int x0 = std::max(panX, 0), x1 = std::min(panX + seenX + 1, int(original->width)),
                  y0 = std::max(panY, 0), y1 = std::min(panY + seenY + 1, int(original->height));
        std::vector<uint32_t> pixels;
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x)
                pixels.push_back(colourAt(size_t(y) * size_t(original->width) + size_t(x)));
        // The margin appears here: with panX = -25, x0 is 0, and at zoom 2 the picture begins (0 +
        // 25) * 2 = 50 screen pixels from the edge.
        const int left = view.xmin - dialog->x1 + (x0 - panX) * zoom,
                  low = view.ymin - dialog->y1 + (y0 - panY) * zoom;
        short former[4]; // the last column and row may be visible only in part
        gl::getscrmask(&former[0], &former[1], &former[2], &former[3]);
        // Keeps the cut column and row from running over the frame and the items beside it. The
        // former mask has to come back for whatever is drawn next.
        gl::scrmask(view.xmin - dialog->x1, view.xmax - dialog->x1, view.ymin - dialog->y1,
                    view.ymax - dialog->y1);
        // rectzoom enlarges what lrectwrite draws, so the rectangle is given in picture pixels.
        // The factor stays in force until it is changed, hence the return to 1.
        gl::rectzoom(float(zoom), float(zoom));
        gl::lrectwrite(left, low, left + x1 - x0 - 1, low + y1 - y0 - 1, pixels.data());
        gl::rectzoom(1, 1);
        gl::scrmask(former[0], former[1], former[2], former[3]);
    }

    void drawOriginal() const
    {
        if (original)
            drawView(ORIGINAL, [this](size_t i) { return original->pixels[i]; });
    }

    void drawResult() const
    {
        if (original && hasResult())
            drawView(RESULT, [this](size_t i) { return work.palette.shown(work.picture.pixels[i]); });
    }

    void redraw() const
    {
        // Serves the loops that run while a button or key is held; gflush sends the drawing off at
        // once, so the pictures follow the pointer.
        const vn_DialogDrawing drawing(dialog);
        drawOriginal();
        drawResult();
        gl::gflush();
    }

    void showWhole()
    {
        const VN_Irect view = inside(ORIGINAL);
        zoom = 1;
        // Asks for the middle of the picture. At zoom 1 a picture larger than the view still shows
        // only in part; for a smaller one place() ignores these numbers and centres it.
        place((original->width - view.xmax + view.xmin) / 2, (original->height - view.ymax + view.ymin) / 2);
    }

    std::pair<int, int> pixelAt(int item) const
    {
        const VN_Irect view = inside(item);
        // Reverses the placing in drawView(): at zoom 4 with panX = 10, a pointer 22 screen pixels
        // from the left edge is on pixel 22 / 4 + 10 = 15. The result can lie outside the picture,
        // so a caller that reads pixels must check it.
        const auto pixelAt = [this](int coordinate, int start) { return (coordinate - start) / zoom; };
        return {pixelAt(gl::getvaluator(VN_coordx), view.xmin) + panX,
                pixelAt(gl::getvaluator(VN_coordy), view.ymin) + panY};
    }

    // While the zoom key is held, the left button moves the pictures, the middle one enlarges and the right one reduces
    // them.
    void moveOrZoom(int item, int device)
    {
        // The pixel grabbed at the start. Dragging shifts the pan by the distance from the pixel
        // now under the pointer to this one, which brings it back under the pointer until place()
        // stops at an edge.
        const auto [startX, startY] = pixelAt(item);
        do {
            const auto [x, y] = pixelAt(item);
            if (device == VN_buttonLeft) {
                place(panX + startX - x, panY + startY - y);
            } else {
                const int former = zoom;
                zoom = std::clamp(zoom + (device == VN_buttonMiddle ? 1 : -1), 1, 32);
                // Keeps the pixel under the pointer where it is. With x = 50 and panX = 10, going
                // from zoom 1 to 2 gives 50 - 40 * 1 / 2 = 30: pixel 50 was (50 - 10) * 1 = 40
                // screen pixels from the edge and is now (50 - 30) * 2 = 40.
                place(x - (x - panX) * former / zoom, y - (y - panY) * former / zoom);
                vn_waitToRepeat();
            }
            redraw();
        } while (vn_stillHeld(device));
    }

    // Picks a colour from the original or an entry from the result. The left button sets the foreground, the others the
    // background.
    void pick(int item, int device)
    {
        // The palette before the button went down, so that a whole drag over the original becomes
        // a single step for undo.
        const vn_Palette former = work.palette;
        const bool isForeground = device == VN_buttonLeft;
        do {
            const auto [x, y] = pixelAt(item);
            // The pointer may leave the picture during a drag. `continue` goes on to the loop's
            // condition, so the loop still ends when the button is released.
            if (x < 0 || y < 0 || x >= original->width || y >= original->height)
                continue;
            const size_t pixelIndex = size_t(y) * size_t(original->width) + size_t(x);
            const int entry = isForeground ? work.palette.foreground : work.palette.background;
            if (item == RESULT) {
                editor.pick(work.picture.pixels[pixelIndex], isForeground);
            } else if (vn_PaletteEntry &changed = work.palette.entries[size_t(entry)]; !changed.isLocked) {
                // Channel 0 is in the lowest byte: a pixel 0x80402010 gives 0x10, 0x20, 0x40 and
                // 0x80 in this order. They have 8 bits, the palette possibly another number, so
                // they are rescaled.
                for (size_t i = 0; i < 4; ++i)
                    changed.channels[i] = uint8_t(vn_rescaled(
                        int(original->pixels[pixelIndex] >> (8 * i) & 255), 8, work.palette.bits));
                editor.pictureChanged();
            }
            vn_PaletteEditor::redrawColours();
        } while (vn_stillHeld(device));
        // Picks from the result don't change a colour here, so they leave no step.
        if (item == ORIGINAL)
            work.remember(former);
    }

    // Handles held keys while the dialog waits for events.
    void handleHeldKeys()
    {
        if (VN_isSupraModeValid(VN_KEYMODE_FRAME) && original) {
            showWhole();
            redraw();
        }
        editor.undoWhileHeld([this](bool isRedo) {
            isRedo ? VN_gamesRedo(work.steps()) : VN_gamesUndo(work.steps());
            // A step can change both palette and picture, so the editor, the titles with the
            // greyed items, and the dialog are all brought up to date while the key is still held.
            editor.show();
            showState();
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        });
    }

    // ---- Commands

    void handle(int item, int device)
    {
        switch (item) {
        case ORIGINAL:
        case RESULT:
            if (original && (item == ORIGINAL || hasResult()))
                VN_isSupraModeValid(VN_KEYMODE_ZOOM) ? moveOrZoom(item, device) : pick(item, device);
            return;
        case LOAD:
            return load();
        case SAVE:
            return save();
        case SEQUENCE:
            vn_flipItem(dialog, item);
            return;
        case ALPHA:
            vn_flipItem(dialog, item);
            // The count depends on whether alpha is used, so it has to be found again after each
            // flip.
            nbColours = vn_colourCountOf(*original, usesAlpha());
            return;
        case UNDO:
            return VN_gamesUndo(work.steps());
        case REDO:
            return VN_gamesRedo(work.steps());
        default:
            if (std::ranges::count(palettes, item))
                vn_chooseRadio(dialog, palettes, item);
        }
    }

    // Shows the path. If it is too long, shows only its end with the file name.
    void showPath(int item, const std::string &path) const
    {
        const VN_Scroll &area = dialog->item(item);
        std::vector<char> shortened(path.size() + 1);
        // The number of characters that fit the item, but at most the length of the path. The
        // buffer above therefore has space for the text and its final zero.
        const int room = std::min((area.x2 - area.x1) / VN_texwidth, int(path.size()));
        VN_setItemTitle(dialog, item, VN_strAbbreviatePath(path.c_str(), shortened.data(), room));
    }

    void load()
    {
        const std::string path = vn_askPicturePath("", "Load a picture", /*writes=*/false);
        // An empty path and a cancelled choice both become -1, so one test ends the command.
        const int number = path.empty() ? -1 : vn_askImage(path);
        if (number < 0)
            return;
        vn_notePictureFile(path);
        VN_PictureRGBA *read = vn_loadPicture(path, number);
        if (!read)
            return vn_printMessage(VN_SEVERITY_ERROR, "%s can't be read", path.c_str());
        // The former picture goes only after the new one has been read, so a failed load keeps it
        // and its result.
        VN_pictureDisposeRGBA(&original);
        original = read;
        loaded = path;
        image = number;
        // The indices belong to the former picture, and drawView() would read them with the size
        // of the new one. The use counts must follow, as showState() derives the number of used
        // entries from them.
        work.picture = {};
        work.countPixels();
        VN_filterColindUndos(work.steps());
        nbColours = vn_colourCountOf(*original, usesAlpha());
        showWhole();
        VN_displayStatus("");
        showPath(LOADED, path);
        VN_setItemTitle(dialog, SAVED, "");
    }

    void save()
    {
        const std::string path = vn_askPicturePath("reduced.pic", "Save the result", /*writes=*/true);
        if (path.empty())
            return;
        if (!vn_saveIndexedPicture(path, work.picture, work.palette))
            return VN_dialogRequest("Error: Image file not written", path.c_str(),
                                    "Its suffix must name a format", "Ok");
        vn_notePictureFile(path);
        showPath(SAVED, path);
    }

    // ---- Reductions

    bool apply(bool dithers)
    {
        // The mapping goes to a local picture, so the former result survives if the user stops.
        // The inner block closes the progress window before the result is stored.
        vn_IndexedPicture mapped;
        {
            vn_ShownProgress progress("Applying current palette (press ESC to stop)");
            if (!original || !vn_mapToPalette(*original, work.palette, dithers, usesAlpha(), &mapped,
                                              progress.callbackFor("Reducing source image...")))
                return false;
        }
        return work.edit([&] { work.picture = std::move(mapped); });
    }

    std::vector<int> frames() const
    {
        constexpr size_t maxFrames = 100000; // more must be a typing error
        // The range may be typed backwards, and the step may be negative or 0: 10, 1 and -3 give
        // the frames 1, 4, 7 and 10, and a step of 0 counts as 1.
        const auto [first, last] =
            std::minmax({VN_getTexedLong(dialog, FIRST_FRAME), VN_getTexedLong(dialog, LAST_FRAME)});
        const int64_t step = std::max<int64_t>(std::abs(int64_t{VN_getTexedLong(dialog, STEP)}), 1);
        std::vector<int> numbers;
        // Counts in 64 bits, as an int close to its limit would overflow when the step is added,
        // before the comparison could end the loop.
        for (int64_t frame = first; frame <= last && numbers.size() < maxFrames; frame += step)
            numbers.push_back(int(frame));
        return numbers;
    }

    // Returns the frames that can be read, or none if the user doesn't want to leave out the others.
    std::vector<int> readable(std::vector<int> wanted) const
    {
        // Removes the numbers from this function's own copy; reduceAll() keeps the full list for
        // its report.
        const size_t nbMissing = std::erase_if(wanted, [this](int frame) {
            return access(vn_frameFile(vn_framePath(loaded, frame)).c_str(), R_OK) != 0;
        });
        const std::string question =
            "There are " + std::to_string(nbMissing) + " unreadable file(s) in the sequence.";
        const bool isWanted =
            nbMissing == 0 || VN_dialogRequest2(question.c_str(), "They will be skipped.",
                                                "Do you still want to proceed ?", "Yes", "No") == 0;
        return isWanted ? std::move(wanted) : std::vector<int>();
    }

    // Reduces all pictures: each with its own palette, or all with a common one, either the current palette or the best
    // for all.
    bool reduceAll(bool dithers)
    {
        const std::string target = vn_askPicturePath("reduced.pic", "Save the sequence", /*writes=*/true);
        // Starting values for the question about the palette. With AS_IT_IS there is no question,
        // since the current palette is used unchanged.
        vn_PaletteParameters chosen = {work.palette.size(), work.palette.bits, VN_AVERAGE_PIXEL};
        if (target.empty() || !vn_canSave(target) ||
            (!vn_itemIsOn(dialog, AS_IT_IS) && !vn_askPaletteParameters(&chosen, /*isFixed=*/false)))
            return false;
        const std::vector<int> wanted = frames(), readableFrames = readable(wanted);
        if (readableFrames.empty())
            return false;

        constexpr const char *title = "Computing sequence...(press ESC to stop)";
        // Optional because mayWrite() closes the window for its question and opens another.
        // eachFrame() takes it by reference and so goes on with the new one.
        std::optional<vn_ShownProgress> progress(title);
        // A copy, so a sequence leaves the palette in the editor as it is.
        vn_Palette palette = work.palette;
        // The best common palette needs a pass of its own over the frames before the first one can
        // be reduced. Damaged frames are passed over here and counted as errors in the second
        // pass.
        if (vn_itemIsOn(dialog, BEST)) {
            vn_ColourCount count(chosen.bits, usesAlpha());
            if (!eachFrame(
                    readableFrames, progress, "Computing best palette...",
                    [&](int, const VN_PictureRGBA *picture) { return !picture || count.add(*picture); }))
                return false;
            // If nothing was counted, the current palette remains.
            if (count.size() > 0)
                palette = count.palette(chosen.colours, chosen.kind);
            vn_keepLockedEntries(&palette, work.palette);
        }

        int nbSaved = 0, nbErrors = 0;
        bool replaces = false; // overwrites files without asking
        const auto mayWrite = [&](const std::string &path) {
            if (replaces || access(path.c_str(), F_OK) != 0)
                return true;
            progress.reset();
            enum { YES, NO, ALL };
            const int answer = vn_dialogAskLoss("The file named:", path.c_str(),
                                                "already exists.  Overwrite ?", "Yes", "No", "All");
            // Must be open again whatever the answer is, as eachFrame() uses it for the next
            // frame.
            progress.emplace(title);
            replaces = answer == ALL;
            return answer == YES || answer == ALL;
        };
        // The returned value isn't needed: after a stop, the files written so far remain and the
        // report counts them. Inside, returning true after a damaged or refused frame skips just
        // that frame.
        eachFrame(readableFrames, progress, "Now reducing", [&](int frame, const VN_PictureRGBA *picture) {
            if (!picture) {
                ++nbErrors;
                return true;
            }
            const std::string path = vn_framePath(target, frame);
            if (!mayWrite(path))
                return true;
            if (vn_itemIsOn(dialog, NEW_EACH)) {
                vn_ColourCount count(chosen.bits, usesAlpha());
                count.add(*picture);
                palette = count.palette(chosen.colours, chosen.kind);
            }
            vn_IndexedPicture mapped;
            vn_mapToPalette(*picture, palette, dithers, usesAlpha(), &mapped);
            ++(vn_saveIndexedPicture(path, mapped, palette) ? nbSaved : nbErrors);
            return true;
        });
        progress.reset();
        // A file that the user refuses to overwrite is in none of the counts but the wanted ones:
        // with 10 frames, one of them refused, the report says 9 reduced, 10 to do, 0 skipped and
        // 0 errors.
        tellResult(nbSaved, int(wanted.size()), int(wanted.size() - readableFrames.size()), nbErrors);
        return nbSaved > 0;
    }

    static void tellResult(int nbSaved, int nbWanted, int nbSkipped, int nbErrors)
    {
        const auto counted = [](const char *what, int count) { return what + std::to_string(count); };
        const std::string report = nbSaved == nbWanted
                                       ? counted("Reduced: all ", nbSaved) + " images"
                                       : counted("Reduced: ", nbSaved) + counted(", To do: ", nbWanted) +
                                             counted(", Skipped: ", nbSkipped) +
                                             counted(", Errors: ", nbErrors) + ".";
        VN_dialogRequest("Sequence reduction finished.", report.c_str(), "", "Ok");
    }

    // Calls work(frame, picture) for each picture, with null for damaged ones. Returns false if the user or `work`
    // stops it.
    template <class Work>
    bool eachFrame(const std::vector<int> &numbers, std::optional<vn_ShownProgress> &progress,
                   const char *label, Work work) const
    {
        for (size_t i = 0; i < numbers.size(); ++i) {
            // The share of frames already done, for three frames 0, 33 and 66. Escape is noticed
            // here, before the next picture is loaded.
            if (!progress->callbackFor(label)(int(100 * i / numbers.size())))
                return false;
            VN_PictureRGBA *picture = vn_loadPicture(vn_frameFile(vn_framePath(loaded, numbers[i])), image);
            // The picture is disposed of right after this call, so `work` must not keep the
            // pointer.
            const bool goesOn = work(numbers[i], picture);
            VN_pictureDisposeRGBA(&picture);
            if (!goesOn)
                return false;
        }
        return true;
    }

    static inline ReductionDialog *shown;
    __VN_Dialog *const dialog;
    vn_PaletteWork &work; // contains the reduced picture
    vn_PaletteEditor editor;
    VN_PictureRGBA *original = nullptr;
    // readable() and eachFrame() derive the file names of a sequence from this path.
    std::string loaded;
    int image = 0; // number of the image in that file
    // panX and panY are the picture pixel where the view begins, negative if a margin surrounds
    // the picture.
    int nbColours = 0, zoom = 1, panX = 0, panY = 0;
};
} // namespace

int VN_colReductDialog()
{
    static vn_PaletteWork &work = *new vn_PaletteWork; // the palette outlives the dialog
    if (work.palette.entries.empty())
        work.palette = vn_defaultPalette();
    // Lives until the function returns, so it covers the opening as well as the closing of the
    // dialog.
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    try {
        // The temporary object is destroyed at the end of this statement, or by the exception, and
        // thus takes its hook away before the dialog is closed.
        ReductionDialog(dialog, work).run();
    } catch (const gl::NoInput &) { // no further input can come
    }
    VN_dialogClose(dialog);
    // Only the palette is kept for the next call. The reduced picture would have no original then,
    // and a remembered step could bring it back.
    work.picture = {};
    work.forgetSteps();
    return 1;
}
