#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/history/formula.h"

namespace history
{

// All expressions of the scene in their order, with the switches of their relations
class KeptFormulas
{
  public:
    // Null if the scene has no expressions. Expressions that are unchanged since `former`, which may be null, are
    // shared with it
    static std::shared_ptr<const KeptFormulas> ofScene(const KeptFormulas *former);
    static void apply(const KeptFormulas *wanted); // replaces the expressions of the scene; null: removes all

    // Tells the user which objects have lost expressions since then. Deleted objects don't count
    void tellLost() const;

    bool operator==(const KeptFormulas &other) const;

  private:
    struct KeptFormula {
        std::string text;
        std::shared_ptr<const Formula> formula;
        bool operator==(const KeptFormula &other) const
        {
            return text == other.text && formula->hasSwitchesOf(*other.formula);
        }
    };
    std::vector<KeptFormula> formulas;
    vn_FileName file{nullptr}; // the file of all these expressions
    int isNew = 0;
};

} // namespace history
