#pragma once

#include <utility>

#include "core/anim/fcurve.h"

namespace history
{

// A copy of an f-curve with its keys and settings
class CurveCopy
{
  public:
    explicit CurveCopy(const fcurve *curve); // null: no copy
    CurveCopy(const CurveCopy &other) : CurveCopy(other.copy) {}
    CurveCopy(CurveCopy &&other) noexcept : copy(std::exchange(other.copy, nullptr)) {}
    CurveCopy &operator=(CurveCopy other) noexcept
    {
        std::swap(copy, other.copy);
        return *this;
    }
    ~CurveCopy() { VN_fcurveDispose(&copy); }

    explicit operator bool() const { return copy != nullptr; } // false: there was not enough memory
    const fcurve *get() const { return copy; }
    void exchange(fcurve *curve);
    bool isOf(const fcurve *curve) const; // true: the curve is still as it was copied
    bool operator==(const CurveCopy &other) const
    {
        return copy && other.copy ? isOf(other.copy) : !copy && !other.copy;
    }
    fcurve *release(void *owner); // gives the copy to `owner` as its curve

  private:
    fcurve *copy;
};

} // namespace history
