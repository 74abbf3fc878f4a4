#pragma once

#include <X11/Intrinsic.h>

// The connection to the display, and the loop that hands out its events. One in a process, as the
// toolkit keeps fonts for a display that is gone; components and dialogs find it as theApplication.
class VkApp
{
  public:
    // `defaults` are resource lines, ended by null, that a user's own go before. Without a display there is none:
    // ask isRunning
    VkApp(const char *className, const char *const *defaults);
    VkApp(const VkApp &) = delete;
    VkApp &operator=(const VkApp &) = delete;
    ~VkApp();

    bool isRunning() const { return display && !ending; }
    void quit() { ending = true; } // all loops end, and dialogs that wait are cancelled
    void handleEvent();            // the next one, a timer or work in idle time; waits for it

    // Asked again and again by work that keeps events waiting: whether one of them may change something. Pages scroll
    // meanwhile
    bool userGoesOn();

    XtAppContext context;
    Display *display;
    Widget shell = nullptr; // never shown: the parent of windows

  private:
    bool ending = false;
};

extern VkApp *theApplication;
