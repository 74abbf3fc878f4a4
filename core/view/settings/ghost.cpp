// Which frames a GHOST view shows beside the present one, and in which colours

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "core/database/playctrl.h"
#include "core/graphic/fastplay.h"
#include "core/system/errors.h"
#include "core/ui/status.h"
#include "core/ui/text_rows.h"
#include "core/view/settings/dialog.h"
#include "core/view/settings/settings.h"

// Leaves ghActive and ghAllKeys as they are. The static entries aren't wiped either; the count of
// 0 puts them out of use. These four colours go up to 255, unlike those of the static frames.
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
    // While fast play is on, the view's stored frames are left to it.
    if (!view->fastPlay.on)
        VN_fastPlayDeleteAll(view);
    view->ghost.ghActive = 0;
    VN_fastPlaySet(0);
}

// ---- The dialog ----

enum : int {
    // The three colour fields span the items from RED up to ALL_KEYS, and clicked takes each
    // number in between as a change of colour. Swatches and marks are consecutive, so that item
    // minus first item is the index.
    FRAME = 4,
    FIXED = 7,
    ADD = 8,
    REMOVE = 9,
    CLEAR = 10,
    BEFORE = 16,
    AFTER = 20,
    KEYS_BEFORE = 25,
    KEYS_AFTER = 29,
    RED = 35,
    GREEN = 39,
    BLUE = 43,
    ALL_KEYS = 46,
    FIRST_SWATCH = 47, // before, after, keys before, keys after
    FIRST_MARK = 51
};

// One less than the 20 entries of ghStatic. fill and addFrame both keep to it, so accept can't
// write past the array.
static constexpr int NB_SWATCHES = 4, MOST_FIXED = 19;

namespace
{
struct Colour {
    float rgb[3]; // 0 to 1
};
struct FixedFrame {
    int frame;
    Colour colour;
};

// A working copy of the view's settings. The view itself is written only by accept, so edits that
// aren't accepted leave it unchanged.
struct Editor {
    __VN_Dialog *dialog = nullptr;
    Colour swatches[NB_SWATCHES];
    std::vector<FixedFrame> fixed;
    // Needs the dialog, which exists only when the setup runs. fill makes it before listFixed and
    // clicked use it.
    std::optional<vn_TextRows> rows;
    // 0 to 3 is a swatch, 4 and up a fixed frame: 6 means fixed[2].
    int edited = 0; // swatch, or behind them a fixed frame

    // Null when the number points behind the list. The pointer leads into the vector, so it must
    // not be kept across a change of fixed.
    Colour *editedColour()
    {
        if (edited < NB_SWATCHES)
            return &swatches[edited];
        const size_t frame = size_t(edited - NB_SWATCHES);
        return frame < fixed.size() ? &fixed[frame].colour : nullptr;
    }
    void edit(int what);
    void listFixed(int chosen);
    void takeColour();
    void addFrame();
    void paint() const
    {
        for (int i = 0; i < NB_SWATCHES; ++i)
            vn_paintSwatch(dialog, FIRST_SWATCH + i, swatches[i].rgb);
    }
};
} // namespace

// The change hook is a plain function that gets no editor, so it finds it here. Null while no
// dialog runs.
static Editor *open; // what the dialog redraws

static int paintSwatches(__VN_Dialog *)
{
    if (open)
        open->paint();
    return 1;
}

// The text has six decimals, so a colour read back from the fields may be slightly rounded.
static void setFloat(__VN_Dialog *dialog, int item, float value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

void Editor::edit(int what)
{
    edited = what;
    // A fixed frame has a number above 3, so none of the four marks is shown for it.
    for (int i = 0; i < NB_SWATCHES; ++i)
        VN_setGrafVisible(dialog, FIRST_MARK + i, i == edited);
    if (const Colour *colour = editedColour()) {
        // Without the copy, a takeColour set off by the red field would overwrite the colour with
        // the green and blue still standing in the other fields, and those would then be shown.
        const Colour shown = *colour; // the fields are read when they change
        setFloat(dialog, RED, shown.rgb[0]);
        setFloat(dialog, GREEN, shown.rgb[1]);
        setFloat(dialog, BLUE, shown.rgb[2]);
    }
    paint();
}

void Editor::takeColour()
{
    // Limited to 0 to 1, so that accept stays within 0 to 255: an entry of 1.5 becomes 1.
    if (Colour *colour = editedColour())
        *colour = {{std::clamp(VN_getTexedFloat(dialog, RED), 0.0f, 1.0f),
                    std::clamp(VN_getTexedFloat(dialog, GREEN), 0.0f, 1.0f),
                    std::clamp(VN_getTexedFloat(dialog, BLUE), 0.0f, 1.0f)}};
    paint();
}

// To be called after each change of fixed, since the rows and the edited number may be out of
// date. With -1 no row is marked and editing goes back to the first swatch; with 2, fixed[2] is
// edited as number 6.
void Editor::listFixed(int chosen)
{
    std::vector<std::string> texts;
    for (const FixedFrame &each : fixed)
        texts.push_back("Frame # " + std::to_string(each.frame));
    rows->set(std::move(texts));
    rows->mark([=](int row) { return row == chosen; });
    edit(chosen >= 0 ? NB_SWATCHES + chosen : 0);
}

void Editor::addFrame()
{
    const int frame = VN_getTexedLong(dialog, FRAME);
    // A frame may be in the list once. This is tested before the length, so a full list still
    // reports a duplicate as such.
    const auto isThere = [=](const FixedFrame &each) { return each.frame == frame; };
    if (std::any_of(fixed.begin(), fixed.end(), isThere))
        return VN_statusDisplayMessage("The frame chosen is already in the list.", VN_SEVERITY_WARNING);
    if (fixed.size() >= MOST_FIXED)
        return VN_statusDisplayMessage("No more static frame can be added to the list.", VN_SEVERITY_WARNING);
    VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    fixed.push_back({frame, {{0.1f, 0.9f, 0.1f}}});
    // The new frame is the last row; it gets marked, and its colour can be edited at once.
    listFixed(int(fixed.size()) - 1);
}

// ---- Between the view and the dialog ----

static void ghostKeyCounts(__VN_Dialog *dialog, int allKeys)
{
    // The fields for the numbers of keys before and after, ghosted while all keys are shown.
    for (const int item : {25, 26, 27, 29, 30, 31})
        VN_setStateGhost(dialog, item, allKeys);
}

static void fill(Editor *editor, const VN_Ghost &ghost)
{
    __VN_Dialog *dialog = editor->dialog;
    // In the order of the swatches: before, after, keys before, keys after. accept has the same
    // table, and the two must agree or colours change places.
    const float *const colours[] = {ghost.ghBeforeColour, ghost.ghAfterColour, ghost.ghKeysBeforeColour,
                                    ghost.ghKeysAfterColour};
    // The view has these colours up to 255, the editor up to 1: 51 becomes 0.2, and accept makes
    // 51 of it again. Those of fixed frames are 0 to 1 on both sides and are copied unscaled.
    for (int i = 0; i < NB_SWATCHES; ++i)
        for (int k = 0; k < 3; ++k)
            editor->swatches[i].rgb[k] = colours[i][k] / 255;
    for (int i = 0; i < std::min(ghost.ghStaticCount, MOST_FIXED); ++i) {
        // The names are bound by position, so they follow the order of the fields in ghStatic.
        const auto &[colour, frame] = ghost.ghStatic[i];
        editor->fixed.push_back({frame, {{colour[0], colour[1], colour[2]}}});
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
    editor->listFixed(-1);
    dialog->changeHook = paintSwatches;
}

static void accept(const Editor &editor, VN_Ghost *ghost)
{
    __VN_Dialog *dialog = editor.dialog;
    float *const colours[] = {ghost->ghBeforeColour, ghost->ghAfterColour, ghost->ghKeysBeforeColour,
                              ghost->ghKeysAfterColour};
    for (int i = 0; i < NB_SWATCHES; ++i)
        for (int k = 0; k < 3; ++k)
            colours[i][k] = editor.swatches[i].rgb[k] * 255;
    // Negative entries count as none: -3 becomes 0.
    const auto count = [=](int item) { return std::max(VN_getTexedLong(dialog, item), 0); };
    ghost->ghBefore = count(BEFORE);
    ghost->ghAfter = count(AFTER);
    ghost->ghKeysBefore = count(KEYS_BEFORE);
    ghost->ghKeysAfter = count(KEYS_AFTER);
    ghost->ghAllKeys = vn_itemIsOn(dialog, ALL_KEYS);
    ghost->ghStaticCount = int(editor.fixed.size());
    for (size_t i = 0; i < editor.fixed.size(); ++i) {
        std::copy_n(editor.fixed[i].colour.rgb, 3, ghost->ghStatic[i].colour);
        ghost->ghStatic[i].frame = editor.fixed[i].frame;
    }
}

static void clicked(Editor *editor, int item)
{
    // Negative when no row is chosen. Read before anything below changes the list.
    const int row = editor->rows->chosen();
    if (item >= FIRST_SWATCH && item < FIRST_SWATCH + NB_SWATCHES) {
        editor->edit(item - FIRST_SWATCH);
    } else if (item == FIXED && row >= 0) {
        editor->edit(NB_SWATCHES + row);
    } else if (item == ADD) {
        editor->addFrame();
    } else if (item == REMOVE && row >= 0) {
        editor->fixed.erase(editor->fixed.begin() + row);
        // After the erase, the edited number could mean the next frame or none, so editing returns
        // to the first swatch.
        editor->listFixed(-1);
    } else if (item == CLEAR) {
        editor->fixed.clear();
        editor->listFixed(-1);
    } else if (item == ALL_KEYS) {
        // The state after the flip decides at once whether the key counts are ghosted.
        ghostKeyCounts(editor->dialog, vn_flipItem(editor->dialog, ALL_KEYS));
    } else if (item >= RED && item < ALL_KEYS) {
        editor->takeColour();
    }
}

int vn_dialogGhostFrame(__VN_Grafport *view)
{
    const vn_RgbDialogs rgb;
    Editor editor;
    // Set before the dialog runs, because its hook may paint during the run, and cleared before
    // editor goes out of scope. The functions passed below hold references to editor, too, so they
    // are good only for this call.
    open = &editor;
    const int accepted = vn_runDialog(
        1127,
        [&](__VN_Dialog *dialog) {
            editor.dialog = dialog;
            fill(&editor, view->ghost);
        },
        [&](__VN_Dialog *, int item) { clicked(&editor, item); },
        [&](__VN_Dialog *) { accept(editor, &view->ghost); });
    open = nullptr;
    return accepted;
}
