#pragma once

#include <X11/Intrinsic.h>

namespace vk
{

// Sets the help text of a control. It is shown next to the pointer when the pointer rests on the control, until the
// pointer leaves or the control is used.
void setHelp(Widget control, const char *text);

// Call before work during which no events are handled: hides the help and redraws all that waits to be drawn.
void hideHelp(Widget window);

} // namespace vk
