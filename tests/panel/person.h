#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/viewkit/application.h"

// A person at the display, who uses a real mouse and real keys. Each action comes when the program has handled all
// that was there before, also while a dialog waits.
using Action = std::function<void()>;

Widget find(const std::string &path);                                   // "outer*inner"; null: there is none
Action click(const std::string &widget);                                // as soon as it is seen
Action clickLine(const std::string &list, int line);                    // from 1
Action choose(const std::string &optionMenu, const std::string &entry); // keeps the button down meanwhile
Action point(const std::string &widget);                                // the pointer rests there
void setButton(bool down); // at once, also while a frame is rendered
Action wheelDown();        // where the pointer is
Action key(KeySym key, KeySym held = 0);
Action enter(const std::string &field, const std::string &text); // in place of what was there; no Return
Action wait(const std::function<bool()> &condition);             // at most some seconds

void act(std::vector<Action> actions);
