#pragma once

#include <type_traits>
#include <utility>

// Gives a variable another value until the end of the block, also if an exception ends it. Without another value, it
// only restores what the block changes.
template <class T>
class TemporaryValue
{
  public:
    explicit TemporaryValue(T &variable) : variable(variable), former(variable) {}
    TemporaryValue(T &variable, std::type_identity_t<T> value)
        : variable(variable), former(std::exchange(variable, std::move(value)))
    {
    }
    ~TemporaryValue() { variable = std::move(former); }
    TemporaryValue(const TemporaryValue &) = delete;
    TemporaryValue &operator=(const TemporaryValue &) = delete;

  private:
    T &variable;
    T former;
};
