#include "platform/viewkit/application.h"

#include <ctype.h>
#include <locale.h>

#include <X11/Shell.h>
#include <X11/Xproto.h>
#include <Xm/ScrollBar.h>
#include <Xm/ScrolledW.h>

#include <algorithm>

VkApp *theApplication;

// The toolkit's lists and texts know the mouse wheel, pages with other controls don't.
static bool scrollPage(Widget widget, int lines)
{
    while (widget && !XmIsScrolledWindow(widget))
        widget = XtParent(widget);
    unsigned char policy = XmAPPLICATION_DEFINED;
    Widget bar = nullptr;
    if (widget)
        XtVaGetValues(widget, XmNscrollingPolicy, &policy, XmNverticalScrollBar, &bar, nullptr);
    if (policy != XmAUTOMATIC || !bar)
        return false;

    constexpr int line = 20; // pixels
    int value, seen, increment, page, first, end;
    XmScrollBarGetValues(bar, &value, &seen, &increment, &page);
    XtVaGetValues(bar, XmNminimum, &first, XmNmaximum, &end, nullptr);
    XmScrollBarSetValues(bar, std::clamp(value + lines * line, first, std::max(end - seen, first)), seen,
                         increment, page, True);
    return true;
}

static XtEventDispatchProc dispatchOthers;

static Boolean dispatchPress(XEvent *event)
{
    const XButtonEvent &press = event->xbutton;
    const int lines = press.button == Button4 ? -3 : press.button == Button5 ? 3 : 0;
    return (lines && scrollPage(XtWindowToWidget(press.display, press.window), lines)) ||
           dispatchOthers(event);
}

// The toolkit keeps its key bindings with the display for others. One that doesn't trust us refuses that, as through `ssh -X`.
static XErrorHandler tellOthers;

static int passOverRefusal(Display *display, XErrorEvent *error)
{
    const bool isRefused = error->error_code == BadAccess && error->request_code == X_ChangeProperty;
    return isRefused ? 0 : tellOthers(display, error);
}

static XtLanguageProc setUsersLanguage;

// The toolkit finds its own words by small letters. In Turkish "FONT_IS_XFT" keeps its "I" then, and no text has a font.
static String setLanguage(Display *display, String wanted, XtPointer data)
{
    setUsersLanguage(display, wanted, data);
    if (tolower('I') != 'i')
        setlocale(LC_CTYPE, "C.UTF-8");
    return setlocale(LC_ALL, nullptr);
}

VkApp::VkApp(const char *className, const char *const *defaults)
{
    XtToolkitInitialize();
    if (const XtLanguageProc former = XtSetLanguageProc(nullptr, setLanguage, nullptr); former != setLanguage)
        setUsersLanguage = former;
    context = XtCreateApplicationContext();
    XtAppSetFallbackResources(context, const_cast<char **>(defaults));

    int count = 0;
    display = XtOpenDisplay(context, nullptr, className, className, nullptr, 0, &count, nullptr);
    if (display) {
        if (const XErrorHandler former = XSetErrorHandler(passOverRefusal); former != passOverRefusal)
            tellOthers = former;
        shell = XtAppCreateShell(className, className, applicationShellWidgetClass, display, nullptr, 0);
        dispatchOthers = XtSetEventDispatcher(display, ButtonPress, dispatchPress);
    }
    theApplication = this;
}

VkApp::~VkApp()
{
    theApplication = nullptr;
    if (shell)
        XtDestroyWidget(shell);
    XtDestroyApplicationContext(context);
}

void VkApp::handleEvent()
{
    XtAppProcessEvent(context, XtIMAll);
}
