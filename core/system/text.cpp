/*
 * Builds, cuts and compares zero-terminated texts, above all file names with directories, suffixes
 * and frame numbers. Where a new text is returned, its pieces stay views into the arguments until
 * newText copies them into one fresh block. afterLast, suffixOf, dotBeforeNumber and
 * dotBeforeDigit find the places to cut; their callers copy a part, read a number or end the text
 * there in place. No state is kept between calls.
 */
#include "core/system/text.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "core/system/alloc.h"

using std::string_view;

// The pieces are copied by length and need no 0 of their own. None may come from a null pointer,
// which string_view can't take, so stringCopy tests for null first.
static char *newText(string_view first, string_view second = {}, string_view third = {})
{
    const size_t size = first.size() + second.size() + third.size();
    char *text = static_cast<char *>(VN_malloc(size + 1));
    if (!text)
        return nullptr;

    char *end = text;
    for (string_view part : {first, second, third})
        end = std::copy(part.begin(), part.end(), end);
    *end = '\0';
    return text;
}

bool vn_textIsEmpty(const char *text)
{
    return !text || !*text;
}

bool vn_textsEqual(const char *a, const char *b)
{
    return a && b && strcmp(a, b) == 0;
}

char *stringCopy(const char *text)
{
    return text ? newText(text) : nullptr;
}

static string_view afterLast(string_view text, char separator)
{
    const size_t at = text.rfind(separator);
    return at == text.npos ? text : text.substr(at + 1);
}

char *VN_strAddDir(const char *directory, const char *name)
{
    const string_view before = directory;
    // An empty directory adds no "/", since that would make a relative name absolute: "" and
    // "a.pic" give "a.pic", while "pics" and "pics/" both give "pics/a.pic".
    return newText(before, before.empty() || before.back() == '/' ? "" : "/", name);
}

char *VN_strGetDir(const char *path)
{
    const string_view text = path;
    const size_t slash = text.rfind('/');
    return newText(slash == text.npos ? "" : text.substr(0, slash));
}

char *VN_strStripDir(const char *path)
{
    return newText(afterLast(path, '/'));
}

char *VN_strBaseName(const char *path)
{
    const string_view file = afterLast(path, '/');
    // Without a dot, rfind returns npos and substr takes the whole name. Only the last suffix
    // goes: "pics/shot.12.pic" becomes "shot.12".
    return newText(file.substr(0, file.rfind('.')));
}

// "/" behind the dot means that the dot belongs to "./" or "../".
static string_view suffixOf(string_view name)
{
    const size_t dot = name.rfind('.');
    if (dot == name.npos || name.substr(dot + 1).starts_with('/'))
        return {};
    return name.substr(dot + 1);
}

char *strAddSuffix(const char *name, const char *suffix)
{
    const string_view present = suffixOf(name);
    // The suffix is compared without a dot, as suffixOf returns it: "a" and "pic" give "a.pic",
    // and "a.pic" is just copied.
    if (!present.empty() && present == suffix)
        return newText(name);
    return newText(name, ".", suffix);
}

char *VN_strStripSuffix(const char *name)
{
    const string_view text = name;
    const size_t dot = text.rfind('.');
    // In "v1.2/shot" the last dot belongs to a directory, so the text is copied whole, as is
    // "a.b-c". "v1.2/shot.pic" becomes "v1.2/shot".
    if (dot == text.npos || text.find_first_of("/-", dot) != text.npos)
        return newText(text);
    return newText(text.substr(0, dot));
}

char *vn_strGetSuffix(const char *name)
{
    return newText(suffixOf(name));
}

char *vn_strGetSuffixAvecDot(const char *name)
{
    const char *dot = strrchr(name, '.');
    return newText(dot ? dot : "");
}

// The result points into the path and lives only as long as that does, unless it is the constant
// ".".
const char *VN_shortName(const char *path)
{
    if (!path || !*path)
        return ".";
    const char *slash = strrchr(path, '/');
    return slash ? slash + 1 : path;
}

char *VN_strAbbreviatePath(const char *path, char *buffer, int width)
{
    const string_view text = path;
    const size_t room = static_cast<size_t>(std::max(width, 3));
    if (text.size() <= room) {
        strncpy(buffer, path, room + 1);
        return buffer;
    }

    // The end consists of whole folder names, if at least one fits.
    string_view tail = text.substr(text.size() - (room - 3));
    // With width 15, "/usr/people/ann/shot.pic" leaves room for 12 characters, "ann/shot.pic", and
    // cutting up to the "/" gives ".../shot.pic". A tail without "/" stays whole and may start in
    // the middle of a name.
    if (const size_t slash = tail.find('/'); slash != tail.npos)
        tail.remove_prefix(slash);
    memcpy(buffer, "...", 3);
    buffer[3 + tail.copy(buffer + 3, tail.size())] = '\0';
    return buffer;
}

static bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// The number at this place. Numbers that are too large for an int become the largest int.
static int numberAt(const char *text, char **end = nullptr)
{
    // strtol stops at the limits of long by itself, so it is enough to clamp its result.
    return static_cast<int>(std::clamp(strtol(text, end, 10), long{INT_MIN}, long{INT_MAX}));
}

int VN_strGetSeqNum(const char *name)
{
    const char *dot = strrchr(name, '.');
    if (!dot)
        return -1;

    char *end;
    const int number = numberAt(dot + 1, &end);
    // If there is no number, strtol leaves the end where it started. So "shot.12" gives 12, but
    // "shot.12.pic" gives -1, because only the part after the last dot is read.
    return end == dot + 1 ? -1 : number;
}

// The last dot, if nothing follows it but a number, with or without a sign. The number may also be missing.
static char *dotBeforeNumber(char *name)
{
    char *const dot = strrchr(name, '.');
    if (!dot)
        return nullptr;

    const char *digits = dot[1] == '-' ? dot + 2 : dot + 1;
    while (isDigit(*digits))
        ++digits;
    return *digits ? nullptr : dot;
}

char *VN_strStripDigit(char *name)
{
    if (char *dot = dotBeforeNumber(name))
        *dot = '\0';
    return name;
}

int VN_strCheckAndStripDigitOnly(char *name)
{
    char *const dot = name ? dotBeforeNumber(name) : nullptr;
    // Unlike VN_strStripDigit, this needs something behind the dot: "shot." returns 0 and stays as
    // it is.
    if (!dot || !dot[1])
        return 0;

    dot[1] = '\0';
    return 1;
}

// The last dot of the file's own name, if a digit follows it.
static size_t dotBeforeDigit(string_view name)
{
    const size_t dot = name.rfind('.');
    if (dot == name.npos || dot + 1 == name.size() || !isDigit(name[dot + 1]) ||
        name.find('/', dot) != name.npos)
        return name.npos;
    return dot;
}

char *vn_removeFileExtension(char *name, int stripNumbers, const char *extension)
{
    if (!name)
        return nullptr;

    string_view rest = name;
    if (rest.ends_with(extension))
        rest.remove_suffix(strlen(extension));
    // Each round cuts one number, so the loop ends: "shot.12.3.pic" with ".pic" shrinks to
    // "shot.12.3", "shot.12" and "shot". The name itself changes only when its new end is written
    // below.
    if (stripNumbers)
        for (size_t dot; (dot = dotBeforeDigit(rest)) != rest.npos;)
            rest = rest.substr(0, dot);

    name[rest.size()] = '\0';
    return name;
}

int vn_getSequenceNumber(const char *name, const char *extension, int *frame, int *field)
{
    if (!name)
        return 0;

    std::string rest = name;
    if (rest.ends_with(extension))
        rest.resize(rest.size() - strlen(extension));

    int numbers[2];
    int count = 0;
    // The numbers come from the back: "shot.12.3" yields 3, then 12. Without the cut at the dot,
    // the next round would find the same number again. A single number is the frame.
    for (size_t dot; count < 2 && (dot = dotBeforeDigit(rest)) != rest.npos;) {
        numbers[count++] = numberAt(&rest[dot + 1]);
        rest.resize(dot);
    }

    // The number of the field comes behind that of its frame.
    if (count == 2)
        *field = numbers[0];
    if (count > 0)
        *frame = numbers[count - 1];
    return count;
}

int VN_splitElementName(const char *fullName, char **prefix, char **name)
{
    if (prefix)
        *prefix = nullptr;
    if (name)
        *name = nullptr;
    if (!fullName || !prefix || !name)
        return 0;

    const string_view text = fullName;
    // Searching from 1 keeps a leading "-" in the name: "-a" has no prefix, and "a-b-c" splits
    // into "a" and "b-c".
    const size_t dash = text.find('-', 1);
    if (dash == text.npos) {
        *name = newText(text);
        return !*name;
    }

    *prefix = newText(text.substr(0, dash));
    *name = newText(text.substr(dash + 1));
    return !*prefix || !*name;
}

int VN_strAppend(char **text, const char *piece)
{
    if (!text || !piece)
        return 0;

    // The old text is freed only once the joined one exists. So the piece may be part of *text,
    // and *text stays valid when memory runs out.
    char *longer = newText(*text ? *text : "", piece);
    if (!longer)
        return 0;

    free(*text);
    *text = longer;
    return 1;
}

void VN_strSet(char **text, const char *value)
{
    char *copy = stringCopy(value); // before the old text is freed, since value may be part of it
    free(*text);
    *text = copy;
}
