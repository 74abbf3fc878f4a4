/*
 * Converts settings between the struct and the lines of a project file, and changes single ones by
 * key. Two tables of member pointers drive this: writing, reading and changing loop over them, so
 * a new number needs only its field and its entry. The caller has to read in the order in which it
 * wrote, since a line is recognised by its position alone. Reading is lenient and keeps the old
 * value where a line gives none; a number from the user has to pass stricter checks.
 */
#include "plugin/settings_text.h"

#include <ctype.h>
#include <string.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <type_traits>
#include <variant>

#include "plugin/settings.h"

namespace
{

using Settings = LumacastSettings;

struct Text {
    const char *key;
    std::string Settings::*field;
};

// The alternative that the variant holds carries the type of the field, which chooses the parser
// for reading and the format for writing.
struct Number {
    const char *key;
    std::variant<int Settings::*, int16_t Settings::*, float Settings::*> field;
};

// The key is made from the member's own name, so the two can't drift apart. Renaming a member
// therefore also changes the key that is written and that changeSetting accepts.
#define SETTING(name)                                                                                        \
    {                                                                                                        \
#name, &Settings::name                                                                               \
    }

// The order of the file, which is read line by line, whatever the keys are. New settings must be numbers and are added
// at the end: older projects don't have them, so they keep their defaults.
const Text texts[] = {
    SETTING(_dbPath),         SETTING(_scnName),   SETTING(_fullScnName), SETTING(_outputFilePath),
    SETTING(_outputFileName), SETTING(_mrOutFile), SETTING(_rlePrefix),
};

const Number numbers[] = {
    SETTING(_renderOptionsInitialized),
    SETTING(_renderMethod),
    SETTING(_frameStart),
    SETTING(_frameEnd),
    SETTING(_frameStep),
    SETTING(_xres),
    SETTING(_yres),
    SETTING(_vantXres),
    SETTING(_vantYres),
    SETTING(_pellorXres),
    SETTING(_pellorYres),
    SETTING(_customXres),
    SETTING(_customYres),
    SETTING(_cameraType),
    SETTING(_aspectRatio),
    SETTING(_pixelRatio),
    SETTING(_texture2d),
    SETTING(_texture3d),
    SETTING(_reflection),
    SETTING(_refraction),
    SETTING(_shadow),
    SETTING(_zChannelFlag),
    SETTING(_MRzpicFlag),
    SETTING(_antiAliasingActive),
    SETTING(_MRantiAliasingActive),
    SETTING(_antiAliasingMethod),
    SETTING(_filterValue),
    SETTING(_maxFilterValue),
    SETTING(_divThresholdValue),
    SETTING(_MRminSamples),
    SETTING(_MRmaxSamples),
    SETTING(_MRfilterType),
    SETTING(_MRwidth),
    SETTING(_MRheight),
    SETTING(_MRadaptSuperSampActive),
    SETTING(_MRred),
    SETTING(_MRgreen),
    SETTING(_MRblue),
    SETTING(_ditheringActive),
    SETTING(_noiseActive),
    SETTING(_noiseAmount),
    SETTING(_motionBlurActive),
    SETTING(_MRmotionBlurActive),
    SETTING(_shutterSpeed),
    SETTING(_minMovement),
    SETTING(_MRshutterSpeed),
    SETTING(_animStretchActive),
    SETTING(_animStretchOffset),
    SETTING(_animStretchScale),
    SETTING(_animStretchStart),
    SETTING(_animStretchPivot),
    SETTING(_animStretchEnd),
    SETTING(_animStretchRecordOffset),
    SETTING(_animStretchRecordScale),
    SETTING(_repeatLastFrame),
    SETTING(_subregionActive),
    SETTING(_sfoLeft),
    SETTING(_sfoRight),
    SETTING(_sfoTop),
    SETTING(_sfoBottom),
    SETTING(_lastGlobalScale),
    SETTING(_imgCaching),
};

// Spaces can precede the number, and any text can follow it.
template <typename T>
bool parse(const std::string &text, T &value)
{
    // from_chars skips no spaces itself, hence the search. The lambda takes an unsigned char
    // because isspace isn't defined for negative characters.
    const char *start = text.data(), *end = start + text.size();
    start = std::find_if_not(start, end, [](unsigned char c) { return isspace(c); });

    // from_chars takes the number at the start, so "12 px" gives 12. It leaves the value alone if
    // there is no number or if it doesn't fit the type. A leading plus counts as no number.
    return std::from_chars(start, end, value).ec == std::errc();
}

// Overload resolution prefers this to the template for 16-bit fields. The text is read as an int
// first, so a number beyond 16 bits is cut by the cast rather than rejected.
bool parse(const std::string &text, int16_t &value)
{
    int number;
    if (!parse(text, number))
        return false;

    value = static_cast<int16_t>(number);
    return true;
}

// Reads the value of the next line, after any empty lines.
bool nextValue(FILE *project, std::string &value)
{
    // The first loop passes spaces and line breaks, the second the key. Then c is the character
    // that ended the key, so a key without a value gives an empty text instead of taking the next
    // line.
    int c = getc(project);
    while (isspace(c))
        c = getc(project);
    while (c != EOF && !isspace(c))
        c = getc(project);
    // The file ended before or within the key. The value hasn't been cleared yet, so the caller
    // keeps the old one.
    if (c == EOF)
        return false;

    value.clear();
    // Only a line break ends the value, so paths can contain spaces. A last line without a break
    // still counts.
    while (c != '\n' && (c = getc(project)) != EOF && c != '\n')
        value += static_cast<char>(c);

    return true;
}

} // namespace

std::string sixDecimals(float value)
{
    // Enough for every finite float: the largest has 39 digits before the point, and with a sign,
    // the point and six decimals that makes 47. As an example, 0.7f becomes 0.700000.
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr};
}

void writeLine(FILE *project, const char *key, const std::string &value)
{
    // A line break in the value would shift all lines that follow.
    std::string line = value;
    std::replace(line.begin(), line.end(), '\n', ' ');

    fprintf(project, "%s %s\n", key, line.c_str());
}

void writeLine(FILE *project, const char *key, long value)
{
    fprintf(project, "%s %ld\n", key, value);
}

void writeTexts(FILE *project, const Settings &settings)
{
    for (const Text &text : texts)
        writeLine(project, text.key, settings.*text.field);
}

void writeNumbers(FILE *project, const Settings &settings)
{
    for (const Number &number : numbers) {
        // get_if gives a pointer to the member pointer, or null for another type. So one star
        // follows that pointer, and .* applies the result to the settings.
        if (auto *field = std::get_if<float Settings::*>(&number.field))
            writeLine(project, number.key, sixDecimals(settings.**field));
        else if (auto *field = std::get_if<int Settings::*>(&number.field))
            writeLine(project, number.key, long{settings.**field});
        else
            writeLine(project, number.key, long{settings.*std::get<int16_t Settings::*>(number.field)});
    }
}

void readLine(FILE *project, std::string &value)
{
    nextValue(project, value);
}

void readLine(FILE *project, int &value)
{
    std::string text;
    if (nextValue(project, text))
        parse(text, value);
}

void readTexts(FILE *project, Settings &settings)
{
    for (const Text &text : texts)
        readLine(project, settings.*text.field);
}

static bool change(Settings &settings, const Number &number, const std::string &value)
{
    return std::visit([&](auto field) { return parse(value, settings.*field); }, number.field);
}

void readNumbers(FILE *project, Settings &settings)
{
    // A number that can't be parsed still uses up its line, so the next ones stay aligned. When an
    // older file ends early, the loop runs on and each remaining field keeps its value.
    std::string value;
    for (const Number &number : numbers)
        if (nextValue(project, value))
            change(settings, number, value);
}

// The whole text must be a number of the right type: otherwise 2.5 samples would become 2. 16-bit numbers are switches.
static bool changeByUser(Settings &settings, const Number &number, const std::string &value)
{
    return std::visit(
        [&](auto field) {
            // Works on a copy, so a refused text leaves the setting as it was. For an int, "2.5"
            // stops at the point and is refused because text is left over. from_chars skips no
            // leading spaces, so they are refused, too. It accepts inf and nan for a float, which
            // isfinite catches.
            auto read = settings.*field;
            const char *end = value.data() + value.size();
            const auto [rest, error] = std::from_chars(value.data(), end, read);
            if (error != std::errc() || rest != end || !std::isfinite(static_cast<double>(read)))
                return false;
            if (std::is_same_v<decltype(read), int16_t> && read != 0 && read != 1)
                return false;
            settings.*field = read;
            return true;
        },
        number.field);
}

// Keys have to match exactly. Texts are taken as they are, even empty ones; only numbers are
// checked.
int changeSetting(Settings &settings, const char *key, const std::string &value)
{
    for (const Text &text : texts)
        if (strcmp(text.key, key) == 0) {
            settings.*text.field = value;
            return 1;
        }
    for (const Number &number : numbers)
        if (strcmp(number.key, key) == 0)
            return changeByUser(settings, number, value);

    return 0;
}
