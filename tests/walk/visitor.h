#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/gl/gl_test.h"

struct __VN_Dialog;
struct VN_Scroll;

// The simulated user of the walk: answers dialogs, and clicks at given places when a mode waits for the mouse. The
// contents of dialogs are read from their records, so new dialogs need no changes here.

// A single action in a dialog: pressing a button, changing a value or choosing a row
struct Touch {
    int dialog, item;  // from 1; 0: changes all numbers
    int row = -1;      // of a list
    std::string title; // of a button, as questions share their numbers
    auto operator<=>(const Touch &) const = default;
};
std::string textOf(const Touch &touch);
Touch touchOf(const std::string &text);

struct ScreenPoint {
    int x, y; // on the screen
};

enum Reaction { CONFIRMS, CHANGES, CANCELS };
constexpr const char *reactions[] = {"confirmed", "changed", "cancelled"};

class Visitor
{
  public:
    // Does these actions in their dialogs, one after the other, before leaving them. pick: what is clicked or dragged
    // in modes
    explicit Visitor(Reaction agreed, std::vector<Touch> does = {}, std::optional<ScreenPoint> pick = {},
                     bool isDragged = false)
        : reaction(agreed), touches(std::move(does)), picked(pick), drags(isDragged)
    {
    }

    bool isThere() const { return idle < 4 && patience > 0; }
    std::vector<gl::Step> act();

    std::function<void(const __VN_Dialog &)> looks = {}; // called before each action in a dialog
    // Finds what to drag in a mode, by its text for the left button; nothing: the default
    std::function<std::optional<ScreenPoint>(const std::string &)> aims = {};

    const Reaction reaction;
    int dialogs = 0, patience = 40, gestures = 0;
    bool hasCancelled = false;     // messages with only an "Ok" don't count
    bool isAtALoss = false;        // a command waits without naming the mouse buttons
    std::set<Touch> offers;        // other possible actions in the dialogs shown
    std::string prompt;            // of the mode with the first click
    size_t done = 0;               // number of finished touches
    std::set<Touch> staying;       // touched buttons that left their dialog open
    std::set<std::string> pressed; // buttons that closed dialogs, after their numbers

  private:
    std::vector<gl::Step> answer(const __VN_Dialog &dialog);
    std::vector<gl::Step> leave(const __VN_Dialog &dialog);
    std::vector<gl::Step> gesture();

    std::vector<Touch> touches;
    std::optional<ScreenPoint> picked;
    bool drags;
    int idle = 0;
    std::set<int> changed; // dialogs
    Touch last = {};
};
