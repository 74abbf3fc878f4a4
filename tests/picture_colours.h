#pragma once

#include <algorithm>
#include <stdio.h>
#include <string>

#include "core/picture/picture.h"

// Returns the mean colours of nine parts of a picture, from the top left one to the bottom right one: each has two
// digits for red, green, blue and alpha. Tests compare them with the accepted ones (tests/accepted.h): that shows
// changes wherever they are in the picture
inline std::string coloursOf(const VN_Picture &picture)
{
    constexpr int parts = 3;
    std::string colours;
    for (int part = 0; part < parts * parts; ++part) {
        const int column = part % parts, row = part / parts;
        const int left = column * picture.width / parts, right = (column + 1) * picture.width / parts;
        const int top = row * picture.height / parts, bottom = (row + 1) * picture.height / parts;
        colours += ' ';
        for (const uint8_t *channel : {picture.red, picture.green, picture.blue, picture.alpha}) {
            int sum = 0;
            for (int y = top; channel && y < bottom; ++y)
                for (int x = left; x < right; ++x)
                    sum += channel[y * picture.width + x];
            char digits[3];
            snprintf(digits, sizeof digits, "%02x",
                     sum / std::max((right - left) * (bottom - top), 1) & 0xff);
            colours += digits;
        }
    }
    return colours;
}
