#pragma once

#include <array>

#include "editor/ui/dialog/run_dialog.h"

// What the pages of patches and of NURBS surfaces have in common

// Four check boxes that draw open borders together: first and last U, first and last V. Only the borders of one direction
// at a time, and no closed one
class vn_CappingItems
{
  public:
    vn_CappingItems(int first, std::array<int, 4> caps, bool closedU, bool closedV)
        : caps(caps), before(caps), first(first), closed{closedU, closedV}
    {
    }

    void show(__VN_Dialog *dialog) const
    {
        for (int i = 0; i < 4; ++i) {
            const int pair = i / 2, other = 2 - 2 * pair;
            VN_setStateItem(dialog, first + i, caps[size_t(i)] && !closed[pair]);
            VN_setStateGhost(dialog, first + i,
                             closed[pair] || caps[size_t(other)] || caps[size_t(other) + 1]);
        }
    }
    void click(__VN_Dialog *dialog, int item)
    {
        if (item < first || item >= first + 4)
            return;
        caps[size_t(item - first)] = !caps[size_t(item - first)];
        show(dialog);
    }
    bool changed() const { return caps != before; }

    // force(side) for each border that is on, as VN_patchForceCapping and VN_nurbsSrfForceCapping count them
    template <class Force>
    void eachSide(Force force) const
    {
        static constexpr int sides[] = {2, 3, 0, 1};
        for (int i = 0; i < 4; ++i)
            if (caps[size_t(i)])
                force(sides[i]);
    }

    std::array<int, 4> caps;

  private:
    std::array<int, 4> before;
    int first;
    bool closed[2];
};
