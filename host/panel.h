#pragma once

#include "host/job.h"

class DK_Tool;
class DK_ToolGUI;
struct DevKit;

// What the user works on there
struct PanelWork {
    Job::Pairs &inputs;                     // texture and picture; the user may change them
    std::vector<std::string> troubles = {}; // told while the scene was loaded
    bool isSavedAfterwards = false;         // else the user is asked before changes are lost
};

// Shows the tool's panel and a window with its picture until the user closes one. Failure: there is no display, or the
// library of the windows is missing
void openPanel(DK_Tool &tool, DevKit &kit, const PanelWork &work);

// What that library has for it
extern "C" void showWindows(DK_Tool &tool, DevKit &kit, DK_ToolGUI *(*createPanel)(DK_Tool *),
                            const PanelWork &work);
