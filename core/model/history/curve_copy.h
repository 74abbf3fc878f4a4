#pragma once

#include <utility>

#include "core/anim/fcurve.h"

namespace history
{

// The keys of an f-curve with all that goes with them
class CurveCopy
{
  public:
    explicit CurveCopy(const fcurve *curve); // null: none
    CurveCopy(const CurveCopy &other) : CurveCopy(other.copy) {}
    CurveCopy(CurveCopy &&other) noexcept : copy(std::exchange(other.copy, nullptr)) {}
    CurveCopy &operator=(CurveCopy other) noexcept
    {
        std::swap(copy, other.copy);
        return *this;
    }
    ~CurveCopy() { VN_fcurveDispose(&copy); }

    explicit operator bool() const { return copy != nullptr; } // false: there wasn't the memory for it
    const fcurve *get() const { return copy; }
    void exchange(fcurve *curve);
    bool isOf(const fcurve *curve) const; // it is as it was copied
    bool operator==(const CurveCopy &other) const
    {
        return copy && other.copy ? isOf(other.copy) : !copy && !other.copy;
    }
    fcurve *release(void *owner);         // it becomes the owner's curve

  private:
    fcurve *copy;
};

} // namespace history
