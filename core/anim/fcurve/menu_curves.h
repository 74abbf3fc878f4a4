#pragma once

#include <span>
#include <vector>

// The curves to which the entries of the animation menus refer. They are listed behind each entry in rsrc/ui/menus.txt,
// from which the build makes this table.

struct VN_MenuCurves {
    int menu, entry, first, last; // first and last type; an entry may have several rows
};

extern const std::span<const VN_MenuCurves> vn_menuCurves;

// The types of an entry in ascending order. "All" of a material or texture means everything that can be animated,
// whether a menu has it or not.
std::vector<int> vn_curvesOfEntry(int menu, int entry);
