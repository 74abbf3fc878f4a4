#pragma once

#include "host/job.h"

class DK_Tool;
class DK_ToolGUI;
struct DevKit;

// The state that the panel edits, and messages to show there
struct PanelWork {
    Job::Pairs &inputs;                     // texture and picture; the user can change them
    std::vector<std::string> troubles = {}; // messages from the loading of the scene
    bool isSavedAfterwards = false;         // false: the user is asked before changes are lost
};

// Shows the tool's panel and a window with its picture until the user closes one. Throws Failure if there is no display
// or the library for the windows is missing.
void openPanel(DK_Tool &tool, DevKit &kit, const PanelWork &work);

// The entry function of that library
extern "C" void showWindows(DK_Tool &tool, DevKit &kit, DK_ToolGUI *(*createPanel)(DK_Tool *),
                            const PanelWork &work);
