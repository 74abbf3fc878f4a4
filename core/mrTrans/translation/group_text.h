#pragma once

#include <stdint.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <vector>

#include "core/mrTrans/scene_text.h"
#include "core/system/parallel.h"
#include "core/system/vector.h"

// The text of an object's group, which may have millions of lines: pieces of it are composed on all cores, and go out in
// their order.
class vn_GroupText
{
  public:
    vn_GroupText &operator<<(std::string_view piece)
    {
        text.append(piece);
        return *this;
    }
    vn_GroupText &operator<<(char c)
    {
        text.push_back(c);
        return *this;
    }
    vn_GroupText &operator<<(int64_t number)
    {
        char digits[24];
        text.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
        return *this;
    }
    vn_GroupText &operator<<(int number) { return *this << int64_t{number}; }

    // With six decimals
    vn_GroupText &operator<<(double number)
    {
        char digits[400];
        text.append(digits,
                    std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed, 6).ptr);
        return *this;
    }

    // A line of its own. Groups count theirs from 0
    vn_GroupText &operator<<(VN_Vector v);

    std::string text;
};

// Composes so many items, compose(out, first, last) at a time
template <class Compose>
void vn_writePieces(int64_t count, const Compose &compose)
{
    constexpr int64_t piece = 2048, piecesAtOnce = 64;
    for (int64_t start = 0; start < count; start += piece * piecesAtOnce) {
        const int64_t here = std::min(count - start, piece * piecesAtOnce);
        std::vector<vn_GroupText> parts(size_t((here + piece - 1) / piece));
        VN_parallelFor(here, piece, [&](int64_t first, int64_t last) {
            compose(parts[size_t(first / piece)], start + first, start + last);
        });
        for (const vn_GroupText &part : parts)
            vn_mrpipeWrite(part.text);
    }
}
