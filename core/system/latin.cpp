/*
 * Converts texts between Latin-1 and UTF-8, and finds the spelling under which a path exists on
 * disk. Towards Latin-1 one unfit letter gives the whole text back; towards UTF-8 each letter is
 * judged alone. The path lookup uses both and goes folder by folder, since each may be spelled
 * differently.
 */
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
        // The bytes c3 a9 give 3 << 6 = c0 and a9 & 3f = 29, together e9.
        latin += char((first & 3) << 6 | (second & 0x3f));
        ++i;
    }
    return latin;
}

// The number of bytes of the UTF-8 letter at this place, or 0 if there is none
static size_t letterLength(const std::string &text, size_t at)
{
    const unsigned char first = text[at];
    const size_t length = first < 0x80 ? 1 : first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    // 80 to bf only continue a letter, c0 and c1 would be overlong forms, and a letter cut off by
    // the end doesn't count.
    if ((first >= 0x80 && first < 0xc2) || first > 0xf4 || at + length > text.size())
        return 0;
    for (size_t i = 1; i < length; ++i)
        if ((text[at + i] & 0xc0) != 0x80)
            return 0;
    return length;
}

std::string VN_utf8FromLatin(const std::string &text)
{
    std::string utf8;
    for (size_t i = 0; i < text.size();) {
        const size_t length = letterLength(text, i);
        const unsigned char c = text[i];
        if (length > 0)
            utf8.append(text, i, length);
        else
            utf8 += {char(0xc0 | c >> 6), char(0x80 | (c & 0x3f))};
        // A byte that starts no valid letter was taken as one Latin-1 letter, so only it is
        // passed.
        i += std::max<size_t>(length, 1);
    }
    return utf8;
}

static bool isAscii(const std::string &text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return (c & 0x80) == 0; });
}

std::string VN_diskPath(const std::string &path)
{
    if (isAscii(path))
        return path;

    std::string result;
    for (size_t from = 0; from < path.size();) {
        // The component keeps its slash. For the last one find() gives npos, and the minimum makes
        // `end` the path's size.
        const size_t end = std::min(path.find('/', from), path.size() - 1) + 1;
        const std::string component = path.substr(from, end - from), utf8Name = VN_utf8FromLatin(component);
        std::string name = utf8Name;
        // Looks below the folders already resolved. If both spellings of a former name exist, the
        // later one in the list wins.
        if (!isAscii(component) && access((result + utf8Name).c_str(), F_OK) != 0)
            for (const std::string &former : {component, VN_latinFromUtf8(utf8Name)})
                if (access((result + former).c_str(), F_OK) == 0)
                    name = former;
        result += name;
        from = end;
    }
    return result;
}

std::string VN_diskPath(const std::string &path, const std::string &suffix)
{
    const std::string fullPath = VN_diskPath(path + suffix);
    // Cuts as many bytes as the suffix was passed with, so the suffix has to be ASCII, whose
    // length no conversion changes.
    return fullPath.substr(0, fullPath.size() - suffix.size());
}
