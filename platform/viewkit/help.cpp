#include "platform/viewkit/help.h"

#include <X11/Shell.h>
#include <Xm/Label.h>

#include <algorithm>

#include "platform/viewkit/widgets.h"

namespace vk
{

// The toolkit's own help texts appear below the control, where they would cover the messages at the bottom of the
// program's windows.

static constexpr unsigned long restTime = 500, readingTime = 12000; // milliseconds
static constexpr int border = 1;
static constexpr char background[] = "#ffffdc";

// There is only one pointer, so one help text and one timer are enough.
static Widget shown;
static XtIntervalId timer;

static void stopTimer()
{
    if (timer)
        XtRemoveTimeOut(timer);
    timer = 0;
}

// Removes the help that is shown, and cancels the help that waits for its time.
static void hide()
{
    stopTimer();
    if (shown)
        XtDestroyWidget(shown);
    shown = nullptr;
}

// Puts the help above the control, or above the pointer in a high control, and moves it inside the screen. If there is
// no room above, it goes below the pointer.
static void place(Widget help)
{
    const Screen *const screen = XtScreen(help);
    Window root, child;
    int x, y, xInside, yInside;
    unsigned buttons;
    XQueryPointer(XtDisplay(help), RootWindowOfScreen(screen), &root, &child, &x, &y, &xInside, &yInside,
                  &buttons);
    Position left, top;
    XtTranslateCoords(XtParent(help), 0, 0, &left, &top);
    Dimension width, height;
    XtVaGetValues(help, XmNwidth, &width, XmNheight, &height, nullptr);

    constexpr int arrow = 20; // height of the pointer in pixels
    const int fullWidth = width + 2 * border, over = std::max<int>(top, y - arrow) - height - 2 * border;
    XtVaSetValues(help, XmNx, std::max(std::min(x, WidthOfScreen(screen) - fullWidth), 0), XmNy,
                  over >= 0 ? over : y + arrow, nullptr);
}

struct Help {
    const Widget control;
    const Text text;
};

static void show(XtPointer pointer, XtIntervalId *)
{
    const Help &help = *static_cast<Help *>(pointer);
    timer = 0;
    hide();
    shown =
        XtVaCreatePopupShell("help", overrideShellWidgetClass, help.control, XmNborderWidth, border, nullptr);
    const Widget label = XtVaCreateManagedWidget("text", xmLabelWidgetClass, shown, XmNlabelString,
                                                 static_cast<XmString>(help.text), nullptr);
    XtVaSetValues(label, XtVaTypedArg, XmNbackground, XmRString, background, int(sizeof background), nullptr);
    XtRealizeWidget(shown);
    place(shown);
    XtPopup(shown, XtGrabNone);
    timer = XtAppAddTimeOut(
        XtWidgetToApplicationContext(shown), readingTime,
        [](XtPointer, XtIntervalId *) {
            timer = 0;
            hide();
        },
        nullptr);
}

static void followPointer(Widget control, XtPointer help, XEvent *event, Boolean *)
{
    hide();
    if (event->type == EnterNotify)
        timer = XtAppAddTimeOut(XtWidgetToApplicationContext(control), restTime, show, help);
}

void setHelp(Widget control, const char *text)
{
    Help *const help = new Help{control, Text(text)};
    XtAddEventHandler(control, EnterWindowMask | LeaveWindowMask | ButtonPressMask | KeyPressMask, False,
                      followPointer, help);
    on(control, XmNdestroyCallback, [help] {
        hide();
        delete help;
    });
}

void hideHelp(Widget window)
{
    hide();
    XmUpdateDisplay(window);
}

} // namespace vk
