/*
 * Shows modal dialogs and waits for their answer in an event loop of its own. On first use,
 * postAndWait creates the widgets through the virtual createDialog; each time it then calls
 * bringUpToDate, shows the box and handles events until a callback, the end of the program or the
 * loss of the widgets ends the wait. The open dialogs form a stack through `innermost`, so that
 * complain reaches the one on top. The file dialog and the message dialog change only the creation
 * and refresh steps.
 */
#include "platform/viewkit/dialog.h"

#include <Xm/FileSB.h>
#include <Xm/MessageB.h>
#include <Xm/Protocols.h>

#include <filesystem>
#include <utility>

#include "platform/viewkit/application.h"
#include "platform/viewkit/widgets.h"

static VkGenericDialog *innermost; // the innermost open dialog

Widget VkGenericDialog::createDialog(Widget parent)
{
    const vk::Text ok("Ok"), cancel("Cancel"), none(" \n "); // room for most complaints
    // Without XmNautoUnmanage off, the toolkit would take the dialog down at Ok even if mayClose
    // refuses. XmDO_NOTHING leaves closing the window to the protocol callback that postAndWait
    // adds.
    Arg arguments[] = {
        {const_cast<char *>(XmNdialogStyle), XmDIALOG_FULL_APPLICATION_MODAL},
        {const_cast<char *>(XmNautoUnmanage), False},
        {const_cast<char *>(XmNdefaultButtonType), XmDIALOG_NONE}, // Return belongs to text fields
        {const_cast<char *>(XmNdeleteResponse), XmDO_NOTHING},
        {const_cast<char *>(XmNmessageString), reinterpret_cast<XtArgVal>(XmString(none))},
        {const_cast<char *>(XmNokLabelString), reinterpret_cast<XtArgVal>(XmString(ok))},
        {const_cast<char *>(XmNcancelLabelString), reinterpret_cast<XtArgVal>(XmString(cancel))}};
    const Widget dialog =
        XmCreateTemplateDialog(parent, const_cast<char *>(name()), arguments, XtNumber(arguments));
    complaints = XmMessageBoxGetChild(dialog, XmDIALOG_MESSAGE_LABEL);
    XColor red, exact;
    if (XAllocNamedColor(XtDisplay(dialog), DefaultColormapOfScreen(XtScreen(dialog)), "#b02000", &red,
                         &exact))
        XtVaSetValues(complaints, XmNforeground, red.pixel, nullptr);
    return dialog;
}

bool VkGenericDialog::complain(const std::string &sentence)
{
    // File and message dialogs have no label for complaints, so this returns false while one of
    // them is innermost, even if a dialog below it has room.
    if (!innermost || !innermost->complaints)
        return false;
    constexpr int lines = 2;
    vk::setWrapped(innermost->complaints, sentence, lines);
    return true;
}

int VkGenericDialog::postAndWait(Widget parent)
{
    // The host's context, since the host may not use VkApp
    const XtAppContext context = XtWidgetToApplicationContext(parent);
    // Asked again before each event, so that quit(), or the exit flag of a host without VkApp,
    // ends the wait.
    const auto isRunning = [context] {
        return theApplication ? theApplication->isRunning() : !XtAppGetExitFlag(context);
    };
    // A dialog that is already waiting isn't opened twice: the second call returns 0, like Cancel.
    if (waiting || !isRunning())
        return 0;

    const auto end = [this](int given) {
        answer = given;
        waiting = false;
    };
    // Also true if the widgets were destroyed with their former parent; then they are made again
    // below the present one.
    if (!baseWidget()) {
        const Widget dialog = createDialog(parent);
        setBaseWidget(dialog);
        // Fields take their text first, so mayClose sees the new values. If a field refuses,
        // mayClose isn't called; if it throws, vk::on reports the failure and the dialog stays
        // open.
        vk::on(dialog, XmNokCallback, [this, end] {
            if (vk::takeTyped(baseWidget()) && mayClose())
                end(1);
        });
        vk::on(dialog, XmNcancelCallback, [end] { end(0); });
        const Atom closes = XInternAtom(XtDisplay(dialog), "WM_DELETE_WINDOW", False);
        XmAddWMProtocolCallback(
            XtParent(dialog), closes,
            [](Widget, XtPointer box, XtPointer) {
                XtCallCallbacks(Widget(box), XmNcancelCallback, nullptr);
            },
            dialog);
    }
    XtVaSetValues(XtParent(baseWidget()), XmNtitle, title.c_str(), nullptr);

    bringUpToDate();
    XtManageChild(baseWidget());
    if (complaints) { // complaints are wrapped to the width of the dialog
        // With a width of 400 and margins of 10, the label gets 380 pixels. It must not follow its
        // text, since setWrapped breaks lines by this width.
        Dimension width, margin;
        XtVaGetValues(baseWidget(), XmNwidth, &width, XmNmarginWidth, &margin, nullptr);
        XtVaSetValues(complaints, XmNrecomputeSize, False, XmNwidth, width - 2 * margin, nullptr);
    }
    // Must come before complain, which writes to the innermost dialog; the empty sentence removes
    // what is left from the last use.
    VkGenericDialog *const outer = std::exchange(innermost, this);
    complain("");
    waiting = true;
    answer = 0;
    while (waiting && baseWidget() && isRunning())
        XtAppProcessEvent(context, XtIMAll);
    // The loop may also end by quit() or by the loss of the widgets. If this stayed true, the next
    // call would return at once.
    waiting = false;
    innermost = outer;
    // Before hiding: a field that loses the focus while typing is under way would take its text,
    // even after Cancel.
    if (baseWidget())
        vk::forgetTyped(baseWidget());
    hide();

    return answer;
}

Widget FileDialog::createDialog(Widget parent)
{
    Arg arguments[] = {{const_cast<char *>(XmNdialogStyle), XmDIALOG_FULL_APPLICATION_MODAL},
                       {const_cast<char *>(XmNautoUnmanage), False},
                       {const_cast<char *>(XmNdeleteResponse), XmDO_NOTHING},
                       {const_cast<char *>(XmNresizePolicy), XmRESIZE_GROW}, // short lists must not shrink it
                       {const_cast<char *>(XmNlistVisibleItemCount), 14},
                       {const_cast<char *>(XmNtextColumns), 78}, // the list of folders gets a quarter of it
                       {const_cast<char *>(XmNpathMode), XmPATH_MODE_RELATIVE}};
    const Widget dialog =
        XmCreateFileSelectionDialog(parent, const_cast<char *>(name()), arguments, XtNumber(arguments));
    XtUnmanageChild(XtNameToWidget(dialog, "Help"));
    // These fields come from the toolkit, not from textField, so they get the keys but no state of
    // typing.
    for (const char *field : {"Text", "DirText", "FilterText"})
        vk::addKeys(XtNameToWidget(dialog, field));
    return dialog;
}

// Lists the folder of the last file again, to show new files. The last name stays and is selected, so that typing
// replaces it.
void FileDialog::bringUpToDate()
{
    const std::filesystem::path last = path();
    const std::string filter = vk::text(XtNameToWidget(baseWidget(), "FilterText"));
    XmFileSelectionDoSearch(baseWidget(), vk::Text(last.parent_path() / filter));

    const Widget field = XtNameToWidget(baseWidget(), "Text");
    vk::setText(field, last.filename());
    vk::selectAll(field);
}

std::string FileDialog::path() const
{
    // Needs the widgets, so the dialog must have been shown before. An absolute path typed as the
    // name replaces the folder, as operator/ does.
    const std::filesystem::path folder = vk::text(XtNameToWidget(baseWidget(), "DirText"));
    return folder / vk::text(XtNameToWidget(baseWidget(), "Text"));
}

namespace
{

// A dialog with one sentence. If `ok` is null, it only informs, and has no Cancel button.
class MessageDialog : public VkGenericDialog
{
  public:
    MessageDialog(const char *name, const char *title, const char *sentence, const char *ok)
        : VkGenericDialog(name), sentence(sentence), ok(ok)
    {
        setTitle(title);
    }

  protected:
    Widget createDialog(Widget parent) override
    {
        const Widget dialog = VkGenericDialog::createDialog(parent);
        Pixel foreground;
        XtVaGetValues(dialog, XmNforeground, &foreground, nullptr);
        // The sentence uses the label that otherwise holds complaints. With `complaints` null, the
        // call of complain("") in postAndWait can't erase it.
        XtVaSetValues(std::exchange(complaints, nullptr), XmNforeground, foreground, nullptr);
        // XmDIALOG_MESSAGE has no symbol: the toolkit's symbols look like black spots
        const int forKeys = ok ? XmDIALOG_CANCEL_BUTTON : XmDIALOG_OK_BUTTON; // Return must not lose anything
        XtVaSetValues(dialog, XmNdialogType, XmDIALOG_MESSAGE, XmNmessageString,
                      static_cast<XmString>(vk::Text(sentence)), XmNdefaultButtonType, forKeys, nullptr);
        if (ok)
            XtVaSetValues(dialog, XmNokLabelString, static_cast<XmString>(vk::Text(ok)), nullptr);
        else
            XtUnmanageChild(XmMessageBoxGetChild(dialog, XmDIALOG_CANCEL_BUTTON));
        return dialog;
    }

  private:
    // Only the pointers are kept, so the strings must live until createDialog has run.
    const char *const sentence, *const ok;
};

} // namespace

void showError(const char *sentence, Widget parent)
{
    MessageDialog("error", "Error", sentence, /*ok=*/nullptr).postAndWait(parent);
}

bool confirm(const char *question, const char *ok, Widget parent)
{
    // Only Ok gives 1 and thus true; Cancel, Esc, closing the window and the end of the program
    // all count as no.
    return MessageDialog("question", "Question", question, ok).postAndWait(parent);
}
