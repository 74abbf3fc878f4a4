#pragma once

#include "host/job.h"

class DK_Tool;
class DK_ToolGUI;
struct DevKit;

// Shows the tool's panel and a window with its picture until the user closes one. `inputs` are the pictures on the
// tool's inputs; the user may change them. Failure: there is no display, or the library of the windows is missing
void openPanel(DK_Tool &tool, DevKit &kit, Job::Pairs &inputs);

// What that library has for it
extern "C" void showWindows(DK_Tool &tool, DevKit &kit, DK_ToolGUI *(*createPanel)(DK_Tool *),
                            Job::Pairs &inputs);
