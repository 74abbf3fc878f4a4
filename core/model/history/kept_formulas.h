#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/history/formula.h"

namespace history
{

// All expressions of the scene, in their order, with what switches them
class KeptFormulas
{
  public:
    // null: it has none. Those that are as in `former`, which may be null, are shared with it
    static std::shared_ptr<const KeptFormulas> ofScene(const KeptFormulas *former);
    static void give(const KeptFormulas *wanted); // in place of those that the scene has; null: it gets none

    bool operator==(const KeptFormulas &other) const;

  private:
    struct One {
        std::string text;
        std::shared_ptr<const Formula> formula;
        bool operator==(const One &other) const
        {
            return text == other.text && formula->actsAs(*other.formula);
        }
    };
    std::vector<One> all;
    vn_FileName file{nullptr}; // that they lie in
    int isNew = 0;
};

} // namespace history
