#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/model/history/curves_of_element.h"

struct VN_ExpArgNode;
struct VN_Expression;

namespace history
{

void *objectOf(const VN_ExpArgNode *parameter); // null: the object isn't in the scene

// An expression of the scene, with the switches of its relations
class Formula
{
  public:
    // `relation` leads from the target, which the expression drives, to the expression
    Formula(const __VN_Elem *expression, const __VN_Elem *target, const VN_ARelation *relation);

    void install() const; // adds the expression to the scene, unless its target was deleted

    const __VN_Elem *target() const; // null: it was deleted

    bool hasSwitchesOf(const Formula &other) const { return switches == other.switches; }
    bool hasSwitchesOf(const __VN_Elem *target, const VN_ARelation *relation) const;

    int elemIndex; // while it is in the scene; elements keep their indexes

  private:
    std::string name;
    std::shared_ptr<VN_Expression> copy;
    std::vector<void *> objects; // that it drives and reads; they may come back with other indexes
    std::vector<Switch> switches; // of its relations: to the expression itself, then to what it reads
};

} // namespace history
