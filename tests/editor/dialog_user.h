#pragma once

#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/system/process.h"
#include "core/system/textlist.h"
#include "dialogs/typed_question.h"
#include "draw/graphic_start.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/numbers.h"
#include "editor/ui/event.h"
#include "platform/gl/gl_test.h"
#include "tests/accepted.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/transcript.h"

// Simulates a user who works in dialogs with mouse and keys, to test commands that open them. As soon as no actions are
// left, the program behaves as without a user: no dialog opens.
class DialogUser
{
  public:
    struct Action {
        int item;               // this item is clicked
        int row = -1;           // of a list or popup menu, from 0
        std::string typed = ""; // typed before the click, replacing the text in `typedInto`
        int typedInto = 0;      // -1: at the cursor
        int button = gl::LEFTMOUSE;
        int byX = 0, byY = 0; // moves the pointer before the button is released
        int above = 0;        // clicks this far above the middle of the item
        bool isAdded = false; // Shift is held, so other rows stay selected
        int held = 0;         // this key is held while the pointer is on the item, and during the click
        bool withControl = false; // Ctrl is held, too
    };
    static Action dragged(int item, int byX, int byY) { return {item, -1, "", 0, gl::LEFTMOUSE, byX, byY}; }
    static Action typed(int item, const std::string &text) { return {item, -1, text, item}; }
    // Types into one item, then clicks another
    static Action typedThen(int item, const std::string &text, int clicked)
    {
        return {clicked, -1, text, item};
    }
    static Action added(int item, int row) { return {.item = item, .row = row, .isAdded = true}; }
    // Clicks each check box and radio button of a dialog, and types something into each field. `last` ends the dialog
    static std::deque<Action> eachControl(int dialog, int last)
    {
        std::deque<Action> all;
        const __VN_Dialog &defined = *VN_dialogGet(dialog);
        for (int i = 0; i < defined.nitems; ++i) {
            const VN_Scroll &item = defined.items[i];
            if (vn_dataOf<VN_TextEdit>(&item))
                all.push_back(typed(i + 1, std::to_string(4 + i % 4)));
            else if (vn_dataOf<VN_CheckData>(&item) || vn_dataOf<VN_RadioData>(&item))
                all.push_back({i + 1});
        }
        all.push_back({last});
        return all;
    }
    std::deque<std::deque<Action>> dialogs; // a row of actions for each dialog that opens
    std::deque<int> answers;                // buttons pressed in questions, from 0
    bool readsMessages = false;             // also after the last action
    // Tells what the views show while a dialog is open, such as the shape that it gives to a model. It is compared with
    // the accepted text
    std::function<std::string()> inViews;

    // What was shown: the lines of questions and messages, as "a|b|c", and the text of each item before each action.
    // Check boxes and radio buttons show 0 or 1. Lists show their rows: selected ones in brackets, disabled ones behind
    // a "-".
    std::vector<std::string> asked;
    std::vector<std::map<int, std::string>> seen;

    // Opens the main window and starts the simulated user.
    void begin()
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        modulePages();
        VN_standaloneRenderer = 0;
        gl::noborder();
        gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        VN_sysid = gl::winopen("main");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(),
                           /*verbose=*/1); // into the colour map of this screen
        VN_initEvent();
        gl::simulateUser(gl::Person{
            [this] { return readsMessages || !actions.empty() || !dialogs.empty() || !answers.empty(); },
            [this] { return act(); }});
    }
    void end()
    {
        for (const __VN_Dialog *dialog : vn_dialogsShown())
            ADD_FAILURE() << "The dialog " << itemName(*dialog, 0) << " stays open.";
        transcriptEnd();
        VN_sysid = 0;
        gl::resetAll();
        *this = {};
    }

    static std::string textOf(const VN_Scroll &item)
    {
        if (const auto *box = vn_dataOf<VN_CheckData>(&item))
            return std::to_string(box->state);
        if (const auto *radio = vn_dataOf<VN_RadioData>(&item))
            return std::to_string(radio->state);
        if (const auto *title = vn_dataOf<VN_TitleData>(&item))
            return title->title;
        if (const auto *edit = vn_dataOf<VN_TextEdit>(&item))
            return edit->text;
        std::string rows;
        if (const auto *list = vn_dataOf<VN_TextView>(&item))
            for (int i = 0; i < list->count; ++i) {
                const __VN_Textnode &row = list->entries[i];
                const std::string text = (row.kind ? "-" : "") + std::string(row.text);
                rows += (i ? ", " : "") + (row.selected ? "[" + text + "]" : text);
            }
        return rows;
    }

  private:
    using Steps = std::vector<gl::Step>;
    std::deque<Action> actions; // in the dialog that is open
    std::string seenInViews;

    static void click(Steps &steps, int x, int y, int button = gl::LEFTMOUSE)
    {
        steps.insert(steps.end(), {gl::pointer(x, y), gl::press(button), gl::release(button)});
    }
    static void click(Steps &steps, const VN_Scroll &item, int button = gl::LEFTMOUSE)
    {
        click(steps, (item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2, button);
    }

    Steps act()
    {
        const std::vector<__VN_Dialog *> shown = vn_dialogsShown();
        if (shown.empty())
            return {};
        const __VN_Dialog &last = *shown.back();
        const bool isTyped = last.number == dialogs::typed_question::DIALOG;
        return vn_isQuestion(last.number) && !isTyped ? answer(last) : use(last);
    }

    // The buttons come first, then the lines.
    Steps answer(const __VN_Dialog &question)
    {
        std::string lines;
        int buttons = 0;
        for (int i = 0; i < question.nitems; ++i) {
            const VN_Scroll &item = question.items[i];
            if (item.type == VN_ITEM_BUTTON)
                ++buttons;
            else
                lines += (i > buttons ? "|" : "") + textOf(item);
        }
        asked.push_back(lines);
        int button = 0;
        if (buttons > 1) {
            if (answers.empty())
                return {};
            button = answers.front();
            answers.pop_front();
        }
        transcriptDo("asked " + quotedText(lines) + ", " + textOf(question.items[button]));
        Steps steps;
        click(steps, question.items[button]);
        return steps;
    }

    Steps use(const __VN_Dialog &dialog)
    {
        const bool isNew = actions.empty() && !dialogs.empty();
        if (isNew) {
            actions = dialogs.front();
            dialogs.pop_front();
        }
        seen.emplace_back();
        for (int i = 0; i < dialog.nitems; ++i)
            seen.back()[i + 1] = textOf(dialog.items[i]);
        transcriptShow(dialog, isNew);
        if (const std::string current = inViews ? inViews() : "";
            std::exchange(seenInViews, current) != current)
            addToAccepted("in the views: " + current + "\n");
        if (actions.empty())
            return {};

        const Action action = actions.front();
        actions.pop_front();
        transcriptDo(describe(dialog, action));
        Steps steps;
        if (action.typedInto) {
            if (action.typedInto > 0)
                click(steps, dialog.items[action.typedInto - 1], gl::RIGHTMOUSE);
            for (const char character : action.typed.empty() ? "\b" : action.typed)
                steps.push_back(gl::type(character));
        }
        const VN_Scroll &item = dialog.items[action.item - 1];
        if (action.isAdded)
            steps.push_back(gl::press(gl::LEFTSHIFTKEY));
        if (action.withControl)
            steps.push_back(gl::press(gl::LEFTCTRLKEY));
        if (action.held)
            steps.insert(steps.end(), {gl::pointer((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2),
                                       gl::press(action.held), gl::polls(9)});
        if (const auto *list = vn_dataOf<VN_TextView>(&item))
            click(steps, item.x1 + 30, item.y2 - 10 - 20 * (action.row - list->topRow));
        else
            click(steps, (item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2 + action.above, action.button);
        if (action.byX || action.byY)
            steps.insert(steps.end() - 1, gl::pointer((item.x1 + item.x2) / 2 + action.byX,
                                                      (item.y1 + item.y2) / 2 + action.byY));
        if (action.isAdded)
            steps.push_back(gl::release(gl::LEFTSHIFTKEY));
        if (action.held)
            steps.push_back(gl::release(action.held));
        if (action.withControl)
            steps.push_back(gl::release(gl::LEFTCTRLKEY));
        if (const auto *popup = vn_dataOf<VN_PopupData>(&item)) {
            const int moves = action.row - std::max(popup->menu->current, 0);
            for (int i = 0; i < std::abs(moves); ++i)
                pressInMenu(steps, moves > 0 ? gl::DOWNARROWKEY : gl::UPARROWKEY);
            pressInMenu(steps, gl::RETKEY);
        }
        return steps;
    }

    static std::string describe(const __VN_Dialog &dialog, const Action &action)
    {
        std::string text;
        if (action.typedInto)
            text = (action.typedInto > 0 ? itemName(dialog, action.typedInto) + " " : "") +
                   quotedText(action.typed);
        if (action.item != action.typedInto)
            text += (text.empty() ? "" : ", ") + itemName(dialog, action.item);
        if (action.row >= 0)
            text += (action.isAdded ? " also row " : " row ") + std::to_string(action.row);
        if (action.held)
            text += action.withControl ? " with Ctrl and a key" : " with a held key";
        if (action.byX || action.byY)
            text += " dragged by " + std::to_string(action.byX) + " " + std::to_string(action.byY);
        return text;
    }

    // Menus read the keyboard continuously and keep moving while a key is held.
    static void pressInMenu(Steps &steps, int key)
    {
        steps.insert(steps.end(), {gl::polls(99), gl::press(key), gl::polls(3), gl::release(key)});
    }
};

// The simulated user is there during the lifetime of this object.
struct PresentUser : DialogUser {
    PresentUser() { begin(); }
    ~PresentUser() { end(); }
};
