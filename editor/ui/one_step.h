#pragma once

#include <functional>
#include <string>

// Runs `act` so that the user can undo all its changes in one step, and can stop long work with Escape. Module clients
// do this for each event. Code that acts while an event is still being read, such as a click in a title bar, calls it
// itself. Inside a command that waits for events, the changes become part of that command. name: the text that undo
// shows
void vn_asOneStep(const std::string &name, const std::function<void()> &act);
