#include "core/system/latin.h"

#include <unistd.h>

#include <algorithm>

std::string VN_latinFromUtf8(const std::string &text)
{
    std::string latin;
    for (size_t i = 0; i < text.size(); ++i) {
        const unsigned char first = text[i], second = i + 1 < text.size() ? text[i + 1] : 0;
        if (first < 0x80) {
            latin += text[i];
            continue;
        }
        if ((first != 0xc2 && first != 0xc3) || (second & 0xc0) != 0x80)
            return text;
        latin += char((first & 3) << 6 | (second & 0x3f));
        ++i;
    }
    return latin;
}

static std::string utf8FromLatin(const std::string &latin)
{
    std::string text;
    for (const unsigned char c : latin)
        if (c < 0x80)
            text += char(c);
        else
            text += {char(0xc0 | c >> 6), char(0x80 | (c & 0x3f))};
    return text;
}

std::string vn_typedPath(const std::string &path)
{
    std::string meant;
    for (size_t from = 0; from < path.size();) {
        const size_t end = std::min(path.find('/', from), path.size() - 1) + 1;
        const std::string part = path.substr(from, end - from), other = meant + utf8FromLatin(part);
        meant += part;
        if (other != meant && access(meant.c_str(), F_OK) != 0 && access(other.c_str(), F_OK) == 0)
            meant = other;
        from = end;
    }
    return meant;
}
