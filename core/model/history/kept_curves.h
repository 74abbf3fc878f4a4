#pragma once

#include <memory>
#include <stdint.h>
#include <vector>

#include "core/model/history/curve_copy.h"

struct __VN_Elem;

namespace history
{

// The f-curves of an element with their keys, as a file would have them
class KeptCurves
{
  public:
    static uint64_t digestOf(const __VN_Elem *elem);                    // 0: it has none
    static std::shared_ptr<const KeptCurves> of(const __VN_Elem *elem); // null: none

    // They get their keys back, those that have gone come back, and new ones go. curves null: it had none
    static void give(const KeptCurves *curves, __VN_Elem *elem, int chapter);

    bool operator==(const KeptCurves &other) const { return digest == other.digest; }

  private:
    uint64_t digest = 0;
    std::vector<CurveCopy> copies;
};

} // namespace history
