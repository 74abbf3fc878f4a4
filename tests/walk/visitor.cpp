/*
 * Chooses the next mouse and keyboard steps for a running program by looking at what it shows.
 * Visitor::act() is the entry: it hands the topmost dialog to answer(), which notes what the
 * dialog offers, makes the next planned touch if it fits and otherwise turns to leave(). Without a
 * dialog, a mode that waits for the mouse gets a few gestures, and failing that an idle event is
 * posted. The steps are only returned, so each call must see the state that the steps before have
 * led to. Progress through the touches, gestures and patience is kept in the Visitor between
 * calls.
 */
#include "tests/walk/visitor.h"

#include <math.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

#include <algorithm>
#include <sstream>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/status.h"

using namespace gl;
using Steps = std::vector<Step>;

// The title comes last because it may contain spaces: dialog 12, item 3, row -1 and "Save as" give
// "12 3 -1 Save as". touchOf() reads this back.
std::string textOf(const Touch &touch)
{
    return std::to_string(touch.dialog) + " " + std::to_string(touch.item) + " " + std::to_string(touch.row) +
           " " + touch.title;
}

Touch touchOf(const std::string &text)
{
    std::istringstream words(text);
    Touch touch = {};
    words >> touch.dialog >> touch.item >> touch.row;
    // Skips the one space after the row. Otherwise the title would start with it and never equal
    // the title of an item.
    words.get();
    getline(words, touch.title);
    return touch;
}

static void add(Steps &all, const Steps &steps)
{
    all.insert(all.end(), steps.begin(), steps.end());
}

static Steps click(int x, int y, int button = LEFTMOUSE)
{
    return {pointer(x, y), press(button), release(button)};
}

static Steps click(const VN_Scroll &item, int button = LEFTMOUSE)
{
    return click((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2, button);
}

// ---- What can be done with an item

static bool isButton(const VN_Scroll &item)
{
    return item.type == VN_ITEM_BUTTON || item.type == VN_ITEM_SHADOW_BUTTON;
}

// Touches carry this title, so that answer() can tell whether an item is still the one that was
// meant. Items other than drawings and buttons have an empty one.
static std::string titleOf(const VN_Scroll &item)
{
    if (item.type == VN_ITEM_AREA)
        return "drawing";
    const auto *title = isButton(item) ? vn_dataOf<VN_TitleData>(&item) : nullptr;
    return title && title->title ? title->title : "";
}

static bool isWithinReach(const VN_Scroll &item)
{
    return item.visible && item.state != VN_STATE_GHOSTED && item.x2 > item.x1;
}

// Returns the rows to try: the first two and the last.
static std::vector<int> rowsOf(const VN_TextView &list)
{
    // The set drops repeated rows of short lists: with one row, 0, 1 and 0 leave just row 0. An
    // empty list gives no rows.
    std::set<int> rows;
    for (const int row : {0, 1, list.count - 1})
        if (row >= 0 && row < list.count && !list.entries[row].kind)
            rows.insert(row);
    return {rows.begin(), rows.end()};
}

// Returns another value than the current one, within the limits.
static std::string otherValue(const VN_TextEdit &edit)
{
    if (edit.fieldType == VN_FIELD_TEXT)
        return strcmp(edit.text, "other") == 0 ? "another" : "other";
    const bool isWhole = edit.fieldType == VN_FIELD_INT || edit.fieldType == VN_FIELD_INT_FROM0 ||
                         edit.fieldType == VN_FIELD_INT_FROM1 || edit.fieldType == VN_FIELD_INT_PLAIN;
    const double value = atof(edit.text), step = isWhole ? 1 : 0.25;
    // Equal limits mean that there are none. A value that would rise above the maximum goes down
    // instead: 0.90 with a maximum of 1 becomes 0.65, as 1.15 is too much.
    const bool isLimited = edit.max > edit.min;
    const double other = !isLimited || value + step <= edit.max ? value + step : value - step;
    char text[32];
    snprintf(text, sizeof text, isWhole ? "%.0f" : "%.2f", other);
    return text;
}

// Menus read the keyboard continuously and keep moving while a key is held.
static Steps pressInMenu(int key)
{
    return {polls(99), press(key), polls(3), release(key)};
}

// The row matters for lists only, where -1 counts as the first. The kind of data that an item
// holds decides how it is used, and the type decides for the rest.
static Steps use(const VN_Scroll &item, int row)
{
    if (const auto *edit = vn_dataOf<VN_TextEdit>(&item)) {
        Steps steps = click(item, RIGHTMOUSE); // selects all
        for (const char character : otherValue(*edit))
            steps.push_back(type(character));
        return steps;
    }
    if (const auto *list = vn_dataOf<VN_TextView>(&item)) {
        // Here the row is the number of an icon, with 110 pixels from one to the next: icon 1 is
        // clicked at x1 + 150.
        if (list->count == 0) // icons
            return click(item.x1 + 40 + 110 * std::max(row, 0), item.y2 - 40);
        // Rows are 20 pixels high and counted down from the upper edge, less those scrolled away:
        // row 3 with topRow 1 is clicked at y2 - 50.
        return click(item.x1 + 30, item.y2 - 10 - 20 * (std::max(row, 0) - list->topRow));
    }
    if (const auto *popup = vn_dataOf<VN_PopupData>(&item)) {
        Steps steps = click(item);
        // Near the end of the menu the arrow goes up, as there may be no entry below: with count
        // 5, this is so from current 3 on.
        const bool isLast = popup->menu && popup->menu->current >= popup->menu->count - 2;
        add(steps, pressInMenu(isLast ? UPARROWKEY : DOWNARROWKEY));
        add(steps, pressInMenu(RETKEY));
        return steps;
    }
    if (const auto *colour = vn_dataOf<VN_StructColSliders>(&item)) {
        // A colour is changed through the first input field within reach in its inner dialog.
        // Without one there are no steps.
        for (int i = 0; colour->subDialog && i < colour->subDialog->nitems; ++i)
            if (const VN_Scroll &subItem = colour->subDialog->items[i];
                subItem.type == VN_ITEM_TEXTEDIT && isWithinReach(subItem))
                return use(subItem, -1);
        return {};
    }
    // Sliders are clicked a quarter of the way along, since one that stands in the middle wouldn't
    // change with a click there: from 100 to 300, this is 150.
    if (item.type == VN_ITEM_HSLIDER)
        return click((3 * item.x1 + item.x2) / 4, (item.y1 + item.y2) / 2);
    if (item.type == VN_ITEM_VSLIDER)
        return click((item.x1 + item.x2) / 2, (3 * item.y1 + item.y2) / 4);
    return click(item);
}

// Returns the rows that use() can be called with: -1 for an item used as a whole, and nothing for
// one that is to be left alone. A radio button that is on is left out, as a click wouldn't change
// it, and so is a slider that has a text item.
static std::vector<int> waysToUse(const VN_Scroll &item)
{
    const auto *slider = vn_dataOf<VN_SliderData>(&item);
    const auto *radio = vn_dataOf<VN_RadioData>(&item);
    if (!isWithinReach(item) || item.type == VN_ITEM_LABEL || item.type == VN_ITEM_PLACEHOLDER ||
        item.type == VN_ITEM_ARROWS || (slider && slider->textItem) || (radio && radio->state))
        return {};
    const auto *list = vn_dataOf<VN_TextView>(&item);
    if (list && list->count > 0)
        return rowsOf(*list);
    // A list without rows but with an attachment holds icons, of which the first two are tried.
    return list && item.attachment ? std::vector{0, 1} : list ? std::vector<int>() : std::vector{-1};
}

// ---- Leaving a dialog

// Returns the button with one of these texts.
static const VN_Scroll *button(const __VN_Dialog &dialog, std::initializer_list<const char *> texts)
{
    // The order of the texts outranks that of the items: "Cancel" is found before "No", wherever
    // they stand.
    for (const char *text : texts)
        for (int i = 0; i < dialog.nitems; ++i)
            if (isButton(dialog.items[i]) && strcasecmp(titleOf(dialog.items[i]).c_str(), text) == 0)
                return &dialog.items[i];
    return nullptr;
}

static const VN_Scroll *cancelButton(const __VN_Dialog &dialog)
{
    const VN_Scroll *named = button(dialog, {"Cancel", "No", "Exit"});
    // Unlike defaultItem, cancelItem is counted from 0, while vn_dialogItem() counts from 1.
    return named ? named : vn_dialogItem(&dialog, dialog.cancelItem + 1);
}

static const VN_Scroll *acceptButton(const __VN_Dialog &dialog)
{
    if (const VN_Scroll *named = button(dialog, {"Ok", "Yes", "Accept", "Apply", "Exit", "Close", "Delete"}))
        return named;
    const VN_Scroll *usual = vn_dialogItem(&dialog, dialog.defaultItem);
    // A default that cancels isn't taken for acceptance. leave() then uses the Return key.
    return usual && isButton(*usual) && usual != cancelButton(dialog) ? usual : nullptr;
}

Steps Visitor::leave(const __VN_Dialog &dialog)
{
    const VN_Scroll *item = nullptr;
    if (reaction == CANCELS) {
        item = cancelButton(dialog);
        // A dialog with nothing but "Ok" is a notice. Pressing it cancels nothing, so hasCancelled
        // isn't set for it.
        const VN_Scroll *notice = item ? nullptr : button(dialog, {"Ok"});
        hasCancelled |= !notice;
        item = item ? item : notice;
    } else {
        item = acceptButton(dialog);
    }
    pressed.insert(std::to_string(dialog.number) + " " + (item ? titleOf(*item) : ""));
    // A button may be refused and the dialog stay open. When patience runs low, Escape is tried
    // instead, whatever the reaction.
    if (item && patience > 20)
        return click(*item);
    if (!item && reaction != CANCELS && patience > 20) // edits on top of a value
        return {press(RETKEY), release(RETKEY)};
    return {press(ESCKEY), release(ESCKEY)};
}

// ---- Actions

// Changes each number and switches each check box. Numbers rise, as many stand for a start and an end.
static Steps changeAll(const __VN_Dialog &dialog)
{
    Steps all;
    char digit = '2';
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        if (!item.visible || item.state == VN_STATE_GHOSTED)
            continue;
        if (item.type == VN_ITEM_TEXTEDIT) {
            add(all, click(item, RIGHTMOUSE));
            all.push_back(type(digit));
            // After 9 the digits start again at 2, so the numbers rise over eight fields at most.
            digit = digit == '9' ? '2' : char(digit + 1);
        } else if (item.type == VN_ITEM_CHECKBOX || item.type == VN_ITEM_RADIO) {
            add(all, click(item));
        }
    }
    return all;
}

static Steps changeNumbers(const __VN_Dialog &dialog)
{
    Steps all;
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        const auto *edit = vn_dataOf<VN_TextEdit>(&item);
        // The condition before the question mark covers both tests: an input field within reach
        // counts unless it holds text, and any other item only if it is a set of colour sliders.
        if (!waysToUse(item).empty() && edit ? edit->fieldType != VN_FIELD_TEXT
                                             : item.type == VN_ITEM_COLSLIDERS)
            add(all, use(item, -1));
    }
    return all;
}

// Most buttons work on the rows chosen in lists beside them and on the text of input fields, so these must not be
// empty.
static Steps prepare(const __VN_Dialog &dialog)
{
    Steps steps;
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        const std::vector<int> uses = waysToUse(item);
        const auto *edit = vn_dataOf<VN_TextEdit>(&item);
        const auto *list = vn_dataOf<VN_TextView>(&item);
        // A list with a chosen row is left alone, as another click might change the choice.
        const bool isChosen = list && std::any_of(list->entries, list->entries + list->count,
                                                  [](const __VN_Textnode &row) { return row.selected; });
        if (!uses.empty() && ((edit && !*edit->text) || (list && list->count && !isChosen)))
            add(steps, use(item, uses.front()));
    }
    return steps;
}

Steps Visitor::answer(const __VN_Dialog &dialog)
{
    ++dialogs;
    if (looks)
        looks(dialog);
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        // These two buttons are left to leave(), so they aren't offered as touches.
        if (&item != acceptButton(dialog) && &item != cancelButton(dialog))
            for (const int row : waysToUse(item))
                offers.insert({dialog.number, i + 1, row, titleOf(item)});
    }
    // The dialog of the last touch is on top again, so that touch didn't lead away from it.
    // Clearing last keeps it from being counted twice.
    if (last.dialog == dialog.number)
        staying.insert(last);
    last = {};
    // Item 0 stands for all numbers of the dialog. If there are none to change, the next touch
    // gets its turn in the same call.
    if (done < touches.size() && touches[done].dialog == dialog.number && touches[done].item == 0) {
        ++done;
        if (Steps all = changeNumbers(dialog); !all.empty())
            return all;
    }
    if (done < touches.size()) {
        const Touch &next = touches[done];
        // A touch that doesn't fit this dialog stays the next one. The dialog is left, and the
        // touch is tried again on whatever is shown then.
        const VN_Scroll *item = next.dialog == dialog.number ? vn_dialogItem(&dialog, next.item) : nullptr;
        if (item && isWithinReach(*item) && titleOf(*item) == next.title) {
            ++done;
            last = next;
            Steps steps = isButton(*item) ? prepare(dialog) : Steps();
            add(steps, use(*item, next.row));
            return steps;
        }
    }
    // Each dialog number is changed once only. Otherwise the dialog would be changed on every call
    // and never left.
    if (reaction == CHANGES && changed.insert(dialog.number).second)
        if (Steps all = changeAll(dialog); !all.empty())
            return all;
    return leave(dialog);
}

// Clicks and drags in the front view, over the crate and the ball, or at the given place.
Steps Visitor::gesture()
{
    hasCancelled = false; // this click may change something again
    // The place is asked for once, before the first gesture, and goes by the prompt of the mode.
    // Without an answer, the gestures in the front view are used.
    if (gestures == 0 && aims) {
        picked = aims(VN_currentLeftmouse);
        drags = true;
    }
    if (picked) {
        constexpr int buttons[] = {LEFTMOUSE, MIDDLEMOUSE, RIGHTMOUSE};
        // The place gets the left, middle and right button in turn. The index stays within the
        // array because act() asks for gestures only while fewer than 3 are made.
        const int button = buttons[gestures++], x = picked->x, y = picked->y;
        if (!drags)
            return click(x, y, button);
        return {pointer(x, y), press(button), pointer(x + 10, y + 10), pointer(x + 30, y + 20),
                release(button)};
    }
    const VN_Irect &area = VN_template.views[0].viewport;
    // In a viewport of 600 by 400 starting at 0, the centre is 300, 200, and the drag goes from
    // 260, 190 to 340, 230.
    const int x = (area.xmin + area.xmax) / 2, y = (area.ymin + area.ymax) / 2;
    switch (gestures++) {
    case 0:
        return click(x, y);
    case 1:
        return {pointer(x - 40, y - 10), press(LEFTMOUSE), pointer(x - 20, y + 5), pointer(x + 40, y + 30),
                release(LEFTMOUSE)};
    default:
        return click(x + 30, y, RIGHTMOUSE);
    }
}

Steps Visitor::act()
{
    const bool isMode = VN_currentLeftmouse && *VN_currentLeftmouse;
    --patience;
    std::vector<__VN_Dialog *> shown = vn_dialogsShown();
    // These count only if no other dialog is shown, and at most one is added, as the list is no
    // longer empty after that.
    for (__VN_Dialog &each : VN_systemDialog)
        if (shown.empty() && each.window != -1) // an edit on top of a value
            shown.push_back(&each);
    if (!shown.empty()) {
        idle = 0;
        return answer(*shown.back());
    }
    // Changes are still being gathered, but there is neither a dialog nor a mode through which
    // they could be finished.
    if (vn_historyClusterIsOpen() && !isMode)
        isAtALoss = true;
    // After three gestures the mode is given no more, and the idle count rises. The prompt of the
    // first mode is the one kept.
    if (isMode && gestures < 3) {
        if (prompt.empty())
            prompt = VN_currentLeftmouse;
        return gesture();
    }
    ++idle; // the next dialog may still have to open
    return {post(INPUTCHANGE, VN_sysid)};
}
