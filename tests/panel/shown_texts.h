#pragma once

#include <X11/Intrinsic.h>

#include <string>

// All texts in a window or dialog, a line for each control: what it says, its value, whether it is on or grey, and the
// help that appears when the pointer rests on it
std::string textsIn(Widget container);

std::string labelOf(Widget label);
