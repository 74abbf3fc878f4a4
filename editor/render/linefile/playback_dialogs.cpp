// The dialogs that play line files and show their content

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/view.h"
#include "core/render/linefile.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/line_file.h"
#include "dialogs/line_file_information.h"
#include "dialogs/line_file_sequence.h"
#include "editor/render/linefile.h"
#include "editor/render/linefile/playback.h"
#include "editor/render/rgb_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

using Text = std::unique_ptr<char, decltype(&free)>;

// The returned pointer owns the name and releases it with free. It can be null, and both callers
// then stop before they open a dialog.
static Text askForFile(const char *start)
{
    return {VN_getFilename(".lin", start), free};
}

// ---- Playback

namespace
{
using dialogs::line_file::CANCEL; // both dialogs have the same item

// The items of the two dialogs; 0: the dialog has no such item
struct Layout {
    // Both tables below fill these fields by position, and all of them are int, so a field added
    // or moved here has to change in both tables; the compiler can't notice two swapped items.
    int number, play;
    int start, end, step, width;
    int timed, fpsLabel, fps;
    int save, pictureLabel, picture;
    int alpha, alphaLabel, alphaValue;
    int loop, smooth;
    int background, line; // red; the items for green and blue follow in steps of two
};
// The lambda keeps the item names in its own scope, since both dialogs use names such as DIALOG
// and PLAY.
constexpr Layout ofSequence = [] {
    using enum dialogs::line_file_sequence::Item;
    return Layout{DIALOG,      PLAY, START,     END,           STEP,    WIDTH, TIMED,
                  RATE_LABEL,  RATE, SAVE,      PICTURE_LABEL, PICTURE, ALPHA, ALPHA_LABEL,
                  ALPHA_VALUE, LOOP, ANTIALIAS, BACKGROUND,    LINES};
}();
// Frame numbers, timing and looping are 0 here. For these, isOn gives false, showUsable passes
// over them and `number` in read returns its substitute.
constexpr Layout ofFile = [] {
    using enum dialogs::line_file::Item;
    return Layout{DIALOG, PLAY,          0,       0,     0,           WIDTH,       0, 0,         0,
                  SAVE,   PICTURE_LABEL, PICTURE, ALPHA, ALPHA_LABEL, ALPHA_VALUE, 0, ANTIALIAS, BACKGROUND,
                  LINES};
}();

// An object serves for one question: the constructor opens the dialog and ask closes it, so ask
// must be called once and not again. `items` has to stay declared before `dialog`, whose
// initializer needs items.number.
class PlaybackDialog
{
  public:
    explicit PlaybackDialog(bool isSequence)
        : items(isSequence ? ofSequence : ofFile), dialog(VN_dialogOpen(items.number))
    {
    }

    // Returns false if the user cancels.
    bool ask(line_options *options)
    {
        if (!dialog)
            return false;
        VN_dialogDraw(dialog);
        showUsable();
        int item;
        while ((item = VN_dialogGetEvent(dialog)) != CANCEL && item != items.play)
            if (item > 0)
                handle(item);
        // The fields must be read before the dialog is closed. If the user cancels, the options
        // stay as they were.
        if (item == items.play)
            read(options);
        VN_dialogClose(dialog);
        return item == items.play;
    }

  private:
    bool isOn(int item) const
    {
        int state = 0;
        if (item)
            VN_getStateItem(dialog, item, &state);
        return state != 0;
    }

    // Timed playback can skip frames, so it excludes saving them.
    void handle(int item)
    {
        const int switches[] = {items.timed, items.save, items.alpha, items.loop, items.smooth};
        if (std::find(std::begin(switches), std::end(switches), item) == std::end(switches))
            return;
        VN_setStateItem(dialog, item, !isOn(item));
        // Turning on one of the pair turns the other off, but turning one off leaves the other
        // alone, so both can be off. A single file has no timed item, so `other` is 0 for its save
        // item.
        const int other = item == items.timed ? items.save : item == items.save ? items.timed : 0;
        if (other && isOn(item))
            VN_setStateItem(dialog, other, /*state=*/0);
        showUsable();
    }

    void showUsable() const
    {
        const auto setUsable = [this](std::initializer_list<int> group, bool usable) {
            for (const int item : group)
                if (item)
                    VN_setStateGhost(dialog, item, !usable);
        };
        setUsable({items.fpsLabel, items.fps}, isOn(items.timed));
        setUsable({items.pictureLabel, items.picture, items.alpha}, isOn(items.save));
        // The alpha switch keeps its state while saving is off, so both have to be tested.
        setUsable({items.alphaLabel, items.alphaValue}, isOn(items.save) && isOn(items.alpha));
        setUsable({items.loop}, !isOn(items.timed));
    }

    float fraction(int item) const { return std::clamp(VN_getTexedFloat(dialog, item), 0.0f, 1.0f); }

    void read(line_options *options) const
    {
        const auto number = [this](int item, int otherwise) {
            return item ? VN_getTexedLong(dialog, item) : otherwise;
        };
        // A single file gets start 0, end 0 and step 1, which stands for a file without a number.
        options->start = number(items.start, 0);
        options->end = number(items.end, 0);
        options->step = number(items.step, 1);
        options->width = number(items.width, 0);
        options->isTimed = isOn(items.timed);
        // items.fps is 0 for a single file, but isTimed is false there too, so the field is read
        // only where it exists. A typed -5 becomes 0.
        options->fps = options->isTimed ? std::max(VN_getTexedFloat(dialog, items.fps), 0.0f) : 0;
        options->isLoop = isOn(items.loop);
        options->isSmooth = isOn(items.smooth);
        if (isOn(items.save))
            options->pictures = vn_typedText(dialog, items.picture);
        // Otherwise alpha keeps its default of -1, which means no alpha. A typed value can't turn
        // into that, as fraction limits it to 0 to 1.
        if (isOn(items.save) && isOn(items.alpha))
            options->alpha = fraction(items.alphaValue);
        for (int i = 0; i < 3; ++i) {
            // With i = 2, blue comes from the item at background + 4.
            options->background[i] = fraction(items.background + 2 * i);
            options->line[i] = fraction(items.line + 2 * i);
        }
    }

    const Layout &items;
    __VN_Dialog *const dialog;
};
} // namespace

int vn_dialogLinShow(int sequence)
{
    const Text name = askForFile("");
    line_options options;
    if (!name || !PlaybackDialog(sequence != 0).ask(&options))
        return 0;
    if (sequence)
        VN_strStripDigit(name.get());

    VN_displayMouse("", "", "");
    const int window = VN_linShow(name.get(), options);
    // VN_linShow has already told the user why, and there is no window to close.
    if (window < 0)
        return 0;
    vn_closePicturesWindow(window);
    return 1;
}

// ---- Information

int vn_dialogLinInfo()
{
    using enum dialogs::line_file_information::Item;

    const Text name = askForFile("");
    vn_LineDrawing lines;
    if (!name)
        return 0;
    // Reading comes before the dialog is opened, so a failure leaves no dialog to close.
    if (!vn_linRead(name.get(), &lines)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot open %s\n", name.get());
        return 0;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    // The type of `value` differs from call to call, so each format has to fit its argument. Texts
    // are cut to 255 characters.
    const auto show = [dialog](int item, const char *format, auto value) {
        char text[256];
        snprintf(text, sizeof text, format, value);
        VN_setItemTitle(dialog, item, text);
    };
    const VN_FbndChunk &bounds = lines.bounds;
    VN_setItemTitle(dialog, NAME, name.get());
    show(COMMENT, "%.64s", lines.comment);
    show(VERSION, "%g", double(lines.version));
    show(RATIO, "%g", double((bounds.xmax - bounds.xmin) / (bounds.ymax - bounds.ymin)));
    // The cast makes the argument match %lld whatever integer type the count has.
    show(SEGMENTS, "%lld", static_cast<long long>(lines.nbSegments()));
    show(DATA, "floating point   %d bit   Monochrome", 32);
    VN_dialogDraw(dialog);
    while (VN_dialogGetEvent(dialog) != EXIT)
        ;
    VN_dialogClose(dialog);
    return 1;
}
