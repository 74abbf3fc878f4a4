#pragma once

#include <optional>
#include <vector>

#include "core/deform/envelope.h"
#include "core/model/history/state.h"

namespace history
{

// Which joints of a hierarchy hold which points of which skins, as it was when this was kept
class HeldSkins
{
  public:
    HeldSkins() = default;
    HeldSkins(const HeldSkins &) = delete;
    HeldSkins &operator=(const HeldSkins &) = delete;
    ~HeldSkins() { clear(); }

    void keep(__VN_Model *root);
    void keepIfTied(__VN_Model *branch); // only where its skins or joints belong to others of the hierarchy
    bool isAny() const;                  // a joint holds a skin
    void bringBack();                    // what has gone meanwhile is passed over
    void clear();

  private:
    struct Part {
        Object model;
        int role;
        __VN_EnvSkelJnt *record;   // null: it has none
        std::vector<Object> skins; // of the record's lists
        std::optional<envsrt> rest;
    };
    static void nameSkins(__VN_EnvSkelJnt *record, const std::vector<Object> &skins);

    std::vector<Part> parts;
};

} // namespace history
