#pragma once

#include <algorithm>
#include <string>

#include "core/picture/picture.h"
#include "core/system/alloc.h"

// A picture written as text: rows from the top down, separated by "|", with a letter for each pixel: "a" is 0, "b" 10
// and so on. Red, green and blue are equal. Alpha has a text of its own or is missing.
class GreyPicture
{
  public:
    explicit GreyPicture(const std::string &rows, const std::string &alpha = "")
    {
        const auto width = std::min(rows.find('|'), rows.size());
        picture = {int16_t(width),
                   int16_t((rows.size() + 1) / (width + 1)),
                   1,
                   VN_FIELD_BOTH,
                   VN_PICTURE_COMPLETE,
                   plane(rows),
                   plane(rows),
                   plane(rows),
                   alpha.empty() ? nullptr : plane(alpha)};
    }
    ~GreyPicture() { VN_pictureDispose(&picture); }
    GreyPicture(const GreyPicture &) = delete;

    VN_Picture *operator->() { return &picture; }
    VN_Picture &operator*() { return picture; }
    const VN_Picture &operator*() const { return picture; }

    std::string rows() const { return textOf(picture, picture.red); }
    static std::string textOf(const VN_Picture &picture, const uint8_t *plane)
    {
        std::string text;
        for (int i = 0; i < picture.width * picture.height; ++i)
            text += (i > 0 && i % picture.width == 0 ? "|" : "") + std::string(1, char('a' + plane[i] / 10));
        return text;
    }

    // Returns the rows of a picture file, or "nothing" if it can't be read.
    static std::string rowsOf(const std::string &path)
    {
        VN_Picture read = {};
        if (!VN_pictureRead(path.c_str(), &read))
            return "nothing";
        const std::string text = textOf(read, read.red);
        VN_pictureDispose(&read);
        return text;
    }

  private:
    static uint8_t *plane(const std::string &rows)
    {
        auto *made = static_cast<uint8_t *>(VN_malloc(rows.size()));
        size_t size = 0;
        for (const char c : rows)
            if (c != '|')
                made[size++] = uint8_t(10 * (c - 'a'));
        return made;
    }

    VN_Picture picture;
};
