#include "platform/viewkit/application.h"

#include <ctype.h>
#include <langinfo.h>
#include <locale.h>
#include <string.h>

#include <X11/Shell.h>
#include <X11/Xproto.h>
#include <X11/Xutil.h>
#include <Xm/ScrollBar.h>
#include <Xm/ScrolledW.h>

#include <algorithm>
#include <vector>

#include "platform/viewkit/widgets.h"

VkApp *theApplication;

// The toolkit's lists and texts handle the mouse wheel; this adds it for pages with other controls.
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

    constexpr int line = 20; // height of a line in pixels
    int value, seen, increment, page, first, end;
    XmScrollBarGetValues(bar, &value, &seen, &increment, &page);
    XtVaGetValues(bar, XmNminimum, &first, XmNmaximum, &end, nullptr);
    XmScrollBarSetValues(bar, std::clamp(value + lines * line, first, std::max(end - seen, first)), seen,
                         increment, page, True);
    return true;
}

static XtEventDispatchProc formerDispatcher;

static Boolean dispatchPress(XEvent *event)
{
    const XButtonEvent &press = event->xbutton;
    const int lines = press.button == Button4 ? -3 : press.button == Button5 ? 3 : 0;
    return (lines && scrollPage(XtWindowToWidget(press.display, press.window), lines)) ||
           formerDispatcher(event);
}

// The toolkit stores its key bindings on the display, for other programs. Displays that don't trust the program refuse
// this, as through `ssh -X`, and the error must not end the program.
static XErrorHandler formerErrorHandler;

static int ignoreRefusal(Display *display, XErrorEvent *error)
{
    const bool isRefused = error->error_code == BadAccess && error->request_code == X_ChangeProperty;
    return isRefused ? 0 : formerErrorHandler(display, error);
}

static XtLanguageProc formerLanguageProc;

// The toolkit converts its keywords to lower case by the user's locale. In Turkish, the "I" of "FONT_IS_XFT" would
// stay, and all texts would lack their font. Without a locale, names would lack their umlauts, as texts are UTF-8.
static String setLanguage(Display *display, String wanted, XtPointer data)
{
    formerLanguageProc(display, wanted, data);
    if (tolower('I') != 'i' || strcmp(nl_langinfo(CODESET), "UTF-8") != 0)
        setlocale(LC_CTYPE, "C.UTF-8");
    return setlocale(LC_ALL, nullptr);
}

VkApp::VkApp(const char *className, const char *const *defaults)
{
    XtToolkitInitialize();
    if (const XtLanguageProc former = XtSetLanguageProc(nullptr, setLanguage, nullptr); former != setLanguage)
        formerLanguageProc = former;
    context = XtCreateApplicationContext();
    XtAppSetFallbackResources(context, const_cast<char **>(defaults));

    int count = 0;
    display = XtOpenDisplay(context, nullptr, className, className, nullptr, 0, &count, nullptr);
    if (display) {
        if (const XErrorHandler former = XSetErrorHandler(ignoreRefusal); former != ignoreRefusal)
            formerErrorHandler = former;
        shell = XtAppCreateShell(className, className, applicationShellWidgetClass, display, nullptr, 0);
        formerDispatcher = XtSetEventDispatcher(display, ButtonPress, dispatchPress);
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

// ---- Events during long work

static bool isOfPointer(const XEvent &event)
{
    return event.type == ButtonPress || event.type == ButtonRelease || event.type == MotionNotify;
}

// Only collects events: toolkit functions must not be called inside XCheckIfEvent.
static Bool collect(Display *, XEvent *event, XPointer events)
{
    if (isOfPointer(*event) || event->type == KeyPress || event->type == ClientMessage ||
        event->type == FocusOut)
        reinterpret_cast<std::vector<XEvent> *>(events)->push_back(*event);
    return False; // the event stays in the queue
}

static bool mayChangeSomething(XEvent &event)
{
    const Widget widget = XtWindowToWidget(event.xany.display, event.xany.window);
    if (event.type == KeyPress)
        return !IsModifierKey(XLookupKeysym(&event.xkey, 0));
    if (event.type == FocusOut)
        return widget && vk::isTyping(widget); // leaving a field takes what was typed
    if (!isOfPointer(event))
        return true;

    constexpr unsigned buttons = Button1Mask | Button2Mask | Button3Mask;
    if (!widget || (event.type == MotionNotify && !(event.xmotion.state & buttons)))
        return false;
    const bool isBar = XmIsScrollBar(widget), isOfPage = isBar && XmIsScrolledWindow(XtParent(widget)),
               isWheel = event.type != MotionNotify && event.xbutton.button > Button3;
    return isWheel ? isBar && !isOfPage : !isOfPage && !vk::isGround(widget);
}

bool VkApp::userGoesOn()
{
    std::vector<XEvent> events;
    XEvent event;
    XCheckIfEvent(display, &event, collect, reinterpret_cast<XPointer>(&events));
    if (std::ranges::any_of(events, mayChangeSomething))
        return true;

    // Only handles as many events as were checked, since newer ones may change something.
    constexpr long ofPointer = ButtonPressMask | ButtonReleaseMask | PointerMotionMask;
    const auto count = std::ranges::count_if(events, isOfPointer);
    for (ptrdiff_t i = 0; i < count && XCheckMaskEvent(display, ofPointer, &event); i++)
        XtDispatchEvent(&event);
    if (count > 0)
        XmUpdateDisplay(shell);
    return false;
}
