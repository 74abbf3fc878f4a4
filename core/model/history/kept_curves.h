#pragma once

#include <memory>
#include <optional>
#include <set>
#include <stdint.h>
#include <vector>

#include "core/model/history/curves_of_element.h"

namespace history
{

// As files have it: without selected keys, the range in which it is read, and what evaluations remember
uint64_t digestOf(const fcurve *curve, uint64_t sum);

// The f-curves of an element with their keys, as a file would have them, when each of them acts, and the colour of that file.
// Likewise its relations to shapes, lattices, effects and whatever else the net doesn't hold itself
class KeptCurves
{
  public:
    static uint64_t digestOf(const __VN_Elem *elem);                    // 0: it has none
    static std::shared_ptr<const KeptCurves> of(const __VN_Elem *elem); // null: none

    // They get their keys back, those that have gone come back, and new ones go. curves null: it had none. paths: gets
    // those along which any of them leads, for vn_pathRenewMarks
    static void give(const KeptCurves *curves, __VN_Elem *elem, int chapter,
                     std::set<const __VN_Model *> *paths);

    bool operator==(const KeptCurves &other) const { return digest == other.digest; }

  private:
    uint64_t digest = 0;
    struct Part {
        bool isTo(const VN_ARelation &relation) const;
        int id, chapter, elem, serial;
        Switch acting;
    };
    static void giveSwitches(const KeptCurves *curves, __VN_Elem *elem, int chapter);

    std::vector<SwitchedCurve> copies;
    std::vector<Part> parts;   // that don't always act
    std::optional<int> colour; // of the icon of their file
};

} // namespace history
