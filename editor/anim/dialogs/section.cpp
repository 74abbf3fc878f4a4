// Copies, cuts and pastes sections of the selected curve by numbers.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <stdio.h>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/f_curve_buffer.h"
#include "dialogs/f_curve_section.h"
#include "dialogs/insert_options.h"
#include "draw/interface_colours.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/dialogs/curve_backup.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/framing.h"
#include "platform/gl/gl.h"

// Treats a buffer without keys like a missing one, so callers can read the first and last key
// after a single test for null.
static fcurve *filledBuffer()
{
    fcurve *buffer = VN_getRawFcurvePointer();
    return buffer && buffer->nbKeys > 0 ? buffer : nullptr;
}

// The format has to fit the type of the number, which is why floats are cast to double by the
// callers. Text that is too long is cut.
template <class Number>
static void setTitle(__VN_Dialog *dialog, int item, const char *format, Number number)
{
    char text[40];
    snprintf(text, sizeof text, format, number);
    VN_setItemTitle(dialog, item, text);
}

void VN_rawFcurveInfoDialogBox()
{
    using enum dialogs::f_curve_buffer::Item;
    fcurve *buffer = filledBuffer();
    if (!buffer)
        return VN_displayStatusError("Empty fcurve buffer");
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    setTitle(dialog, COUNT, "%d", buffer->nbKeys);
    // The span runs from the first key to the last, in frames, so it doesn't depend on where the
    // section starts.
    setTitle(dialog, SPAN, "%g",
             double(VN_secAsFrame(vn_fcurveLastKey(buffer)->time - buffer->keys[0].time)));
    VN_dialogDraw(dialog);
    while (VN_dialogGetEvent(dialog) != OK)
        ;
    VN_dialogClose(dialog);
}

// ---- Options for the keys at both ends

static void editOptions()
{
    using enum dialogs::insert_options::Item;
    VN_AnimSettings &settings = VN_glbAnim;
    // The setting is in seconds but edited in frames. The local copy is converted back only after
    // the dialog is confirmed.
    float padding = settings.insertPadding * VN_frameRate;
    // Two buttons share each of the first two settings; the last number is the value that a button
    // stands for. The remaining fields have a setting of their own.
    const vn_RecordField fields[] = {{ABSOLUTE, &settings.pasteAsStored, VN_CHOICE, 1},
                                     {OFFSET, &settings.pasteAsStored, VN_CHOICE, 0},
                                     {KEEP_VALUES, &settings.pasteKeepNext, VN_CHOICE, 1},
                                     {CONTINUE, &settings.pasteKeepNext, VN_CHOICE, 0},
                                     {PADDING, &padding},
                                     {DROP_FIRST, &settings.pasteDropFirst},
                                     {DROP_BEFORE, &settings.pasteDropBefore},
                                     {DROP_LAST, &settings.pasteDropLast},
                                     {DROP_AFTER, &settings.pasteDropAfter}};
    if (!vn_runRecordDialog(DIALOG, fields))
        return;
    // Written as a negation so that a padding that is not a number is corrected too. With a
    // tolerance of 0.5, an entry of 0.3 becomes 0.5001.
    if (!(padding > settings.keyTolerance)) {
        padding = settings.keyTolerance + 0.0001f;
        VN_statusDisplayMessage("Insert padding must be > Frame tolerance", VN_SEVERITY_WARNING);
    }
    settings.insertPadding = padding / VN_frameRate;
}

// ---- The dialog

namespace
{
using enum dialogs::f_curve_section::Item;
constexpr int modes[] = {COPY, CUT, INSERT, FIT};
} // namespace

// Draws the curve of the copy buffer, scaled to fill the preview.
static int drawPreview(__VN_Dialog *dialog)
{
    // Also called directly by apply(), besides being the change hook of the dialog, so it looks up
    // the item itself.
    VN_Scroll *item = vn_dialogItem(dialog, PREVIEW);
    fcurve *buffer = filledBuffer();
    if (!item)
        return 1;
    const vn_DialogDrawing drawing(item);
    // The background is filled even with an empty buffer, which clears an earlier curve.
    vn_dialogFill(VN_dialogBack, item->x1 + 1, item->y1 + 1, item->x2 - 1, item->y2 - 1);
    if (!buffer)
        return 1;

    constexpr int SAMPLES = 100;
    // A tenth of the curve's extent is left free on either side: of the 1.2 parts in all, the
    // curve takes 1. Fractions 0 and 1 thus land at about 0.083 and 0.917 of the preview.
    constexpr float MARGIN = 0.1f / 1.2f;
    const float length = vn_fcurveLastKey(buffer)->time;
    float values[SAMPLES + 1];
    // Samples from time 0 to the last key; 100 steps need 101 values.
    for (int i = 0; i <= SAMPLES; ++i)
        values[i] = VN_fcurveValue(buffer, length * float(i) / SAMPLES, VN_READ_ANY_TIME);
    const auto [low, high] = std::minmax_element(std::begin(values), std::end(values));
    const float bottom = *low, span = *high - *low;
    const auto coordinate = [](int from, int to, float fraction) {
        return float(from) + float(to - from) * (MARGIN + fraction * (1 - 2 * MARGIN));
    };
    vn_dialogColour(VN_dialogDark);
    gl::bgnline();
    for (int i = 0; i <= SAMPLES; ++i) {
        // A flat curve has no span to divide by and is drawn at half height.
        const float point[] = {coordinate(item->x1, item->x2, float(i) / SAMPLES),
                               coordinate(item->y1, item->y2, span > 0 ? (values[i] - bottom) / span : 0.5f)};
        gl::v2f(point);
    }
    gl::endline();
    return 1;
}

static void showBuffer(__VN_Dialog *dialog)
{
    fcurve *buffer = filledBuffer();
    float low = 0, high = 0;
    for (int i = 0; buffer && i < buffer->nbKeys; ++i) {
        // The first key sets both limits, so 0 doesn't count as a value of the curve. Only keys
        // are compared; a curve may swing further between them.
        low = i ? std::min(low, buffer->keys[i].value) : buffer->keys[i].value;
        high = i ? std::max(high, buffer->keys[i].value) : buffer->keys[i].value;
    }
    setTitle(dialog, COUNT, "%d", buffer ? buffer->nbKeys : 0);
    setTitle(dialog, LAST_FRAME, "%g", buffer ? double(VN_secAsFrame(vn_fcurveLastKey(buffer)->time)) : 0);
    setTitle(dialog, LOWEST, "%f", double(low));
    setTitle(dialog, HIGHEST, "%f", double(high));
    // Both modes paste from the buffer, so they are disabled while it is empty.
    for (const int item : {INSERT, FIT})
        VN_setStateGhost(dialog, item, !buffer);
}

static int chosenMode(__VN_Dialog *dialog)
{
    for (const int mode : modes)
        if (vn_itemIsOn(dialog, mode))
            return mode;
    return COPY;
}

// Insert takes its length from the time scale and needs no end, whereas fit works out the time
// scale from start and end. The value scale and origin apply to both.
static void showMode(__VN_Dialog *dialog, int mode)
{
    vn_chooseRadio(dialog, modes, mode);
    const auto enable = [dialog](std::initializer_list<int> items, bool on) {
        for (const int item : items)
            VN_setStateGhost(dialog, item, !on);
    };
    enable({END_LABEL, END}, mode != INSERT);
    enable({TIME_SCALE_LABEL, TIME_SCALE}, mode == INSERT);
    enable({VALUE_SCALE_LABEL, VALUE_SCALE, ORIGIN_LABEL, ORIGIN}, mode == INSERT || mode == FIT);
}

// Scales the curve and its slopes. If time is reversed, each segment takes the interpolation of the key at its other
// end.
static std::vector<VN_Fcvkey> scaled(const fcurve *buffer, float timeScale, float valueScale, float origin)
{
    // Works on a copy, as the caller still needs the buffer's own keys. The buffer must have a
    // key, and the time scale must not be 0.
    std::vector<VN_Fcvkey> keys(buffer->keys, buffer->keys + buffer->nbKeys);
    if (timeScale < 0) {
        // A key holds the interpolation of the segment that follows it. Running from the back,
        // each key takes over that of its predecessor before it is overwritten: A, B, C become A,
        // A, B and, after reversing, B, A, A.
        for (size_t i = keys.size() - 1; i > 0; --i)
            keys[i].interp = keys[i - 1].interp;
        std::reverse(keys.begin(), keys.end());
    }
    // Read after the reversal, so the result starts at 0 either way. Times 0, 1, 3 with a scale of
    // -2 are reversed to 3, 1, 0 and give 0, 4, 6.
    const float start = keys[0].time;
    for (VN_Fcvkey &key : keys) {
        key.time = (key.time - start) * timeScale;
        // The origin is the value that stays in place: with origin 1 and scale 2, a value of 3
        // becomes 5.
        key.value = origin + (key.value - origin) * valueScale;
        // A slope is value over time, so doubling the values and halving the time makes it 4 times
        // as steep. A negative time scale turns its sign, and left and right change places.
        key.leftSlope *= valueScale / timeScale;
        key.rightSlope *= valueScale / timeScale;
        if (timeScale < 0)
            std::swap(key.leftSlope, key.rightSlope);
    }
    return keys;
}

static void paste(__VN_Dialog *dialog, fcurve *fcv, int mode)
{
    constexpr float LEAST_SCALE = 1e-5f;
    fcurve *buffer = filledBuffer();
    if (!buffer)
        return VN_displayStatusError("Empty fcv buffer");
    // Start and end are entered in frames, while curves and the paste call work in seconds.
    const float start = VN_getTexedFloat(dialog, START) / VN_frameRate,
                end = mode == INSERT ? start : VN_getTexedFloat(dialog, END) / VN_frameRate,
                length = vn_fcurveLastKey(buffer)->time, valueScale = VN_getTexedFloat(dialog, VALUE_SCALE);
    // For a fit from frame 10 to 60 at 25 frames per second, the range is 2 s, so a buffer of 1 s
    // gets a scale of 2. A buffer of length 0 has nothing to stretch and keeps 1.
    float timeScale = mode == INSERT ? VN_getTexedFloat(dialog, TIME_SCALE)
                      : length > 0   ? (end - start) / length
                                     : 1;
    if (start > end)
        return VN_displayStatusError("End < Start");
    // Equal start and end would squeeze the section to nothing; it is pasted at its own length
    // instead.
    if (mode == FIT && timeScale == 0)
        timeScale = 1;
    // The negated test also refuses scales that are not numbers, and it keeps scaled() from
    // dividing by 0. Negative scales are allowed, which reverses an inserted section or mirrors
    // its values.
    if (!(std::fabs(timeScale) >= LEAST_SCALE && std::fabs(valueScale) >= LEAST_SCALE))
        return VN_displayStatusError("Scale too small");

    // The paste call takes its keys from the shared buffer, not from an argument. The scaled keys
    // are therefore put there for its duration, with the original ones kept aside.
    const std::vector<VN_Fcvkey> kept(buffer->keys, buffer->keys + buffer->nbKeys),
        keys = scaled(buffer, timeScale, valueScale, VN_getTexedFloat(dialog, ORIGIN));
    if (vn_fcurveSetKeys(buffer, keys.data(), int(keys.size())))
        vn_fcvEditSegsByFrames(fcv, start, end, VN_SECTION_PASTE);
    // Runs even if the scaled keys could not be set, so that the next paste starts from unscaled
    // keys again.
    vn_fcurveSetKeys(buffer, kept.data(), int(kept.size()));
}

static void apply(__VN_Dialog *dialog, fcurve *fcv)
{
    const int mode = chosenMode(dialog);
    if (mode == INSERT || mode == FIT) {
        paste(dialog, fcv, mode);
    } else {
        const float start = VN_getTexedFloat(dialog, START), end = VN_getTexedFloat(dialog, END);
        if (end < start)
            return VN_displayStatusError("End < Start");
        vn_fcvEditSegsByFrames(fcv, start / VN_frameRate, end / VN_frameRate,
                               mode == CUT ? VN_SECTION_CUT : VN_SECTION_COPY);
        // The buffer may hold a new section now, so its figures, the paste modes and the preview
        // are brought up to date.
        showBuffer(dialog);
        drawPreview(dialog);
    }
    // A copy leaves the curve as it is, so the view is only refitted for the other modes.
    if (__VN_Grafport *view = mode != COPY ? VN_windowCamActive(VN_VIEW_FCURVES) : nullptr)
        VN_autozoom(VN_scngl, view);
    vn_showCurves();
}

void vn_pasteFcurveInfoDialog()
{
    const std::vector<fcurve *> curves = vn_selectedCurves();
    fcurve *fcv = curves.empty() ? nullptr : vn_getSelectedFcurvePointer();
    if (!fcv || fcv->nbKeys <= 0) {
        if (curves.size() < 2)
            VN_displayStatusError("No selected fcurve");
        return;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // Taken before anything can be applied, so that it holds the curve as it was when the dialog
    // opened.
    const vn_CurveBackup backup(fcv);
    int first, last;
    // Proposes the tagged keys, or the whole curve if no tags are found.
    if (!vn_fcvCheckTagIndex(fcv, &first, &last)) {
        first = 0;
        last = fcv->nbKeys - 1;
    }
    char text[40];
    // A negative last key means that only one is tagged, and start and end then show the same
    // frame.
    for (const auto &[item, key] : {std::pair(START, first), std::pair(END, last < 0 ? first : last)}) {
        snprintf(text, sizeof text, "%g", double(VN_secAsFrame(fcv->keys[key].time)));
        VN_setTexed(dialog, item, text);
    }
    showBuffer(dialog);
    // Keeps the mode that is set in the dialog, except that an empty buffer turns insert and fit
    // into copy.
    showMode(dialog, filledBuffer() || chosenMode(dialog) == CUT ? chosenMode(dialog) : COPY);
    static bool placed = false;
    vn_placeAboveCurves(dialog, &placed);
    dialog->active = START - 1;
    // Lets the dialog redraw the curve of the buffer along with its own items.
    dialog->changeHook = drawPreview;
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (std::count(std::begin(modes), std::end(modes), item))
            showMode(dialog, item);
        else if (item == OPTIONS)
            editOptions();
        else if (item == APPLY)
            apply(dialog, fcv);
    }
    // Cancelling takes back everything that was applied since the dialog opened, not just the last
    // step. The copy buffer is not part of the backup.
    if (item != OK)
        backup.restore();
    else if (backup.isEdited())
        vn_curvesWillChange({fcv});
    dialog->changeHook = nullptr;
    VN_dialogClose(dialog);
    vn_showCurves();
}
