#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/model/history/curves_of_element.h"

struct VN_ExpArgNode;
struct VN_Expression;

namespace history
{

void *objectOf(const VN_ExpArgNode *parameter); // null: it isn't there

// An expression of the scene, with what switches it
class Formula
{
  public:
    // relation: from what it drives, the target, to the expression
    Formula(const __VN_Elem *expression, const __VN_Elem *target, const VN_ARelation *relation);

    void install() const; // the scene gets it, unless what it drives has gone

    bool actsAs(const Formula &other) const { return acting == other.acting; }
    bool actsAs(const __VN_Elem *target, const VN_ARelation *relation) const;

    int place; // of its element, while it is there: elements keep their places

  private:
    std::string name;
    std::shared_ptr<VN_Expression> copy;
    std::vector<void *> objects; // that it drives and reads: they may come back to other places
    std::vector<Switch> acting;  // of its relations: to itself, then to what it reads
};

} // namespace history
