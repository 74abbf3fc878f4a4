// The dialog for the frames that a GHOST view shows around the current one, and for their colours

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "core/database/playctrl.h"
#include "core/dialog/field.h"
#include "core/model/view.h"
#include "core/system/colour_models.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "dialogs/ghost_frames.h"
#include "draw/boxes.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"
#include "editor/view/fastplay.h"
#include "editor/view/settings.h"
#include "platform/gl/gl.h"

// Edits which other frames a view shows around the current one, and in which colours. The dialog
// works on an Editor: fill copies view->ghost into it and into the dialog's fields, clicks and
// typed colours change just the Editor and the dialog, and accept writes all of it back. One
// colour is edited at a time, chosen by an index that runs over the four swatches and then over
// the fixed frames. The callbacks that get no Editor reach it through openEditor, which is set
// while the dialog runs. The four group colours are stored from 0 to 255, but the Editor and the
// fixed frames use fractions from 0 to 1.
void VN_ghostSetDefault(__VN_Grafport *view)
{
    VN_Ghost &ghost = view->ghost;
    ghost.ghAfter = ghost.ghBefore = ghost.ghStaticCount = 0;
    ghost.ghKeysAfter = ghost.ghKeysBefore = 2;
    static constexpr float after[] = {0, 0, 255}, before[] = {255, 0, 0}, keysAfter[] = {51, 0, 168},
                           keysBefore[] = {168, 0, 51};
    std::copy_n(after, 3, ghost.ghAfterColour);
    std::copy_n(before, 3, ghost.ghBeforeColour);
    std::copy_n(keysAfter, 3, ghost.ghKeysAfterColour);
    std::copy_n(keysBefore, 3, ghost.ghKeysBeforeColour);
}

void vn_ghostRelease(__VN_Grafport *view)
{
    // While the view's own fast play is on, what it holds is kept; fast play is switched off below
    // in both cases.
    if (!view->fastPlay.on)
        VN_fastPlayDeleteAll(view);
    view->ghost.ghActive = 0;
    VN_fastPlaySet(/*on=*/0);
}

// ---- The dialog ----

using enum dialogs::ghost_frames::Item;

// fill and addFrame both stop at MOST_FIXED, so accept writes at most ghStatic[0] to ghStatic[18].
static constexpr int NB_SWATCHES = 4, MOST_FIXED = 19;
static constexpr vn_ColourFields fields = {
    {RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, /*model=*/0, /*swatch=*/0};

namespace
{
struct FixedFrame {
    int frame;
    VN_RGBA colour;
};

// The working copy of the settings. rows and follower are optional because they need the dialog,
// which exists only once fill runs.
struct Editor {
    __VN_Dialog *dialog = nullptr;
    // In the order before, after, keys before, keys after; fill and accept list the colours of the
    // view in this same order.
    VN_RGBA swatches[NB_SWATCHES];
    std::vector<FixedFrame> fixed;
    std::optional<vn_TextRows> rows;
    std::optional<vn_DialogFollower> follower;
    // For example, 1 is the second swatch and 6 is fixed[2]. An index stays usable when the vector
    // moves its elements, which a pointer would not.
    int edited = 0; // index of a swatch, followed by the fixed frames

    // Returns null if the index lies past the last fixed frame. The pointer holds only until fixed
    // is changed.
    VN_RGBA *editedColour()
    {
        if (edited < NB_SWATCHES)
            return &swatches[edited];
        const size_t frame = size_t(edited - NB_SWATCHES);
        return frame < fixed.size() ? &fixed[frame].colour : nullptr;
    }
    void edit(int swatchOrFrame);
    void listFixed(int chosen);
    void markFixed(int chosen)
    {
        rows->mark([=](int row) { return row == chosen; });
    }
    void readColour();
    void addFrame();
    void paint() const;
};
} // namespace

// readColour and drawFixedColour use it without a test, so they may run only between the two
// assignments in vn_dialogGhostFrame.
static Editor *openEditor; // for the dialog's callbacks

void Editor::paint() const
{
    for (int i = 0; i < NB_SWATCHES; ++i)
        vn_swatchDraw(dialog, FIRST_SWATCH + i, swatches[i]);
}

static int readColour(__VN_Dialog *)
{
    openEditor->readColour();
    return 1;
}

// Draws the colour of a fixed frame behind its number.
static void drawFixedColour(__VN_Textnode *, int row, int x, int base)
{
    // The text "Frame # " takes 8 of the 14 columns, which leaves 6 for the number before the
    // colour begins.
    constexpr int columns = 14, width = 40, height = 12;
    const int left = x + columns * VN_texwidth;
    // The row is used as an index, so the list must have the same order and length as fixed. c3f
    // reads three floats from the address of red.
    gl::c3f(&openEditor->fixed[size_t(row)].colour.red);
    VN_sboxfi(left, base - 2, left + width, base - 2 + height);
}

// Makes one colour the edited one and shows it in the number fields. For a fixed frame, no swatch
// has its mark visible.
void Editor::edit(int swatchOrFrame)
{
    edited = swatchOrFrame;
    for (int i = 0; i < NB_SWATCHES; ++i)
        VN_setGrafVisible(dialog, FIRST_MARK + i, i == edited);
    if (const VN_RGBA *colour = editedColour())
        vn_colourFieldsSet(dialog, fields, VN_COLOUR_RGB, *colour);
    paint();
}

void Editor::readColour()
{
    if (VN_RGBA *colour = editedColour()) {
        for (const int item : fields.values)
            vn_fractionOf(dialog, item);
        vn_colourFieldsTake(dialog, fields, VN_COLOUR_RGB, colour);
        // paint draws just the four swatches. The colour of a fixed frame is drawn along with its
        // row, so the rows are marked again.
        if (edited >= NB_SWATCHES)
            markFixed(edited - NB_SWATCHES);
    }
    paint();
}

// Must follow each change of fixed, as the rows are built from it. With chosen 2, row 2 is marked
// and index 6 is edited; with -1, no row is marked and editing returns to the first swatch.
void Editor::listFixed(int chosen)
{
    std::vector<std::string> texts;
    for (const FixedFrame &each : fixed)
        texts.push_back("Frame # " + std::to_string(each.frame));
    rows->set(std::move(texts), drawFixedColour);
    markFixed(chosen);
    edit(chosen >= 0 ? NB_SWATCHES + chosen : 0);
}

void Editor::addFrame()
{
    const int frame = VN_getTexedLong(dialog, FRAME);
    const auto isThere = [=](const FixedFrame &each) { return each.frame == frame; };
    if (std::any_of(fixed.begin(), fixed.end(), isThere))
        return VN_statusDisplayMessage("The frame chosen is already in the list.", VN_SEVERITY_WARNING);
    if (frame < VN_frameStart || frame > VN_frameEnd)
        return VN_statusDisplayMessage("The scene has no such frame.", VN_SEVERITY_WARNING);
    if (fixed.size() >= MOST_FIXED)
        return VN_statusDisplayMessage("No more static frame can be added to the list.", VN_SEVERITY_WARNING);
    VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    // Fixed frames start green, in fractions. The new frame is the last, so listFixed chooses it
    // and its colour can be changed at once.
    fixed.push_back({frame, {0.1f, 0.9f, 0.1f, 0}});
    listFixed(int(fixed.size()) - 1);
}

// ---- Between the view and the dialog ----

static void ghostKeyCounts(__VN_Dialog *dialog, int allKeys)
{
    // The counts are greyed while all keys are on, but accept still stores them.
    for (const int item : {KEYS_BEFORE, BEFORE_ARROWS, BEFORE_SLIDER, KEYS_AFTER, AFTER_ARROWS, AFTER_SLIDER})
        VN_setStateGhost(dialog, item, allKeys);
}

static void fill(Editor *editor, const VN_Ghost &ghost)
{
    __VN_Dialog *dialog = editor->dialog;
    const float *const colours[] = {ghost.ghBeforeColour, ghost.ghAfterColour, ghost.ghKeysBeforeColour,
                                    ghost.ghKeysAfterColour};
    for (int i = 0; i < NB_SWATCHES; ++i)
        editor->swatches[i] = {colours[i][0] / 255, colours[i][1] / 255, colours[i][2] / 255, 0};
    // Colours of fixed frames are taken as they are, without the division by 255.
    for (int i = 0; i < std::min(ghost.ghStaticCount, MOST_FIXED); ++i) {
        const auto &[colour, frame] = ghost.ghStatic[i];
        editor->fixed.push_back({frame, {colour[0], colour[1], colour[2], 0}});
    }

    const std::pair<int, int> counts[] = {{BEFORE, ghost.ghBefore},
                                          {AFTER, ghost.ghAfter},
                                          {KEYS_BEFORE, ghost.ghKeysBefore},
                                          {KEYS_AFTER, ghost.ghKeysAfter},
                                          {FRAME, VN_frameCurrent}};
    VN_setSliderMinMaxi(dialog, FRAME, VN_frameStart, VN_frameEnd);
    for (const auto &[item, count] : counts)
        VN_setTexed(dialog, item, std::to_string(count).c_str());
    VN_setStateItem(dialog, ALL_KEYS, ghost.ghAllKeys);
    ghostKeyCounts(dialog, ghost.ghAllKeys);
    editor->rows.emplace(dialog, FIXED);
    // Needs rows, so it comes after emplace. It also calls edit(0), which fills the colour fields
    // and draws the swatches.
    editor->listFixed(/*chosen=*/-1);
    editor->follower.emplace(dialog, readColour);
    for (const int colour : {RED, GREEN, BLUE})
        editor->follower->follow(colour);
}

static void accept(const Editor &editor, VN_Ghost *ghost)
{
    __VN_Dialog *dialog = editor.dialog;
    float *const colours[] = {ghost->ghBeforeColour, ghost->ghAfterColour, ghost->ghKeysBeforeColour,
                              ghost->ghKeysAfterColour};
    // Indexing from red relies on red, green and blue lying next to each other. This reverses the
    // division in fill: 51 became 0.2 and is 51 again.
    for (int i = 0; i < NB_SWATCHES; ++i)
        for (int k = 0; k < 3; ++k)
            colours[i][k] = (&editor.swatches[i].red)[k] * 255;
    // A negative count is stored as 0.
    const auto count = [=](int item) { return std::max(VN_getTexedLong(dialog, item), 0); };
    ghost->ghBefore = count(BEFORE);
    ghost->ghAfter = count(AFTER);
    ghost->ghKeysBefore = count(KEYS_BEFORE);
    ghost->ghKeysAfter = count(KEYS_AFTER);
    ghost->ghAllKeys = vn_itemIsOn(dialog, ALL_KEYS);
    ghost->ghStaticCount = int(editor.fixed.size());
    for (size_t i = 0; i < editor.fixed.size(); ++i) {
        std::copy_n(&editor.fixed[i].colour.red, 3, ghost->ghStatic[i].colour);
        ghost->ghStatic[i].frame = editor.fixed[i].frame;
    }
}

static void clicked(Editor *editor, int item)
{
    // Negative when no row is chosen; FIXED and REMOVE then do nothing.
    const int row = editor->rows->chosen();
    if (item >= FIRST_SWATCH && item < FIRST_SWATCH + NB_SWATCHES) {
        editor->edit(item - FIRST_SWATCH);
    } else if (item == FIXED && row >= 0) {
        editor->edit(NB_SWATCHES + row);
    } else if (item == ADD) {
        editor->addFrame();
    } else if (item == REMOVE && row >= 0) {
        editor->fixed.erase(editor->fixed.begin() + row);
        // Rows after the removed one move up by one, so an old index could mean another frame.
        // Choosing none puts editing back on a swatch.
        editor->listFixed(/*chosen=*/-1);
    } else if (item == CLEAR) {
        editor->fixed.clear();
        editor->listFixed(/*chosen=*/-1);
    } else if (item == ALL_KEYS) {
        // The flipped state is passed on, so the counts are greyed as soon as all keys are
        // switched on.
        ghostKeyCounts(editor->dialog, vn_flipItem(editor->dialog, ALL_KEYS));
    }
}

int vn_dialogGhostFrame(__VN_Grafport *view)
{
    const vn_UseRgbMode inRgb;
    Editor editor;
    // Set before the dialog runs, because fill already lists rows and registers readColour.
    openEditor = &editor;
    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            editor.dialog = dialog;
            fill(&editor, view->ghost);
        },
        [&](__VN_Dialog *, int item) { clicked(&editor, item); },
        [&](__VN_Dialog *) { accept(editor, &view->ghost); });
    // editor ends with this function, so the pointer must not outlive it.
    openEditor = nullptr;
    return accepted;
}
