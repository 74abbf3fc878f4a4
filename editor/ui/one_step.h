#pragma once

#include <functional>
#include <string>

// Whatever the user does with one event can be undone as one, and Escape gives up what takes long in it. Module clients do so
// with each event that they get. What acts while the event is still being read, as a click in a title bar, calls it itself.
// Within a command that waits for events it belongs to that command. name: what undo tells
void vn_asOneStep(const std::string &name, const std::function<void()> &act);
