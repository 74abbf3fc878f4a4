#pragma once

#include <span>
#include <vector>

// Which curves the entries of the animation menus are about: rsrc/ui/menus.txt says so behind each, and the build makes this
// table of it.

struct VN_MenuCurves {
    int menu, entry, first, last; // types; an entry may have several rows
};

extern const std::span<const VN_MenuCurves> vn_menuCurves;

// Their types, which rise. "All" of a material or a texture is everything that can be animated of it, in a menu or not.
std::vector<int> vn_curvesOfEntry(int menu, int entry);
