#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/gl/gl_test.h"

struct __VN_Dialog;
struct VN_Scroll;

// The person of the walk: answers dialogs, and in modes clicks where he was told. What a dialog has he reads from its record,
// so a new one is walked without a new line here.

// One thing that can be done in a dialog: a button is pressed, a value changed, a row chosen
struct Touch {
    int dialog, item;  // from 1; 0: each number becomes another one
    int row = -1;      // of a list
    std::string title; // of a button: questions share their numbers
    auto operator<=>(const Touch &) const = default;
};
std::string textOf(const Touch &touch);
Touch touchOf(const std::string &text);

struct Place {
    int x, y; // on the screen
};

enum Reaction { CONFIRMS, CHANGES, CANCELS };
constexpr const char *reactions[] = {"confirmed", "changed", "cancelled"};

class Visitor
{
  public:
    // Does these in their dialogs, one after the other, before he leaves them. pick: what he clicks in modes, or drags
    explicit Visitor(Reaction agreed, std::vector<Touch> does = {}, std::optional<Place> pick = {},
                     bool isDragged = false)
        : reaction(agreed), touches(std::move(does)), picked(pick), drags(isDragged)
    {
    }

    bool isThere() const { return idle < 4 && patience > 0; }
    std::vector<gl::Step> act();

    int dialogs = 0, patience = 40, gestures = 0;
    bool hasCancelled = false;     // notices with an "Ok" alone can't be
    bool isAtALoss = false;        // a command waits, and doesn't say what the mouse buttons do
    std::set<Touch> offers;        // what else he could have done in the dialogs that he saw
    std::string prompt;            // of the mode in which he clicked first
    size_t done = 0;               // of the touches
    std::set<Touch> staying;       // of the touches: buttons after which their dialog was still open
    std::set<std::string> pressed; // by which he left dialogs, behind their numbers

  private:
    std::vector<gl::Step> answer(const __VN_Dialog &dialog);
    std::vector<gl::Step> leave(const __VN_Dialog &dialog);
    std::vector<gl::Step> gesture();

    Reaction reaction;
    std::vector<Touch> touches;
    std::optional<Place> picked;
    bool drags;
    int idle = 0;
    std::set<int> changed; // dialogs
    Touch last = {};
};
