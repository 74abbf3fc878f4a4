#include "platform/viewkit/application.h"

#include <X11/Shell.h>

VkApp *theApplication;

VkApp::VkApp(const char *className, const char *const *defaults)
{
    XtToolkitInitialize();
    XtSetLanguageProc(nullptr, nullptr, nullptr);
    context = XtCreateApplicationContext();
    XtAppSetFallbackResources(context, const_cast<char **>(defaults));

    int count = 0;
    display = XtOpenDisplay(context, nullptr, className, className, nullptr, 0, &count, nullptr);
    if (display)
        shell = XtAppCreateShell(className, className, applicationShellWidgetClass, display, nullptr, 0);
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
