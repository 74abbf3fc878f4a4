#pragma once

#include <memory>
#include <optional>
#include <set>
#include <stddef.h>
#include <stdint.h>
#include <vector>

#include "core/model/history/curves_of_element.h"

namespace history
{

// A digest of what scene files store of a curve, and of its tagged keys: not the range of the last reading, or caches
uint64_t digestOf(const fcurve *curve, uint64_t sum);

// The f-curves of an element as its file would store them: their keys, the switches of their relations, and the colour
// of the file's icon. Also the switches of its relations to shapes, lattices, effects and others that the comparison
// doesn't hold
class KeptCurves
{
  public:
    // 0: the element has no curves. withSnapshots: the snapshots of its curves count, too. Taking one is no change of
    // the scene, but older copies of the curves lack it
    static uint64_t digestOf(const __VN_Elem *elem, bool withSnapshots = false);
    static std::shared_ptr<const KeptCurves> of(const __VN_Elem *elem); // null: the element has no curves

    // Gives an element these curves in place of its present ones; curves null: none. Curves that are still there only
    // get their keys back. Adds the paths that any of the curves drives to `paths`, for vn_pathRenewMarks
    static void apply(const KeptCurves *curves, __VN_Elem *elem, int chapter,
                      std::set<const __VN_Model *> *paths);

    size_t bytes() const; // of all keys
    bool operator==(const KeptCurves &other) const { return digest == other.digest; }

  private:
    uint64_t digest = 0;
    struct SwitchedRelation {
        bool isTo(const VN_ARelation &relation) const;
        int id, chapter, elem, serial;
        Switch relationSwitch;
    };
    static void applySwitches(const KeptCurves *curves, __VN_Elem *elem, int chapter);

    std::vector<SwitchedCurve> copies;
    std::vector<SwitchedRelation> switchedRelations; // relations that aren't always active
    std::optional<int> colour;           // of the icon of the curves' file
};

} // namespace history
