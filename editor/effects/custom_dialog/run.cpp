// Runs the dialog of an effect or shader, from opening to Ok or Cancel. The meaning of some items depends on their
// number.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/matter/udf/element_names.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "core/system/tokens.h"
#include "editor/database/chosen_file.h"
#include "editor/database/dialogs.h"
#include "editor/effects/custom_dialog.h"
#include "editor/effects/custom_dialog/parts.h"
#include "editor/render/shader_preview.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "platform/gl/devices.h"
#include "platform/gl/no_input.h"

namespace
{

// Only dialogs whose values can be keyed have the items from VN_CUS_KEY_SET to KEY_LABEL.
enum Item { OK = 1, CANCEL, FRAME = 7, KEY_LABEL, SAVE_SHADER, ABOUT, COMMENT };

// Splits the text at newlines, so "a", an empty line and "b" give three rows, the middle one
// empty. The rows own their copies, and the list only points to them, so they are freed after the
// message box has returned.
void showText(const char *text, const char *title)
{
    std::vector<__VN_Textnode> rows;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        rows.push_back({});
        rows.back().text = stringCopy(line.c_str());
    }
    VN_Textlist list = {int32_t(rows.size()), rows.data()};
    VN_scrollingMsgBox(&list, "", title);
    for (const __VN_Textnode &row : rows)
        free(row.text);
}

// One object serves one run of a dialog. Item numbers count from 1, and 0 stands for no item.
// Three kinds of dialog share the code: those of shaders, where shader is set, those of effects in
// a shared object, where isDso is set and the effect is told of changes, and those of other
// effects, whose items are handled here alone.
class EffectDialog
{
  public:
    // The effect comes from the global vn_cusDialogEffect, not from an argument, so callers must
    // set it first, as vn_cusShowDialog does. A shader passed with a dialog of another kind is
    // ignored.
    EffectDialog(VN_CustomDialog *custom, bool edits, __VN_UDF *shownShader, const char *text)
        : dialog(custom), items(custom->dialog), edit(edits),
          shader(custom->kind == VN_SHADER_DIALOG ? shownShader : nullptr), effect(vn_cusDialogEffect),
          isDso(vn_cusIsDso(effect)),
          canKey(custom->kind == VN_SHADER_DIALOG || (effect && effect->kind == VN_CUS_WITH_ICON)),
          description(text)
    {
        // The first button with either title wins, as the loop stops once applyItem is set. Shared
        // objects get none, because press() leaves such buttons to their own functions.
        for (int i = 1; i <= items->nitems && (shader || !isDso) && !applyItem; ++i)
            if (isButton(i, "Preview") || isButton(i, "Apply"))
                applyItem = i;
    }

    int run()
    {
        // Clears the answer of the previous run. tellEffect() reads it before anything else, so an
        // old refusal would end the new dialog at the first event.
        vn_cusDialogRun = {edit, /*answer=*/0, VN_frameCurrent};
        VN_dialogClosedTmp();
        items->rgb |= shader != nullptr;
        fill();
        VN_dialogStart();
        VN_dialogDraw(items);
        // If the dialog didn't open, the event loop is skipped and result keeps its initial value,
        // cancelled. The closing steps below run in both cases.
        if (vn_isOpen(items)) {
            beginPreview();
            watchText();
            handleEvents();
            // refreshItem is set by beginPreview() exactly when it starts a preview, so the two
            // calls stay paired.
            if (refreshItem)
                vn_cusEndPreview();
        }
        VN_dialogClose(items);
        // Undoes what fill() set, so that the items don't point to this dialog after the run.
        items->source = nullptr;
        VN_dialogOpenTmp();
        for (int item = 1; isDso && item <= items->nitems; ++item)
            VN_cusDialogItemCallbackRemoveAll(&effect->dialog, item);
        return result;
    }

  private:
    // ---- Opening

    bool isButton(int item, const char *title) const
    {
        const VN_Scroll *button = vn_dialogItem(items, item);
        return button && button->type == VN_ITEM_BUTTON &&
               vn_textsEqual(vn_dataOf<VN_TitleData>(button)->title, title);
    }

    void show(int frame)
    {
        // Must come first, since showFrame() takes the number from here.
        vn_cusDialogRun.frame = frame;
        vn_cusShowValues(items, dialog->values.next, frame);
        showFrame();
        vn_cusShowElementNames(dialog, shader);
        // Puts the switch back to the user's choice after the items were filled again. During
        // fill() refreshItem is still 0, and beginPreview() then reads the first state from the
        // item itself.
        if (refreshItem)
            VN_setStateItem(items, refreshItem, refreshes);
    }

    void showFrame() const
    {
        // An item with this number that isn't a text field belongs to the dialog's own layout and
        // is left alone.
        if (canKey && vn_dataOf<VN_TextEdit>(items, FRAME))
            VN_setTexed(items, FRAME, std::to_string(vn_cusDialogRun.frame).c_str());
    }

    // Fills the items. An effect that doesn't exist yet can't be tried or keyed.
    void fill()
    {
        if (applyItem)
            VN_setStateGhost(items, applyItem, !edit);
        // Greys out the key items while there is nothing to key. A dialog may use these numbers
        // for items of its own, so an item is touched only if its type is the expected one: a text
        // field for FRAME, a label for KEY_LABEL, and a button for the others.
        for (int item = VN_CUS_KEY_SET; canKey && item <= KEY_LABEL && item <= items->nitems; ++item) {
            const VN_ScrollType type = item == FRAME       ? VN_ITEM_TEXTEDIT
                                       : item == KEY_LABEL ? VN_ITEM_LABEL
                                                           : VN_ITEM_BUTTON;
            if (vn_dialogItem(items, item)->type == type)
                VN_setStateGhost(items, item, !edit);
        }
        items->source = canKey && edit ? dialog : nullptr;
        // The functions of a shared object have already filled the dialog, and may have changed it.
        isDso ? showFrame() : show(VN_frameCurrent);
        if (shader && vn_dataOf<VN_TextEdit>(items, COMMENT))
            VN_setTexed(items, COMMENT, shader->description ? shader->description : "");
    }

    void beginPreview()
    {
        // Goes through all items without stopping, so if several switches have this symbol, the
        // last one counts.
        for (int i = 1; shader && i <= items->nitems; ++i)
            if (const auto *toggle = vn_dataOf<VN_CheckData>(items, i);
                toggle && vn_textsEqual(vn_dialogItem(items, i)->symbol, "AUTOREFRESH")) {
                refreshItem = i;
                refreshes = toggle->state;
            }
        if (refreshItem)
            vn_cusBeginPreview(dialog, shader);
    }

    // ---- Events

    void handleEvents()
    {
        // The exception is caught here and not passed on, so that run() still ends the preview,
        // closes the dialog and removes the callbacks.
        try {
            while (!isFinished)
                handle(VN_dialogHandleEvent(items));
        } catch (const gl::NoInput &) {
            end(VN_CUSDIALOG_CANCELLED); // the display was closed
        }
    }

    // Only notes the answer. The loop in handleEvents() stops after the present event, so code
    // that runs after a call which may end the dialog has to check isFinished.
    void end(int answer)
    {
        result = answer;
        isFinished = true;
    }

    // Returns whether the user leaves the dialog without one of its buttons, as not all dialogs have one for it.
    static bool leaves(const VN_Event *event)
    {
        constexpr int pressed = -1; // and not yet released
        return vn_dialogQuits || (event->device == gl::ESCKEY && event->code != pressed);
    }

    // The order matters: leaving comes first, then the effect is told, then a typed text is
    // handled, and last the clicked item. A refusal by the effect thus prevents the steps after
    // it, including Ok.
    void handle(const VN_Event *event)
    {
        if (leaves(event))
            return end(VN_CUSDIALOG_CANCELLED);
        const int item = event->type == VN_EVENT_DIALOG_NONE ? 0 : event->code;
        const VN_Scroll *scroll = vn_dialogItem(items, item);
        if (isDso && !tellEffect(item, scroll))
            return end(vn_cusDialogRun.answer == VN_CUS_STOP ? VN_CUSDIALOG_STOPPED : VN_CUSDIALOG_FAILED);
        // Comes before the return below, so that a typed frame also takes effect when the event
        // belongs to no item. If the typed item is the clicked one, it is handled further down
        // instead, and not twice.
        if (const int typed = vn_dialogTypedItem(items); typed && typed != item)
            handleChange(typed);
        if (!scroll) {
            VN_shdbUINeedRefresh();
            return;
        }

        // For a shared object tellEffect() has already done this. A second call would switch a
        // check box back.
        if (!isDso)
            toggle(item);
        // Must follow the toggling, to read the new state.
        if (item == refreshItem)
            refreshes = vn_dataOf<VN_CheckData>(scroll)->state;
        // A button can have both a symbol and a standard number, so both are tried. Browsing may
        // have ended the dialog with a failure, which a standard button such as Ok must not
        // replace.
        if (scroll->type == VN_ITEM_BUTTON) {
            press(item, scroll);
            if (!isFinished)
                pressStandard(item);
        } else {
            handleChange(item);
        }
    }

    void handleChange(int item)
    {
        // A new frame number shows the values at that frame. While an effect is being created the
        // number has no such meaning.
        if (canKey && edit && item == FRAME && vn_dataOf<VN_TextEdit>(items, FRAME))
            show(VN_getTexedLong(items, FRAME));
        refreshPreview();
    }

    void refreshPreview() const
    {
        if (refreshes)
            VN_customShaderballRefresh();
    }

    // Changes the state of a check box or radio button, which the click itself leaves to this
    // code. Other types of items stay as they are.
    void toggle(int item)
    {
        if (const auto *box = vn_dataOf<VN_CheckData>(items, item))
            VN_setStateItem(items, item, !box->state);
        const auto *radio = vn_dataOf<VN_RadioData>(items, item);
        if (!radio)
            return;
        // With a group, the clicked button goes on and stays on at a second click, while the
        // members listed in its group go off. Without one it works like a check box: state 1
        // becomes 0, and 0 becomes 1.
        VN_setStateItem(items, item, radio->groupCount > 0 || !radio->state);
        for (int i = 0; i < radio->groupCount; ++i)
            VN_setStateItem(items, radio->group[i], 0);
    }

    // ---- Calls to the functions of a shared object

    std::string textOf(int item) const
    {
        // Items of other types, and numbers without an item, give an empty text, so callers
        // needn't check first.
        const auto *edit = vn_dataOf<VN_TextEdit>(items, item);
        return edit ? edit->text : "";
    }

    // Notes the text of the active item, to compare with later. The active index counts from 0 but
    // items from 1, so index 2 is item 3.
    void watchText()
    {
        typedInto = items->active + 1;
        before = textOf(typedInto);
    }

    bool hasNewText() const
    {
        const auto *edit = vn_dataOf<VN_TextEdit>(items, typedInto);
        if (!edit || before == edit->text)
            return false;
        // Numbers are compared by value, as their text may be written anew without a real change:
        // from "1.0" to "1.00" isn't reported, from "0.5" to "0.6" is. Differences below 0.00001
        // don't count.
        const bool isFloat = edit->fieldType == VN_FIELD_FLOAT || edit->fieldType == VN_FIELD_FLOAT_FROM0 ||
                             edit->fieldType == VN_FIELD_FLOAT_PLAIN;
        return !isFloat || fabsf(vn_textToFloat(before.c_str()) - vn_textToFloat(edit->text)) >= 1e-5f;
    }

    // Tells the effect that an item has changed. Returns false if the effect ends the dialog.
    bool reportChange(int item)
    {
        if (vn_cusIsRefusal(vn_cusItemChanged(effect, item)))
            return false;
        // The effect's function may have changed items. They are drawn again once, and the flag is
        // cleared so that the next report starts afresh.
        if (VN_cusDialogGetDirtyFlag(&effect->dialog)) {
            VN_dialDraw(items, VN_DIALOG_REDRAW);
            VN_cusDialogSetDirtyFlag(&effect->dialog, 0);
        }
        return true;
    }

    // Tells the effect what a click has changed. A typed text is only reported when the user goes to another item.
    bool tellEffect(int item, const VN_Scroll *scroll)
    {
        // A function of the effect may have set this answer since the last event, outside of a
        // report.
        if (vn_cusIsRefusal(vn_cusDialogRun.answer))
            return false;
        // Cancel reports nothing, so a text that was typed just before is dropped. Item 2 is an
        // ordinary item if it isn't a button.
        if (!scroll || (item == CANCEL && scroll->type == VN_ITEM_BUTTON))
            return true;
        // The text was changed before the click, so the effect hears of it first. This also covers
        // a text typed just before Ok.
        if (hasNewText() && !reportChange(typedInto))
            return false;
        // Moving a slider also changes its text field, which is reported before the slider. If
        // that field is the watched one, the comparison above has already dealt with it.
        const auto *slider = vn_dataOf<VN_SliderData>(scroll);
        if (slider && vn_dialogItem(items, slider->textItem) && slider->textItem != typedInto &&
            !reportChange(slider->textItem))
            return false;
        toggle(item);
        // A click into a text field changes nothing yet. The text is compared when the user goes
        // on to another item.
        if (scroll->type != VN_ITEM_TEXTEDIT && !reportChange(item))
            return false;
        // Starts again from the present texts, which the effect may have changed during the
        // reports. Otherwise its own changes could be reported back to it.
        watchText();
        return true;
    }

    // ---- Buttons

    void press(int item, const VN_Scroll *button)
    {
        if (vn_cusBeginsWith(button, "BROWSER"))
            browse(button);
        else if (isDso)
            return;
        else if (vn_textsEqual(button->symbol, "REFRESH"))
            VN_customShaderballRefresh();
        else if (vn_cusBeginsWith(button, "SELECT"))
            vn_cusChooseElements(items, button);
        else if (item == applyItem) {
            // Apply keeps the tried values by also storing them in the dialog's list. Preview only
            // tries them.
            const bool isKept = isButton(item, "Apply");
            vn_cusTryValues(dialog, isKept);
            if (isKept)
                vn_cusTakeValues(dialog);
        }
    }

    // Puts a chosen file into the field that belongs to the button. The rest of the button's
    // symbol is the wanted suffix: "BROWSER.abc" gives ".abc", since sizeof counts the closing
    // zero and 1 is taken off.
    void browse(const VN_Scroll *button)
    {
        const int field = vn_cusFieldOf(items, button);
        const char *suffix = button->symbol + sizeof "BROWSER" - 1;
        if (!field)
            return;

        std::string path;
        if (shader) {
            const std::unique_ptr<char, void (*)(void *)> chosen(
                VN_dialogGetIconFileName(suffix, "", "Custom Browser"), free);
            path = chosen ? chosen.get() : "";
        } else {
            // This browser takes the suffix without its dot. An empty suffix makes an empty list
            // instead of a list with an empty name.
            const char *wanted = *suffix == '.' ? suffix + 1 : suffix;
            if (const auto file = vn_chooseFile(/*chapter=*/-1, {&wanted, size_t(*wanted != 0)},
                                                VN_DBLEVEL_FILES, VN_DBMODE_SELECT_FILE))
                path = file->file;
        }
        // No file was chosen, so the field keeps its text.
        if (path.empty())
            return;
        VN_setTexed(items, field, path.c_str());
        if (isDso && !reportChange(field))
            end(vn_cusDialogRun.answer == VN_CUS_STOP ? VN_CUSDIALOG_STOPPED : VN_CUSDIALOG_FAILED);
        // Takes the new path as the starting text. If the field is the active one, the next click
        // would otherwise report the same path again.
        watchText();
    }

    void pressStandard(int item)
    {
        switch (item) {
        case OK:
            accept();
            return end(VN_CUSDIALOG_ACCEPTED);
        case CANCEL:
            return end(VN_CUSDIALOG_CANCELLED);
        case SAVE_SHADER:
            if (shader)
                vn_cusSaveShader(dialog, shader);
            return;
        case ABOUT:
            if (shader && shader->shader && shader->shader->description)
                showText(shader->shader->description, "About shader");
            else if (description)
                showText(description, "About custom effect");
            return;
        default:
            break;
        }
        // The remaining numbers that matter here are the key buttons, and they need an existing
        // effect or shader.
        if (!canKey || !edit || item < VN_CUS_KEY_SET || item > VN_CUS_KEY_DELETE)
            return;
        const auto step = vn_CusKeyStep(item);
        // A key is made from what the items show now, so the values are stored before it is set.
        if (step == VN_CUS_KEY_SET)
            vn_cusTakeValues(dialog);
        const int frame = vn_cusKeyValues(dialog, step, VN_getTexedLong(items, FRAME), isDso);
        // A negative frame means there is nothing to go to, and after setting a key the items
        // already show the right values. In other cases the dialog moves on: if 24 is returned,
        // the frame field shows 24 and the items the values there.
        if (frame < 0 || step == VN_CUS_KEY_SET)
            return;
        show(frame);
        refreshPreview();
    }

    // Stores what the items show. Names are tied to their elements before the values are taken,
    // and the curves are looked at last, when the values are in place.
    void accept()
    {
        vn_cusTieElementNames(dialog, shader);
        vn_cusTakeValues(dialog);
        // An emptied comment is stored as null, which fill() shows as an empty text again.
        if (shader && vn_dataOf<VN_TextEdit>(items, COMMENT))
            VN_strSet(&shader->description, textOf(COMMENT).empty() ? nullptr : textOf(COMMENT).c_str());
        if (edit && isDso && vn_cusFlattenCurves(dialog, vn_cusDialogRun.frame))
            displayStatusWarning("Use the key button to change animated parameters.");
    }

    VN_CustomDialog *dialog;
    __VN_Dialog *items;
    // False while the effect is still being created, so there is nothing to try or key.
    const bool edit;
    __VN_UDF *shader;                  // the shader whose parameters are shown, or null
    custom_effect_list_struct *effect; // the effect whose parameters are shown, or null
    // Both are computed from effect in the constructor. Members are initialised in the order of
    // their declaration, so these must stay below it.
    const bool isDso, canKey;
    const char *description;
    int applyItem = 0, refreshItem = 0; // 0: the dialog has no such item
    int refreshes = 0;                  // 1: updates the preview after each change
    // Item whose text is watched for the effect, set by watchText() before the first event.
    int typedInto = 0;
    std::string before; // text of the item `typedInto` before the user changed it
    int result = VN_CUSDIALOG_CANCELLED;
    bool isFinished = false;
};

} // namespace

// Without items there is nothing to show, which counts as cancelled. The check must come before
// the constructor, which reads both pointers.
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description)
{
    return dialog && dialog->dialog ? EffectDialog(dialog, edit != 0, shader, description).run()
                                    : VN_CUSDIALOG_CANCELLED;
}
