/*
 * Folds data, eight bytes at a time, into a 64-bit sum that depends on the values and their order.
 * The add functions return the object, so calls can be chained. The same calls with the same bytes
 * give the same sum: a different sum proves a change, while an equal one makes a change only very
 * unlikely.
 */
#pragma once

#include <stddef.h>
#include <stdint.h>
#include <string.h>
#include <type_traits>

#include "core/geometry/nurbs.h"

// Tells whether what something was made from has changed since. For the life of the process only
class vn_Fingerprint
{
  public:
    // Whole words: records without gaps
    vn_Fingerprint &addBytes(const void *data, size_t bytes)
    {
        const auto *from = static_cast<const char *>(data);
        uint64_t word = 0;
        for (; bytes >= sizeof(word); bytes -= sizeof(word), from += sizeof(word)) {
            memcpy(&word, from, sizeof(word));
            mix(word);
        }
        if (bytes > 0) {
            word = 0;
            // The rest is filled up with zeros, so 12 bytes count as two words.
            memcpy(&word, from, bytes);
            mix(word);
        }
        return *this;
    }

    template <class Number>
    requires std::is_arithmetic_v<Number> || std::is_enum_v<Number> vn_Fingerprint &add(Number number)
    {
        return addBytes(&number, sizeof(number));
    }

    vn_Fingerprint &add(const VN_NurbsDir &dir)
    {
        add(dir.order).add(dir.noPoints).add(int32_t(dir.closed));
        return dir.knots ? addBytes(dir.knots, size_t(dir.noKnots) * sizeof(double)) : *this;
    }

    vn_Fingerprint &add(const VN_NurbsPoint *points, int count)
    {
        for (int i = 0; points && i < count; ++i)
            addBytes(&points[i], offsetof(VN_NurbsPoint, flags));
        return *this;
    }

    uint64_t value() const { return sum; }

  private:
    void mix(uint64_t word)
    {
        // Multiplying by an odd number loses no information but carries bits only upwards; the
        // shift brings the high ones down again.
        sum = (sum ^ word) * 0x9e3779b97f4a7c15u;
        sum ^= sum >> 32;
    }

    // From 0, words of zero would leave the sum at 0, however many there are.
    uint64_t sum = 1;
};
