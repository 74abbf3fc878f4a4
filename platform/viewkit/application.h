#pragma once

#include <X11/Intrinsic.h>

// The connection to the display, and the event loop. A process has only one, since the toolkit keeps fonts of displays
// that were closed. Components and dialogs find it as theApplication.
class VkApp
{
  public:
    // `defaults`: resource lines, ended by null, which the user's own resources override. Without a display the
    // application doesn't run: check isRunning
    VkApp(const char *className, const char *const *defaults);
    VkApp(const VkApp &) = delete;
    VkApp &operator=(const VkApp &) = delete;
    ~VkApp();

    bool isRunning() const { return display && !ending; }
    void quit() { ending = true; } // ends all loops and cancels open dialogs
    void handleEvent();            // waits for the next event, timer or idle work, and handles it

    // For long work during which events wait: returns whether one of the waiting events may change something. Pages can
    // still be scrolled
    bool userGoesOn();

    XtAppContext context;
    Display *display;
    Widget shell = nullptr; // the parent of all windows; never shown

  private:
    bool ending = false;
};

extern VkApp *theApplication;
