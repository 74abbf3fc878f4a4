#pragma once

#include <optional>
#include <vector>

#include "core/deform/envelope.h"
#include "core/model/history/state.h"

namespace history
{

// Which joints of a hierarchy hold which points of which skins, at the time when it was kept
class HeldSkins
{
  public:
    HeldSkins() = default;
    HeldSkins(const HeldSkins &) = delete;
    HeldSkins &operator=(const HeldSkins &) = delete;
    ~HeldSkins() { clear(); }

    void keep(__VN_Model *root);
    void keepIfTied(__VN_Model *branch); // only if joints hold skins across the branch's border
    bool hasSkins() const;               // true: a joint holds a skin
    void restore();                      // skips models that were deleted since
    void clear();

  private:
    struct JointSkins {
        Object model;
        int role;
        __VN_EnvSkelJnt *record;   // null: the joint has no record
        std::vector<Object> skins; // of the lists in `record`
        std::optional<envsrt> rest;
    };
    static void setSkins(__VN_EnvSkelJnt *record, const std::vector<Object> &skins);

    std::vector<JointSkins> joints;
};

} // namespace history
