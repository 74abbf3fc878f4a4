/*
 * Runs the palette editor inside a host dialog, turning clicks and keys into changes of the
 * palette and showing the result in the dialog's items. The loop in run waits for an event; handle
 * passes clicks on the editor's items to the grid, the colour picker, the ramp or a command, and
 * the host's callback gets the others. Changes of the foreground colour gather behind the copy in
 * beforeDrag until commit makes them one undo step, so other actions commit first. The refresh
 * hooks of the items find the editor through a static pointer, which allows one editor at a time.
 */
#include "editor/palette/palette_editor.h"

#include <math.h>

#include <algorithm>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

// Set by the constructor and cleared by the destructor. The refresh hooks are functions without
// captures and use it unchecked, so they must not outlive the editor.
vn_PaletteEditor *vn_PaletteEditor::active;

static std::pair<int, int> pointer()
{
    return {gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy)};
}

vn_PaletteEditor::vn_PaletteEditor(__VN_Dialog *host, const vn_PaletteItems &hostItems,
                                   vn_PaletteWork &edited)
    : dialog(host), items(hostItems), work(&edited), rows(host, hostItems[VN_PAL_SCROLL])
{
    active = this;
    for (int i = 0; i < 4; ++i)
        dialog->item(item(VN_PAL_FIELDS + i)).refresh = [](__VN_Dialog *) {
            active->readFields();
            return 1;
        };
    dialog->item(item(VN_PAL_LIGHTNESS)).refresh = [](__VN_Dialog *) {
        active->redraw();
        return 1;
    };
    const Box ramp = boxOf(VN_PAL_RAMP);
    // Starts as a ramp from black to white. The keys at 0 and at the right end are never removed,
    // and other code relies on them.
    rampKeys = {{0, {0, 0, 0, 1}}, {ramp.x2 - ramp.x1, {1, 1, 1, 1}}};
    // A dialog without a choice of model gives -1, which becomes 0. This must be set before
    // showModel, which uses it as an index, and show, which converts colours with it.
    colourModel = std::max(chosenEntry(VN_PAL_MODEL), 0);
    showModel();
    show();
}

vn_PaletteEditor::~vn_PaletteEditor()
{
    // The last change of colour may still be pending and would otherwise get no undo step. The
    // hooks are removed before active becomes null, as they would use it.
    commit();
    endMode();
    for (int i = 0; i < 4; ++i)
        dialog->item(item(VN_PAL_FIELDS + i)).refresh = nullptr;
    dialog->item(item(VN_PAL_LIGHTNESS)).refresh = nullptr;
    active = nullptr;
}

bool vn_PaletteEditor::isOn(int part) const
{
    int state = 0;
    // Item 0 means that the host dialog lacks this part, which then counts as off.
    if (item(part))
        VN_getStateItem(dialog, item(part), &state);
    return state;
}

int vn_PaletteEditor::chosenEntry(int part) const
{
    return item(part) ? VN_popupGetSelItem(dialog, item(part)) : -1;
}

int vn_PaletteEditor::topRow() const
{
    return std::max(VN_textviewGetTopItem(dialog, item(VN_PAL_SCROLL)), 0);
}

// ---- Showing the state in the items

void vn_PaletteEditor::show()
{
    const vn_Palette &palette = work->palette;
    // Rounds up, so that a partly filled last row counts too.
    const int nbRows = (palette.size() + columns - 1) / columns;
    // The list holds empty lines and serves for scrolling alone. If all rows fit into the grid, it
    // gets none.
    rows.set(std::vector<std::string>(size_t(nbRows > shownRows ? nbRows : 0)));
    showFields();

    const auto number = [&](int part, int value) {
        if (item(part))
            VN_setItemTitle(dialog, item(part), std::to_string(value).c_str());
    };
    int selectedUse = 0;
    for (const vn_PaletteEntry &entry : palette.entries)
        selectedUse += entry.isSelected ? entry.useCount : 0;
    // The palette must have entries, and foreground and background must be valid indices.
    number(VN_PAL_USE, palette.entries[size_t(palette.foreground)].useCount);
    number(VN_PAL_USE + 1, palette.entries[size_t(palette.background)].useCount);
    number(VN_PAL_USE + 2, selectedUse);
    number(VN_PAL_IN_CLIPBOARD, clipboard().size());
    number(VN_PAL_SELECTED, palette.selectedCount());
    VN_setTexed(dialog, item(VN_PAL_SIZE), std::to_string(palette.size()).c_str());

    const auto grey = [&](int part, bool isGrey) {
        if (item(part))
            VN_setStateGhost(dialog, item(part), isGrey);
    };
    const bool hasSelection = palette.selectedCount() > 0;
    // While a command waits for its second choice, its own button stays usable and the other one
    // is grey. A swap can't start without a selection, but once it waits, its button no longer
    // depends on one.
    grey(VN_PAL_GRADATE, mode == SWAPPING);
    grey(VN_PAL_SWAP, mode == GRADATING || (mode == NONE && !hasSelection));
    for (const int part :
         {VN_PAL_REVERSE, VN_PAL_SORT, VN_PAL_SIZE, VN_PAL_LOAD, VN_PAL_EDIT, VN_PAL_OPERATIONS})
        grey(part, mode != NONE);
    for (const int part : {VN_PAL_LIGHTNESS, VN_PAL_LIGHTNESS_ARROWS, VN_PAL_LIGHTNESS_SLIDER})
        grey(part, chosenEntry(VN_PAL_COLOURS_KIND) == colourGrid);
}

VN_RGBA vn_PaletteEditor::colourOf(int entry) const
{
    const vn_Channels &channels = work->palette.entries[size_t(entry)].channels;
    const auto top = float(work->palette.top());
    return {float(channels[0]) / top, float(channels[1]) / top, float(channels[2]) / top,
            float(channels[3]) / top};
}

void vn_PaletteEditor::showFields()
{
    VN_RGBA colour = colourOf(work->palette.foreground);
    // Alpha is kept aside, as it belongs to no colour model and is shown unconverted.
    const float alpha = colour.alpha;
    VN_colorConvert(colour, VN_COLOUR_RGB, &colour, colourModel);
    const bool isLocked = work->palette.entries[size_t(work->palette.foreground)].isLocked,
               showsFractions = isOn(VN_PAL_FRACTIONS);
    const float values[] = {colour.red, colour.green, colour.blue, alpha};
    // Fields show 0 to 1 or the palette's whole numbers: with a top of 255, an entry of 128 reads
    // 0.501961 or 128.
    const float top = showsFractions ? 1 : float(work->palette.top());
    // readFields returns at once while this is set. Otherwise a refresh caused by filling one
    // field could write rounded text, or a mix of old and new fields, back into the entry.
    isFilling = true;
    for (int i = 0; i < 4; ++i) {
        const int field = item(VN_PAL_FIELDS + i);
        char text[32];
        snprintf(text, sizeof text, showsFractions ? "%1.6f" : "%1.0f", double(values[i] * top));
        VN_setTextedState(dialog, /*index=*/field - 1, showsFractions ? VN_FIELD_FLOAT : VN_FIELD_INT);
        VN_setSliderMinMaxf(dialog, field, 0, top);
        VN_setTexed(dialog, field, text);
        for (const int part : {VN_PAL_FIELDS + i, VN_PAL_ARROWS + i, VN_PAL_SLIDERS + i})
            VN_setStateGhost(dialog, item(part), isLocked);
    }
    isFilling = false;
}

void vn_PaletteEditor::showModel()
{
    // The rows are indexed by colourModel, so the entries of the model menu must come in this
    // order.
    static constexpr const char *labels[3][3] = {{"R", "G", "B"}, {"H", "L", "S"}, {"H", "S", "V"}};
    for (int i = 0; i < 3; ++i)
        VN_setItemTitle(dialog, item(VN_PAL_LABELS + i), labels[colourModel][i]);
}

// ---- The colour of the foreground

void vn_PaletteEditor::setForeground(const VN_RGBA &colour, bool withAlpha)
{
    // Only the first change since the last commit saves the palette, so a whole drag can be undone
    // at once. Locks aren't tested here; readFields and pickColour do that before they call.
    if (!beforeDrag)
        beforeDrag = work->palette;
    vn_Channels &channels = work->palette.entries[size_t(work->palette.foreground)].channels;
    const float values[] = {colour.red, colour.green, colour.blue, colour.alpha};
    for (size_t i = 0; i < (withAlpha ? 4 : 3); ++i)
        channels[i] = uint8_t(std::clamp(values[i], 0.0f, 1.0f) * float(work->palette.top()) + 0.5f);
    pictureChanged();
    redraw();
}

void vn_PaletteEditor::commit()
{
    // The exchange empties beforeDrag, so a second commit does nothing and the next change of
    // colour starts a new step.
    if (beforeDrag)
        work->remember(*std::exchange(beforeDrag, std::nullopt));
}

void vn_PaletteEditor::readFields()
{
    if (isFilling || work->palette.entries[size_t(work->palette.foreground)].isLocked)
        return;
    // Must match the scale that showFields uses. With a top of 255, a typed 128 becomes 0.502, and
    // a typed 300 is clamped to 1.
    const float top = isOn(VN_PAL_FRACTIONS) ? 1 : float(work->palette.top());
    const auto value = [&](int i) {
        return std::clamp(VN_getTexedFloat(dialog, item(VN_PAL_FIELDS + i)) / top, 0.0f, 1.0f);
    };
    VN_RGBA colour = {value(0), value(1), value(2), value(3)};
    // Saved before the conversion and put back after it, so that alpha is stored as typed.
    const float alpha = colour.alpha;
    VN_colorConvert(colour, colourModel, &colour, VN_COLOUR_RGB);
    colour.alpha = alpha;
    setForeground(colour, /*withAlpha=*/true);
}

// Mixes two colours, with the hue on the shorter way around the wheel.
static VN_RGBA blend(VN_RGBA from, VN_RGBA to, float fraction)
{
    // After these conversions the members red, green and blue hold hue, saturation and value.
    VN_colorConvert(from, VN_COLOUR_RGB, &from, VN_COLOUR_HSV);
    VN_colorConvert(to, VN_COLOUR_RGB, &to, VN_COLOUR_HSV);
    const float turn = to.red - from.red;
    // Subtracting the rounded turn leaves at most half a turn. From hue 0.9 to 0.1 the turn is
    // -0.8, which becomes 0.2; half the way is then 1.0, which the next statement wraps to 0.
    VN_RGBA colour = {from.red + fraction * (turn - roundf(turn)),
                      from.green + fraction * (to.green - from.green),
                      from.blue + fraction * (to.blue - from.blue), 1};
    colour.red -= floorf(colour.red);
    VN_colorConvert(colour, VN_COLOUR_HSV, &colour, VN_COLOUR_RGB);
    return colour;
}

// The left button takes the colour; the other buttons blend it in step by step for as long as they are held.
void vn_PaletteEditor::pickColour(int part, int device, bool isFast)
{
    if (work->palette.entries[size_t(work->palette.foreground)].isLocked)
        return;
    const Box box = boxOf(part);
    const auto [startX, startY] = pointer();
    // In the fast mode the pointer may be anywhere: the offset maps its starting point to the
    // middle of the box. With the pointer at 500 and the middle at 300, it is -200.
    const int offsetX = isFast ? (box.x1 + box.x2) / 2 - startX : 0,
              offsetY = isFast ? (box.y1 + box.y2) / 2 - startY : 0;
    // The share of the picked colour that each round mixes in; 1 replaces the colour at once.
    const float step = isFast || device == VN_buttonLeft ? 1 : device == VN_buttonMiddle ? 0.05f : 0.25f;
    std::pair<int, int> last = {-1, -1};
    do {
        const auto [pointerX, pointerY] = pointer();
        const int x = pointerX + offsetX, y = pointerY + offsetY;
        // When blending, a resting pointer must go on working, so each round counts. When taking
        // the colour, a place already read is skipped.
        const bool isNew = step < 1 || last != std::pair(x, y);
        last = {x, y};
        if (isNew && hasColourAt(part, x, y)) {
            uint32_t pixel = 0;
            if (isFast)
                redraw(); // removes the mark, so that it isn't read as a colour
            {
                // The inner block ends this drawing before setForeground redraws, which opens one
                // of its own.
                const vn_DialogDrawing drawing(dialog);
                int left, bottom;
                gl::getorigin(&left, &bottom);
                // The colour is read back from the screen, so what is drawn there is what gets
                // picked. The origin is subtracted because the read counts from the window's
                // corner.
                gl::lrectread(x - left, y - bottom, x - left, y - bottom, &pixel);
            }
            const auto level = [=](int shift) { return float(pixel >> shift & 255) / 255; };
            const VN_RGBA colour = {level(0), level(8), level(16), 1};
            // Each round starts from the colour stored by the round before, so the steps get
            // smaller: at 0.25, a value going from 0 to 1 passes 0.25 and then about 0.44.
            setForeground(step < 1 ? blend(colourOf(work->palette.foreground), colour, step) : colour,
                          /*withAlpha=*/false);
            if (isFast)
                markPlace(x, y);
        }
        if (step < 1)
            vn_waitToRepeat();
    } while (vn_stillHeld(device));
    // Makes the whole drag one undo step.
    commit();
}

void vn_PaletteEditor::pickFast(int device)
{
    pickColour(VN_PAL_COLOURS, device, /*isFast=*/true);
    // Removes the mark that the last round may have left.
    redraw();
}

// Moves a key of the ramp by one column and pushes keys in its way. Returns false if there is no room left before the
// end.
static bool push(std::map<int, VN_RGBA> &keys, int column, int direction)
{
    const int target = column + direction;
    // With keys at 5 and 6, moving 5 to the right first pushes 6 to 7. The recursion comes before
    // the move, so if the foremost key has no room, no key has moved.
    if (target == 0 || target == keys.rbegin()->first ||
        (keys.contains(target) && !push(keys, target, direction)))
        return false;
    // A key of a map can't be changed in place, so the node is taken out and renumbered. The
    // target is free by now, so the insertion succeeds.
    auto key = keys.extract(column);
    key.key() = target;
    keys.insert(std::move(key));
    return true;
}

// Middle button: adds a key with the colour of the foreground, which can then be dragged. Left button: moves a key.
// Right button: removes one. The keys at both ends stay.
void vn_PaletteEditor::editRamp(int device)
{
    const Box box = boxOf(VN_PAL_RAMP_KEYS);
    const int last = rampKeys.rbegin()->first;
    const auto columnNow = [&] { return std::clamp(pointer().first - box.x1, 0, last); };
    int column = columnNow();
    if (device == VN_buttonMiddle) {
        // If there is a key in this column already, it gets the new colour instead. In this way
        // the keys at the ends can be recoloured, although they can't be moved.
        rampKeys[column] = colourOf(work->palette.foreground);
        redraw();
    }
    const auto nearest =
        std::ranges::min_element(rampKeys, {}, [=](const auto &key) { return abs(key.first - column); });
    // A click must hit a key within two columns.
    if (abs(nearest->first - column) > 2 || nearest->first == 0 || nearest->first == last)
        return;
    if (device == VN_buttonRight) {
        rampKeys.erase(nearest);
        return;
    }
    for (column = nearest->first; vn_stillHeld(device);) {
        const int target = columnNow(), from = column, direction = target > column ? 1 : -1;
        // Goes column by column, even if the pointer has jumped, so that keys in between are
        // pushed along and not passed. It stops where push finds no more room.
        while (column != target && push(rampKeys, column, direction))
            column += direction;
        if (column != from)
            redraw();
    }
}

// ---- Clicks on entries

void vn_PaletteEditor::pick(int entry, bool isForeground)
{
    vn_Palette &palette = work->palette;
    int &picked = isForeground ? palette.foreground : palette.background,
        &other = isForeground ? palette.background : palette.foreground;
    // Keeps the two colours on different entries: with foreground 3 and background 7, picking 7 as
    // foreground makes 3 the background.
    if (other == entry)
        other = picked;
    picked = entry;
}

// Returns the entry below the pointer. While the pointer is above or below the grid, the grid scrolls.
int vn_PaletteEditor::draggedEntry()
{
    const Box box = boxOf(VN_PAL_GRID);
    const auto [x, y] = pointer();
    if (y < box.y1 || y > box.y2) {
        VN_textviewSetTopItem(dialog, item(VN_PAL_SCROLL), topRow() + (y < box.y1 ? 1 : -1));
        vn_waitToRepeat();
    }
    // The lowest y that still belongs to the last visible row. Clamping to it lets a drag below
    // the grid reach the entries that scroll into view.
    const int lowest = box.y2 - 1 - shownRows * cellSize();
    // Empty cells after the end count as the last entry. A pointer left or right of the grid still
    // gives -1.
    return std::min(entryAt(x, std::clamp(y, lowest, box.y2 - 2)), work->palette.size() - 1);
}

static bool holdsControl()
{
    return gl::getbutton(gl::LEFTCTRLKEY) || gl::getbutton(gl::RIGHTCTRLKEY);
}

static bool holdsLockKey()
{
    // Shift and Ctrl are excluded because Shift selects and Ctrl+L is a shortcut of the menu.
    return !vn_shiftHeld() && !holdsControl() && gl::getbutton(gl::LKEY);
}

// With Shift, clicks select; with L, they lock; otherwise the buttons choose the two colours to draw with.
void vn_PaletteEditor::clickGrid(int device)
{
    vn_Palette &palette = work->palette;
    // Taken before the drag, so that entries get their old selection back when a drag with the
    // middle button shrinks again.
    const vn_Palette former = palette;
    const bool selects = vn_shiftHeld(), locks = holdsLockKey();
    const bool isLeft = device == VN_buttonLeft, isMiddle = device == VN_buttonMiddle;
    const auto [startX, startY] = pointer();
    const int first = entryAt(startX, startY);
    if (first < 0)
        return;
    if (first >= palette.size()) {
        // A left click on an empty cell fills up the last row, or adds a row if it is full: with
        // 16 columns, 40 entries would become 48, and so would 32.
        if (isLeft && !selects && !locks && mode == NONE && palette.size() < vn_maxPaletteEntries)
            vn_paletteResize(*work, std::min((palette.size() / columns + 1) * columns, vn_maxPaletteEntries));
        return;
    }
    const bool wasSelected = palette.entries[size_t(first)].isSelected;
    int last = -1;
    do {
        const int entry = draggedEntry();
        // Skips rounds without a new entry, so that the right button toggles a lock once per visit
        // and not in every round. In this loop, continue still tests whether the button is held.
        if (entry < 0 || entry == std::exchange(last, entry))
            continue;
        if (selects) {
            for (int i = 0; i < palette.size(); ++i) {
                vn_PaletteEntry &changed = palette.entries[size_t(i)];
                const bool isIn = i >= std::min(first, entry) && i <= std::max(first, entry);
                // Left selects exactly the range. Middle gives the range the opposite of the first
                // entry's old state and leaves the rest as it was. Right clears the selection.
                // Held entries are treated as if outside the range.
                changed.isSelected = isIn && !changed.isHeld
                                         ? isLeft || (isMiddle && !wasSelected)
                                         : isMiddle && former.entries[size_t(i)].isSelected;
            }
        } else if (locks) {
            bool &isLocked = palette.entries[size_t(entry)].isLocked;
            isLocked = isLeft || (!isMiddle && !isLocked);
        } else if (isLeft || isMiddle) {
            pick(entry, isLeft);
        }
        showFields();
        redraw();
    } while (vn_stillHeld(device));
}

// ---- Events

// Escape cancels a command that waits for a second choice. With Ctrl, some letters are shortcuts for the menu "Edit".
bool vn_PaletteEditor::pressKey(const VN_Event &event)
{
    if (event.device == gl::ESCKEY && mode != NONE) {
        endMode();
        show();
        return true;
    }
    // in the order of the menu "Edit"
    constexpr int letters[] = {gl::XKEY, gl::CKEY, gl::VKEY, gl::FKEY, gl::LKEY, gl::AKEY, gl::TKEY};
    const auto letter = std::ranges::find(letters, event.device);
    // Asking for the state of the key itself ignores the event of its release.
    const bool isPressed = letter != std::end(letters) && gl::getbutton(event.device) && holdsControl();
    if (!isPressed || mode != NONE)
        return false;
    commit();
    // The position of the letter is the number of the command, X being 0 and C being 1, so both
    // lists must keep the same order.
    editCommand(int(letter - letters), isOn(VN_PAL_FOLLOW));
    show();
    return true;
}

void vn_PaletteEditor::followLockKey()
{
    // Called after each event of the loop, but the status changes only when the key goes down or
    // up.
    if (tellsOfLocks == holdsLockKey())
        return;
    tellsOfLocks = !tellsOfLocks;
    if (tellsOfLocks)
        VN_statusDisplayMouse("Lock entry", "Unlock entry", "Toggle entry lock");
    else
        VN_statusDisplayMouse("", "", "");
    if (mode == NONE)
        VN_displayStatus(tellsOfLocks ? "Palette entries locking" : "");
}

void vn_PaletteEditor::undoWhileHeld(const std::function<void(bool isRedo)> &step)
{
    while (VN_isSupraModeValid(VN_KEYMODE_HISTORY)) {
        short value = 0;
        const int device = gl::qread(&value);
        // Devices from REDRAW on are put back into the queue, and the loop ends so that the dialog
        // can handle them.
        if (device >= gl::REDRAW) { // for the dialog
            gl::qenter(device, value);
            return;
        }
        if (!value || (device != VN_buttonLeft && device != VN_buttonRight))
            continue;
        // A pending change of colour must become a step first, so that undo takes back that one
        // before older ones. A command waiting for its second choice is cancelled.
        commit();
        endMode();
        step(device == VN_buttonRight);
    }
}

int vn_PaletteEditor::run(std::initializer_list<int> ends, const std::function<void()> &showState,
                          const std::function<void(const VN_Event &)> &clicked)
{
    showState();
    VN_dialogDraw(dialog);
    dialog->active = -1; // so that held keys aren't typed into a text field
    for (;;) {
        beforeWait();
        const VN_Event click = *VN_dialogHandleEvent(dialog); // copied, as the commands read further events
        followLockKey();
        if (click.type == VN_EVENT_DIALOG_NONE || click.code <= 0) {
            // Without a click and without a shortcut nothing can have changed except the scroll
            // position, so the items aren't shown anew.
            if (!pressKey(click)) {
                followScrollBar();
                continue;
            }
        } else if (!handle(click)) {
            // handle has committed and ended a waiting command by now, so nothing is pending when
            // the loop returns to the host.
            if (std::ranges::find(ends, click.code) != ends.end())
                return click.code;
            clicked(click);
            // The host's callback may have changed the palette, for example by undo.
            show();
        }
        showState();
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
}

bool vn_PaletteEditor::handle(const VN_Event &event)
{
    // Typing or dragging in the fields changes the colour through the refresh hooks before the
    // click arrives here, so this closes that change as a step.
    commit();
    const auto match = std::ranges::find(items, uint8_t(event.code));
    // Codes of 0 or less are excluded, since 0 marks the parts that the dialog lacks and would
    // match one of them.
    if (event.code <= 0 || match == items.end()) {
        if (event.code > 0)
            endMode();
        return false;
    }
    // The position in the table is the number of the part. For clicks on the grid, the colours and
    // the ramp, the value tells the mouse button.
    const int part = int(match - items.begin()), device = event.value;
    if (part == VN_PAL_GRID)
        clickGrid(device);
    else if (part == VN_PAL_COLOURS || part == VN_PAL_RAMP)
        pickColour(part, device);
    else if (part == VN_PAL_RAMP_KEYS)
        editRamp(device);
    else
        command(part);
    // The colour fields and the parts from VN_PAL_ARROWS on need no full update here. This relies
    // on the order in which the parts are numbered.
    const bool isColour = part >= VN_PAL_FIELDS && part < VN_PAL_FIELDS + 4;
    if (!isColour && part < VN_PAL_ARROWS)
        show();
    else if (part == VN_PAL_FRACTIONS)
        showFields();
    return true;
}
