#pragma once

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
    Formula(Formula &&other) noexcept
        : place(other.place), name(std::move(other.name)), copy(std::exchange(other.copy, nullptr)),
          acting(std::move(other.acting))
    {
    }
    Formula &operator=(Formula &&other) noexcept
    {
        std::swap(place, other.place);
        std::swap(name, other.name);
        std::swap(copy, other.copy);
        std::swap(acting, other.acting);
        return *this;
    }
    ~Formula();

    void install(); // it becomes the scene's, unless what it drives has gone

    int place; // of its element, while it is there: elements keep their places

  private:
    std::string name;
    VN_Expression *copy;
    Switch acting;
};

} // namespace history
