#pragma once

#include <map>
#include <string>
#include <vector>

#include "tests/walk/visitor.h"

struct __VN_GrafNode;
struct __VN_Grafport;

// All that can be chosen or pressed in the editor, read from its menus, panels and views

// A press outside the menus
struct Press {
    int slot = -1; // the view by its kind; -1: outside the views
    ScreenPoint from = {}, to = {};
    int button = gl::LEFTMOUSE;
};

struct Command {
    std::string name;        // "Surface, Revolution..."
    int module, menu, entry; // entry -1: the button `menu`; menu -1: the press
    std::vector<Press> presses = {};
};

std::vector<Command> allCommands(); // shows the schematic in the changing view

void enterModule(int module);
void select(const std::vector<std::string> &names);

// The view that normally shows the schematic, and in some trials another kind of view
__VN_Grafport &changingView();

// What can be clicked in the front view, or in the schematic if it isn't visible there
struct Clickable {
    std::map<std::string, ScreenPoint> objects; // one of each kind, by name
    std::vector<__VN_GrafNode *> byDefault;     // what Visitor::gesture clicks if nothing else is said
};
Clickable findClickable();

// Returns the objects of the kind that a mode asks for, such as "Pick a Light"; none if it doesn't name a kind.
std::vector<std::string> askedFor(const std::string &prompt, const Clickable &clickable);

// Returns the place of a point of the selected object in the first view, or that between two points.
std::optional<ScreenPoint> pointOfSelected(bool isBetween);

// Returns false if the command waits for something that the simulated user can't do.
bool act(const Command &command, Visitor &visitor);

bool editsCurves(const Command &command);
// Shows the curves of the selected models in the changing view, and returns the place of a key there.
std::optional<ScreenPoint> showCurves();
