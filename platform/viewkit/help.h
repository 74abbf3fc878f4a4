#pragma once

#include <X11/Intrinsic.h>

namespace vk
{

// What a control does: shown beside the pointer when it rests there, until it leaves or the control is used.
void setHelp(Widget control, const char *text);

// Before work during which no events are handled: draws what was below the help, and all else that waits to be drawn.
void hideHelp(Widget window);

} // namespace vk
