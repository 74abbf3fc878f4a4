// Questions and notices: some lines of text, with buttons named by the caller. Without input they return at once.

#include "editor/ui/request.h"

#include <algorithm>
#include <initializer_list>
#include <string.h>
#include <strings.h>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/system/hardware.h"
#include "core/system/user.h"
#include "dialogs/long_notice.h"
#include "dialogs/notice.h"
#include "dialogs/question_of_four.h"
#include "dialogs/question_of_three.h"
#include "dialogs/question_of_two.h"
#include "dialogs/typed_question.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/numbers.h"
#include "platform/gl/gl.h"

using Texts = std::initializer_list<const char *>;

static int widthOf(const char *text)
{
    return text ? int(strlen(text)) * VN_texwidth : 0;
}

static void placeItem(VN_Scroll *item, int x, int y, int width, int height)
{
    item->x1 = x;
    item->y1 = y;
    item->x2 = x + width;
    item->y2 = y + height;
}

// Lays out the dialog in the middle of the screen: the lines below each other, the buttons below them at the right. The
// size follows the texts; only lines longer than the screen are cut.
static void layOut(__VN_Dialog *dialog, Texts buttons, Texts lines)
{
    constexpr int MARGIN = 20, GAP = 10, LEAST_BUTTON = 84, LEAST_WIDTH = 300;
    const int row = VN_texheight + 6, buttonHeight = VN_texheight + 11, buttonCount = int(buttons.size());

    int buttonWidth = LEAST_BUTTON, width = LEAST_WIDTH, rows = 0, lineCount = 0;
    for (const char *title : buttons)
        buttonWidth = std::max(buttonWidth, widthOf(title) + 2 * GAP);
    width = std::max(width, buttonCount * (buttonWidth + GAP) - GAP);
    const auto isTyped = [&](int line) { return dialog->items[buttonCount + line].type == VN_ITEM_TEXTEDIT; };
    for (const char *line : lines) {
        width = std::max(width, widthOf(line));
        if (widthOf(line) || isTyped(lineCount))
            rows = lineCount + 1;
        ++lineCount;
    }
    width = std::min(width, VN_xmaxscreen - 4 * MARGIN);

    const int height = 3 * MARGIN + rows * row + buttonHeight;
    dialog->x1 = (VN_xmaxscreen - width) / 2 - MARGIN;
    dialog->x2 = dialog->x1 + width + 2 * MARGIN;
    dialog->y1 = (VN_ymaxscreen - height) / 2;
    dialog->y2 = dialog->y1 + height;
    dialog->defined = {};

    VN_Scroll *item = dialog->items;
    for (int i = 0; i < buttonCount; ++i)
        placeItem(item++, dialog->x2 - MARGIN - (buttonCount - i) * (buttonWidth + GAP) + GAP,
                  dialog->y1 + MARGIN, buttonWidth, buttonHeight);
    // Empty lines between others take room; empty lines at the end don't.
    for (int i = 0; i < lineCount; ++i, ++item) {
        item->visible = i < rows;
        const int y = dialog->y2 - MARGIN + 8 - (i + 1) * row;
        if (isTyped(i))
            placeItem(item, dialog->x1 + MARGIN, y - 8, width, VN_ascend + 10);
        else if (item->visible)
            placeItem(item, dialog->x1 + MARGIN, y, width, VN_ascend + 2);
        else
            placeItem(item, dialog->x1 + MARGIN + 3 * i, dialog->y2 - MARGIN / 2, 1, 1);
    }
}

static int firstButtonNamed(Texts buttons, Texts words)
{
    int number = 0;
    for (const char *title : buttons) {
        for (const char *word : words)
            if (title && strcasecmp(title, word) == 0)
                return number;
        ++number;
    }
    return -1;
}

// Returns the number of the button that changes nothing, from 0; -1: none
static int cancelButtonOf(Texts buttons)
{
    if (buttons.size() == 1)
        return 0; // the only button of a notice
    const int cancelButton = firstButtonNamed(buttons, {"Cancel", "Exit", "Cancel All"});
    return cancelButton >= 0 ? cancelButton : firstButtonNamed(buttons, {"No", "Stop"});
}

// Returns the number of the button that the Return key presses if something may be lost. When the user is asked about
// several files in a row, "No" is for this file only, so it is less harmful than "Cancel All"
static int harmlessButtonOf(Texts buttons)
{
    const int refuseButton =
        firstButtonNamed(buttons, {"Cancel All"}) >= 0 ? firstButtonNamed(buttons, {"No"}) : -1;
    return refuseButton >= 0 ? refuseButton : cancelButtonOf(buttons);
}

// In these dialogs the buttons are the first items, then come the lines; the last line may be a text field. Returns the
// number of the pressed button, from 0; -1: the dialog wasn't shown
static int ask(int dialogNumber, Texts buttons, Texts lines, bool returnCancels = false)
{
    __VN_Dialog *dialog = VN_dialogOpen(dialogNumber);
    if (!dialog || dialog->nitems < int(buttons.size() + lines.size()))
        return -1;

    VN_setTitle(dialog, buttons.size() == 1 ? "Notice" : "Question");
    layOut(dialog, buttons, lines);
    dialog->cancelItem = cancelButtonOf(buttons);
    dialog->defaultItem = returnCancels ? harmlessButtonOf(buttons) + 1 : 1;
    int item = 0;
    for (const char *title : buttons)
        VN_setItemTitle(dialog, ++item, title ? title : "");
    for (const char *line : lines) {
        VN_setItemTitle(dialog, ++item, line ? line : "");
        VN_setTexed(dialog, item, line ? line : "");
    }

    VN_dialogDraw(dialog);
    int pressed = 0;
    try {
        while (pressed < 1 || pressed > int(buttons.size()))
            pressed = VN_dialogGetEvent(dialog);
    } catch (const gl::NoInput &) {
        pressed = 0; // the display is gone, so there won't be an answer
    }
    VN_dialogClose(dialog);
    return pressed - 1;
}

int vn_askInDialog(const vn_Question &question)
{
    constexpr int dialogNumbers[] = {dialogs::notice::DIALOG, dialogs::question_of_two::DIALOG,
                                     dialogs::question_of_three::DIALOG, dialogs::question_of_four::DIALOG};
    const bool isLong = question.lines.size() > 3;
    return ask(isLong ? int(dialogs::long_notice::DIALOG) : dialogNumbers[question.buttons.size() - 1],
               question.buttons, question.lines, question.returnCancels);
}

bool vn_isQuestion(int dialog)
{
    using namespace dialogs;
    return dialog == notice::DIALOG || dialog == long_notice::DIALOG || dialog == question_of_two::DIALOG ||
           dialog == question_of_three::DIALOG || dialog == question_of_four::DIALOG ||
           dialog == typed_question::DIALOG;
}

int dialogRequest4(const char *line1, const char *line2, const char *text, char **answer)
{
    using enum dialogs::typed_question::Item;
    const int chosen = ask(DIALOG, {"Ok", "Default", "Cancel"}, {line1, line2, text});
    if (chosen == -1)
        return -1;
    VN_getTexed(VN_dialogGet(DIALOG), TYPED, answer);
    return chosen;
}
