#pragma once

#include <memory>
#include <string>

#include "core/model/history/curves_of_element.h"

struct VN_Expression;

namespace history
{

// An expression of the scene, with what switches it
class Formula
{
  public:
    Formula(const __VN_Elem *expression, const VN_ARelation *relation); // the one from what it drives

    void install() const; // the scene gets it, unless what it drives has gone

    bool actsAs(const Formula &other) const { return acting == other.acting; }
    bool actsAs(const VN_ARelation *relation) const { return acting.isOf(relation); }

    int place; // of its element, while it is there: elements keep their places

  private:
    std::string name;
    std::shared_ptr<VN_Expression> copy;
    Switch acting;
};

} // namespace history
