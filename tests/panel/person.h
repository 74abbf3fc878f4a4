#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/viewkit/application.h"

// Operates the display as a person does, with real mouse and key events. Each action waits until the program has
// handled all earlier events, also while a dialog is open.
using Action = std::function<void()>;

Widget find(const std::string &path);                                   // "outer*inner"; null if there is none
Action click(const std::string &widget);                                // as soon as it is visible
Action clickLine(const std::string &list, int line);                    // counted from 1
Action choose(const std::string &optionMenu, const std::string &entry); // holds the button meanwhile
Action point(const std::string &widget);                                // moves the pointer there
void setButton(bool down); // at once, also while a frame is rendered
Action wheelDown();        // at the pointer
Action key(KeySym key, KeySym held = 0);
Action enter(const std::string &field, const std::string &text); // replaces the text; without Return
Action wait(const std::function<bool()> &condition);             // for some seconds at most

void act(std::vector<Action> actions);
