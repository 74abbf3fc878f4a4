#pragma once

#include <array>

#include "editor/ui/dialog/run_dialog.h"

// Used by the pages of patches and of NURBS surfaces

// Four check boxes for capped borders: start and end of U, start and end of V. Only the borders of one direction can be
// capped at a time, and none in a closed direction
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

    // Calls force(side) for each capped border, with the numbers of VN_patchForceCapping() and
    // VN_nurbsSrfForceCapping()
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
