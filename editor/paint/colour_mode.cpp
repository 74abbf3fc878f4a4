// Switches clips, which are the pictures that can be painted, between all colours, alpha alone, and a palette

#include <utility>

#include "core/dialog/dialog.h"
#include "core/picture/picture.h"
#include "core/picture/reduce_colours.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/dithering.h"
#include "editor/paint/clips.h"
#include "editor/paint/effects.h"
#include "editor/paint/history.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/palette/shown_progress.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- Colour reduction

bool vn_paintDitherChoice()
{
    using enum dialogs::dithering::Item;
    // Kept between calls, so the dialog opens with the option that was chosen last time.
    static bool dithers = true; // the user's last choice
    const auto choose = [](__VN_Dialog *dialog, int item) {
        vn_chooseRadio(dialog, std::initializer_list<int>{DITHERED, PLAIN}, item);
    };
    vn_runDialog(
        DIALOG, [&](__VN_Dialog *dialog) { choose(dialog, dithers ? DITHERED : PLAIN); }, choose,
        [](__VN_Dialog *dialog) {
            // After ESC the radio buttons are not read, and the function returns the earlier
            // choice.
            if (!vn_dialogEscaped)
                dithers = vn_itemIsOn(dialog, DITHERED);
        });
    return dithers;
}

// Maps the picture to the palette and puts the result in *reduced. Callers take false as a stop
// and drop everything, so they pass a local picture and move it into the clip only after success.
bool vn_paintReduce(const vn_PaintPicture &picture, const vn_Palette &palette, bool dithers,
                    vn_IndexedPicture *reduced)
{
    vn_ShownProgress progress("Reducing the picture (press ESC to stop)");
    return vn_mapToPalette(vn_paintPixels(picture), palette, dithers, /*usesAlpha=*/true, reduced,
                           progress.callbackFor("Reducing its colours..."));
}

// ---- Modes

static void showMode(const vn_PaintClip &clip)
{
    vn_paintNotifyForegroundChanged(/*isDragged=*/false);
    vn_paintViewNewPicture();
    vn_paintClipTexture3D(clip);
    vn_paintElemDraw();
}

// Changes mode and pictures of the clip in one undo step.
static void changeMode(vn_PaintMode mode, vn_PaintPicture picture, vn_PaintPicture unreduced,
                       vn_IndexedPicture indexes)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    // The undo step has to be saved while the clip still holds its old mode and pictures, so this
    // comes before the assignments.
    vn_paintStartRemember(clip.history);
    vn_undoClipChangeSave();
    vn_paintStopRemember(clip.history);
    clip.mode = mode;
    // The parameters are copies, so a caller can pass the clip's own pictures, as reduceClip does
    // with clip.picture for both.
    clip.picture = std::move(picture);
    clip.unreduced = std::move(unreduced);
    clip.colours.picture = std::move(indexes);
    clip.colours.countPixels();
    showMode(clip);
}

// Enters index mode. The present picture is also stored as clip.unreduced, which vn_paintSetMode
// brings back on leaving the mode.
static void reduceClip(const vn_PaintClip &clip)
{
    const vn_Palette &palette = clip.colours.palette;
    if (palette.size() < 2) {
        vn_printMessage(VN_SEVERITY_ERROR, "Color index modes need two colors in the palette.");
        return;
    }
    const bool dithers = vn_paintDitherChoice();
    vn_PaintSession &session = *vn_paintSession;
    vn_IndexedPicture clipboard, indexes;
    // A clipboard that already has indexes keeps them and their own palette.
    const bool hasClipboard = session.clipboard && session.clipboardIndexes.pixels.empty();
    // Both results go into local pictures first, so stopping either reduction leaves clip and
    // clipboard as they were.
    if ((hasClipboard && !vn_paintReduce(session.clipboard, palette, dithers, &clipboard)) ||
        !vn_paintReduce(clip.picture, palette, dithers, &indexes))
        return;
    if (hasClipboard) {
        session.clipboardIndexes = std::move(clipboard);
        // The indexes only make sense with the palette they were mapped to, and that of the clip
        // can be edited later.
        session.clipboardPalette = palette;
    }
    changeMode(VN_PAINT_INDEXES, clip.picture, clip.picture, std::move(indexes));
}

void vn_paintSetMode(vn_PaintMode mode)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    if (mode == clip.mode)
        return;
    if (mode == VN_PAINT_INDEXES)
        return reduceClip(clip);
    // Between RGBA and alpha only, no pixel changes, so the mode is set without an undo step.
    if (clip.mode != VN_PAINT_INDEXES) {
        clip.mode = mode;
        return showMode(clip);
    }
    // Any answer but 1 leaves the clip in index mode. With 1, the picture from before the
    // reduction returns.
    if (VN_dialogRequest2("By switching back to RGBA or ALPHA ONLY you",
                          "will lose changes done in Color Indexed mode.",
                          "(Use CI -> RGB to convert changes to RGBA)", "Cancel", "Ok") == 1)
        changeMode(mode, clip.unreduced, {}, {});
}

// Keeps the picture as painted in index mode, where vn_paintSetMode would restore the unreduced
// one. It therefore needs no question.
void vn_paintToRGBA()
{
    const vn_PaintClip &clip = *vn_paintSession->clip;
    if (clip.mode == VN_PAINT_INDEXES)
        changeMode(VN_PAINT_RGBA, clip.picture, {}, {});
    else
        vn_paintSetMode(VN_PAINT_RGBA);
}

// ---- Painterly effects

void vn_paintApplyEffects()
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    const vn_PaintArea area = vn_paintAllowedArea();
    vn_PaintPicture changed = vn_paintPictureExtract(area);
    if (!changed || !vn_paintEffectsDialog(&changed))
        return;

    // Works on a copy, because the reduction below can still be stopped.
    vn_PaintPicture picture = clip.picture;
    // The bounds of the area are inclusive, while the extracted picture starts at 0: with area.x0
    // = 10, column 12 takes its new colour from column 2.
    for (int y = area.y0; y <= area.y1; ++y)
        for (int x = area.x0; x <= area.x1; ++x)
            picture.at(x, y) =
                vn_paintReplaceChannels(picture.at(x, y), changed.at(x - area.x0, y - area.y0));
    vn_IndexedPicture indexes;
    if (clip.mode == VN_PAINT_INDEXES &&
        !vn_paintReduce(picture, clip.colours.palette, /*dithers=*/false, &indexes))
        return;

    vn_paintStartRemember(clip.history);
    // In index mode the whole picture was reduced again, which can change indexes outside the area
    // too, so all of it is saved.
    vn_undoAreaSave(clip.mode == VN_PAINT_INDEXES ? clip.picture.area() : area);
    clip.picture = std::move(picture);
    if (clip.mode == VN_PAINT_INDEXES) {
        clip.colours.picture = std::move(indexes);
        clip.colours.countPixels();
    }
    vn_paintStopRemember(clip.history);
    showMode(clip);
}
