#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>
#include <type_traits>

// Splits the text of a file into words.
class Words
{
  public:
    explicit Words(std::string_view text) : rest(text) {}

    bool atEnd()
    {
        while (!rest.empty() && isSpace(rest[0]))
            rest.remove_prefix(1);
        return rest.empty();
    }

    std::string_view next() // empty: end of the text
    {
        atEnd();
        size_t length = 0;
        while (length < rest.size() && !isSpace(rest[length]))
            ++length;
        const std::string_view word = rest.substr(0, length);
        rest.remove_prefix(length);
        return word;
    }

    // Reads a number. False: the next word is no number, and isn't taken. Numbers beyond the range of floats give 0.
    template <class T>
    bool readNumber(T *value)
    {
        atEnd();
        const size_t sign = !rest.empty() && rest[0] == '+';
        const auto [end, error] = std::from_chars(rest.data() + sign, rest.data() + rest.size(), *value);
        if (error == std::errc::result_out_of_range && std::is_floating_point_v<T>) {
            isBeyondFloats |= isHuge({rest.data() + sign, end});
            *value = 0;
        } else if (error != std::errc()) {
            return false;
        }
        if constexpr (std::is_floating_point_v<T>)
            if (!std::isfinite(*value)) {
                isBeyondFloats = true;
                *value = 0;
            }
        rest.remove_prefix(end - rest.data());
        return true;
    }

    void skipLine() { rest.remove_prefix(std::min(rest.size(), rest.find('\n'))); }

    static bool isSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

    std::string_view rest;
    bool isBeyondFloats = false; // an infinite number or "nan" was read

  private:
    // Whether a number beyond the range of floats is too large, not too small
    static bool isHuge(std::string_view number)
    {
        double exact;
        const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), exact);
        return error == std::errc() ? std::fabs(exact) > 1 : number.find('-', 1) == number.npos;
    }
};
