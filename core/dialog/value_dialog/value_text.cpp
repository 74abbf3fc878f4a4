// Reads and writes parameters as text: a section of lines "name value", after the curves of animated parameters.

#include <stdlib.h>

#include <algorithm>
#include <charconv>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/settings.h"
#include "core/dialog/value_dialog.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/line_reader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

// With the comma here, "1, 0.5" and "1 0.5" read alike; with the carriage return, lines that end
// in "\r\n" do too.
static constexpr std::string_view separators = " \t\r\n,";

// Removes the first word from the text and returns it. "": at the end
static std::string_view nextWord(std::string_view *rest)
{
    // If only separators are left, the search gives npos, which the minimum turns into the size:
    // removing more than there is would be undefined. The text is then empty and so is the word.
    rest->remove_prefix(std::min(rest->find_first_not_of(separators), rest->size()));
    const std::string_view word = rest->substr(0, rest->find_first_of(separators));
    rest->remove_prefix(word.size());
    return word;
}

static float toFloat(std::string_view word)
{
    // The copy ends the text with a zero, which a view into a longer line doesn't have.
    return vn_textToFloat(std::string(word).c_str());
}

static int toInt(std::string_view word)
{
    // Stays 0 if the word has no number at its start or one too large for an int. "12abc" gives
    // 12, and "+3" gives 0, since from_chars takes no plus sign.
    int value = 0;
    std::from_chars(word.data(), word.data() + word.size(), value);
    return value;
}

// Returns the shortest text that is read back as the same number.
static std::string plainNumber(float value)
{
    // Fixed notation never has an exponent, so small and large floats need many digits: up to
    // about 50 characters, which fit here.
    char text[64];
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::fixed).ptr};
}

// The lines are views into the text, so it must outlive them. Empty lines are dropped: "a\n\nb"
// gives two lines. The readers count on that, as the sections are written with empty lines in
// them.
static std::vector<std::string_view> linesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        if (end > 0)
            lines.push_back(text.substr(0, end));
        // A last line without a line break has end == size, so end + 1 would be past the end.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

// ---- Sections of a file

static std::string_view trimmed(std::string_view line)
{
    // Only the start is trimmed. A line of nothing but blanks or "\r" becomes empty, which
    // readToEnd uses to skip it.
    line.remove_prefix(std::min(line.find_first_not_of(" \t\r"), line.size()));
    return line;
}

// Adds the lines up to and including _END.
static bool readToEnd(LineReader &lines, std::string *section)
{
    std::string_view line;
    while (lines.next(&line)) {
        // The trimmed line is only used for the tests; the section gets the line with its
        // indentation.
        if (trimmed(line).empty())
            continue;
        *section += "\n" + std::string(line);
        if (trimmed(line).starts_with("_END"))
            return true;
    }
    fputs("customReadDgData: Cannot find _END\n", stderr);
    // Tells the rest of the program that the file ended within a section. The caller then drops
    // what was read so far.
    vn_fileWasCut = true;
    return false;
}

// Skips everything before the first _ANIMATION or _DATA and returns the section as a new text,
// which the caller must free. Null if the file ends before the _END of the data; half a section is
// never returned.
char *VN_cusReadDataSection(FILE *file)
{
    LineReader lines(file);
    std::string_view line;
    do {
        if (!lines.next(&line)) {
            fputs("customReadDataSection: Cannot find _ANIMATION or _DATA\n", stderr);
            return nullptr;
        }
        line = trimmed(line);
    } while (!line.starts_with("_ANIMATION") && !line.starts_with("_DATA"));

    // Copied before the next line is read, because `line` is used again for it.
    std::string section(line);
    // readToEnd puts a line break before each line, not after it, so this one leaves an empty line
    // below the heading. linesOf drops it.
    section += "\n";
    if (line.starts_with("_ANIMATION")) {
        if (!readToEnd(lines, &section))
            return nullptr;
        // Whatever stands between the _END of the curves and _DATA is left out of the section.
        do
            if (!lines.next(&line)) {
                fputs("customReadDataSection: Cannot find _DATA\n", stderr);
                return nullptr;
            }
        while (!trimmed(line).starts_with("_DATA"));
        section += "\n" + std::string(trimmed(line));
    }
    return readToEnd(lines, &section) ? stringCopy(section.c_str()) : nullptr;
}

// ---- Curves

static const char *const interpolations[] = {"CONSTANT", "LINEAR", "SPLINE", "SLOPE0", "PLATEAU"};
// The position of a word in this list and in the one above is the number kept in the key or curve,
// so the order mustn't change. "KEYPATH" is 2, for example.
static const char *const keyTypes[] = {"FREEFORM", "KEYFRAME", "KEYPATH", "RAWDATA"};

// A word that isn't in the list leaves the field alone, so it keeps the value from its
// initialization.
template <size_t count>
static void setChoice(int16_t *field, const char *const (&words)[count], std::string_view word)
{
    const auto match = std::find(std::begin(words), std::end(words), word);
    if (match != std::end(words))
        *field = int16_t(match - std::begin(words));
}

// Reading and writing both go through this table and the next one, so a new entry is handled in
// both directions.
static constexpr struct {
    const char *word;
    int16_t fcurve::*field;
} curveNumbers[] = {{"PRE_EXTRAPOLATION", &fcurve::preExtrap},
                    {"POST_EXTRAPOLATION", &fcurve::postExtrap},
                    {"FLAGS", &fcurve::flags}};

static constexpr struct {
    const char *word;
    float VN_Fcvkey::*field;
} keyNumbers[] = {{"TIME", &VN_Fcvkey::time},
                  {"VALUE", &VN_Fcvkey::value},
                  {"LEFT_SLOPE", &VN_Fcvkey::leftSlope},
                  {"RIGHT_SLOPE", &VN_Fcvkey::rightSlope}};

// Values of all other types have one number or text for all times, and beginCurve passes over
// them.
static bool isAnimatable(const custom_value_struct *value)
{
    return value->type == VN_CUSTOM_FLOAT || value->type == VN_CUSTOM_COLOUR;
}

static fcurve *newCurve(custom_value_struct *value)
{
    fcurve *curve = VN_fcurveAllocate(/*type=*/0, value);
    if (curve)
        curve->interp = VN_INTERP_SPLINE;
    return curve;
}

// Begins a curve at a line "CURVE_TYPE name component". Returns null if there is no such value, or if it has this curve
// already.
static fcurve *beginCurve(custom_value_struct *first, std::string_view rest)
{
    // The search ends at the first animatable value of this name, even if its curve can't be
    // begun. "CURVE_TYPE tint 2" puts the new curve into fcv[2] of "tint"; a component outside 0
    // to 3 gives null.
    const std::string_view name = nextWord(&rest);
    const int component = toInt(nextWord(&rest));
    for (custom_value_struct *value = first; value; value = value->next)
        if (isAnimatable(value) && value->name && name == value->name)
            return component >= 0 && component < 4 && !value->fcv[component]
                       ? value->fcv[component] = newCurve(value)
                       : nullptr;
    return nullptr;
}

// Reads keys, each of which ends with its type. Returns the number of lines read.
static size_t readKeys(fcurve *curve, const std::vector<std::string_view> &lines, size_t from, int count)
{
    // The keys are collected first and given to the curve in one call at the end.
    std::vector<VN_Fcvkey> keys;
    size_t lineIndex = from;
    while (int(keys.size()) < count && lineIndex < lines.size()) {
        VN_Fcvkey key = {};
        // Fields whose lines are missing keep what this sets.
        VN_fkeyInitialize(&key);
        // Each round reads one line of the key. The line KEYTYPE closes it, whatever its word, so
        // the other lines of a key must come before that one.
        for (bool isOpen = true; isOpen && lineIndex < lines.size(); ++lineIndex) {
            std::string_view rest = lines[lineIndex];
            const std::string_view word = nextWord(&rest), value = nextWord(&rest);
            // The section ends before the promised number of keys: the curve gets none of them.
            // The count leaves the _END unread, so that readCurves finds it.
            if (word.starts_with("_END"))
                return lineIndex - from;
            for (const auto &number : keyNumbers)
                if (word == number.word)
                    key.*number.field = toFloat(value);
            if (word == "INTERPOLATION")
                setChoice(&key.interp, interpolations, value);
            else if (word == "FLAG")
                key.slopeFlags = int16_t(toInt(value));
            else if (word == "SPLINE_INDEX")
                key.pathPoint = int16_t(toInt(value));
            else if (word == "KEYTYPE")
                setChoice(&key.keyType, keyTypes, value);
            isOpen = word != "KEYTYPE";
        }
        keys.push_back(key);
    }
    vn_fcurveSetKeys(curve, keys.data(), int(keys.size()));
    return lineIndex - from;
}

// Reads the curves after the line _ANIMATION. Returns the line of its _END, or the end of the text.
static size_t readCurves(custom_value_struct *first, const std::vector<std::string_view> &lines,
                         size_t lineIndex)
{
    // Null while the lines belong to no curve that can be filled. All lines up to the next
    // CURVE_TYPE are then skipped, the keys among them.
    fcurve *curve = nullptr;
    for (; lineIndex < lines.size(); ++lineIndex) {
        std::string_view rest = lines[lineIndex];
        const std::string_view word = nextWord(&rest);
        if (word.starts_with("_END"))
            return lineIndex;
        if (word == "CURVE_TYPE")
            curve = beginCurve(first, rest);
        if (!curve)
            continue;

        for (const auto &number : curveNumbers)
            if (word == number.word)
                curve->*number.field = int16_t(toInt(nextWord(&rest)));
        // This is the curve's own interpolation. The lines of the same name within keys never get
        // here, because readKeys consumes them.
        if (word == "INTERPOLATION")
            setChoice(&curve->interp, interpolations, nextWord(&rest));
        else if (word == "KEYS")
            lineIndex += readKeys(curve, lines, lineIndex + 1, toInt(nextWord(&rest)));
    }
    return lineIndex;
}

// Writes the lines that readCurves understands. Each begins with a line break, so the text must
// already hold the line before it, and the caller has to end the last one.
static void writeCurve(std::string *text, const char *name, int component, const fcurve &curve)
{
    const auto add = [text](const char *start, const char *word, const std::string &value) {
        *text += std::string("\n") + start + word + " " + value;
    };
    // A number outside the list is written as the first word, rather than reading past the array.
    const auto choice = [](const auto &words, int value) {
        return value >= 0 && value < int(std::size(words)) ? words[value] : words[0];
    };
    add("", "CURVE_TYPE", std::string(name) + " " + std::to_string(component));
    for (const auto &number : curveNumbers)
        add("", number.word, std::to_string(curve.*number.field));
    add("", "INTERPOLATION", choice(interpolations, curve.interp));
    add("", "KEYS", std::to_string(curve.nbKeys));
    for (int i = 0; i < curve.nbKeys; ++i) {
        const VN_Fcvkey &key = curve.keys[i];
        for (const auto &number : keyNumbers)
            add("   ", number.word, plainNumber(key.*number.field));
        add("   ", "INTERPOLATION", choice(interpolations, key.interp));
        add("   ", "FLAG", std::to_string(key.slopeFlags));
        if (key.keyType == VN_KEY_PATH)
            add("   ", "SPLINE_INDEX", std::to_string(key.pathPoint));
        // Must stay the last line of a key, since readKeys takes it as the end.
        add("   ", "KEYTYPE", choice(keyTypes, vn_fkeyType(key)));
    }
}

// ---- Changing curves within a text

// Changes one curve: the lines from a CURVE_TYPE to the next.
static void changeCurve(std::string *text, const std::vector<std::string_view> &lines,
                        const std::function<void(fcurve *)> &work)
{
    // The first line is the CURVE_TYPE; its second word names the value.
    std::string_view rest = lines[0];
    nextWord(&rest);
    std::string name(nextWord(&rest));
    // A temporary value with the name from the text, so that beginCurve finds a match without any
    // dialog. It borrows the characters of `name`, which must live as long.
    custom_value_struct value = {};
    value.name = name.data();
    value.type = VN_CUSTOM_COLOUR; // this type has the most curves
    readCurves(&value, lines, /*lineIndex=*/0);
    // The lines hold a single CURVE_TYPE, so one component at most has a curve. A component that
    // beginCurve refuses leaves none, and the curve is missing from the new text.
    for (int i = 0; i < 4; ++i)
        if (fcurve *&curve = value.fcv[i]) {
            work(curve);
            // Written after the work, so the number of keys is right even if the work has added or
            // removed some.
            writeCurve(text, value.name, i, *curve);
            VN_fcurveDispose(&curve);
        }
}

// Changes the key times in a line such as "_DATA 2 0.5 1". The keys of all values are at these times if the text has no
// curves.
static std::string changeTimes(std::string_view line, const std::function<void(fcurve *)> &work)
{
    nextWord(&line);
    const int count = toInt(nextWord(&line));
    // The times are put into a temporary curve, so that the same work can change them as the real
    // curves. Work that moves keys by 1 turns "_DATA 2 0.5 1" into "_DATA 2 1.5 2".
    std::vector<VN_Fcvkey> keys;
    // Stops at the count or at the end of the line, whichever comes first. The count written below
    // is that of the curve, not the one read here.
    for (std::string_view word; int(keys.size()) < count && !(word = nextWord(&line)).empty();) {
        VN_fkeyInitialize(&keys.emplace_back());
        keys.back().time = toFloat(word);
    }
    std::string text = "_DATA";
    fcurve *curve = keys.empty() ? nullptr : VN_fcurveAllocate(/*type=*/0, nullptr);
    if (!curve)
        return text;
    vn_fcurveSetKeys(curve, keys.data(), int(keys.size()));
    work(curve);
    text += " " + std::to_string(curve->nbKeys);
    for (int i = 0; i < curve->nbKeys; ++i)
        text += " " + plainNumber(curve->keys[i].time);
    VN_fcurveDispose(&curve);
    return text;
}

// Applies the work to each curve and also to the times in the _DATA line, so that both stay in
// step. All other lines are copied, except that empty ones are dropped.
std::string vn_textWithCurves(const char *text, const std::function<void(fcurve *)> &work)
{
    const std::vector<std::string_view> lines = linesOf(text);
    const auto beginsWith = [&](size_t lineIndex, std::string_view word) {
        std::string_view rest = lines[lineIndex];
        return nextWord(&rest).starts_with(word);
    };
    std::string changed;
    size_t lineIndex = 0;
    if (!lines.empty() && beginsWith(0, "_ANIMATION")) {
        changed = "_ANIMATION";
        for (lineIndex = 1; lineIndex < lines.size() && !beginsWith(lineIndex, "_END");) {
            // Finds the line after the curve: the next CURVE_TYPE, the _END, or the end of the
            // text. Starting one line further makes each round advance.
            size_t end = lineIndex + 1;
            while (end < lines.size() && !beginsWith(end, "CURVE_TYPE") && !beginsWith(end, "_END"))
                ++end;
            changeCurve(&changed, {lines.begin() + long(lineIndex), lines.begin() + long(end)}, work);
            lineIndex = end;
        }
        changed += "\n_END\n\n";
        // The _END was written just above, so the one in the old text is skipped.
        ++lineIndex;
    }
    for (; lineIndex < lines.size(); ++lineIndex)
        changed += (beginsWith(lineIndex, "_DATA") ? changeTimes(lines[lineIndex], work)
                                                   : std::string(lines[lineIndex])) +
                   "\n";
    return changed;
}

// ---- Reading values

namespace
{

// Used for one text: read() takes the curves, then the times, then the values. This order matters,
// because readNumbers needs `times` and `isAnimated` to decide whether numbers become keys. The
// lines are views, so the text must live as long as the reader.
class ValueReader
{
  public:
    ValueReader(VN_CustomDialog *owner, std::vector<std::string_view> text)
        : dialog(owner), lines(std::move(text))
    {
    }

    // Reads all values. If wanted, returns those that the dialog doesn't have as constants.
    custom_value_struct *read(bool wantsConstants)
    {
        size_t lineIndex = 0;
        if (dialog->kind == VN_SHADER_DIALOG && !lines.empty() && lines[0].starts_with("_ANIMATION")) {
            // readCurves stops at the _END, so one more is the _DATA line. The curves go straight
            // into the dialog's values.
            lineIndex = readCurves(dialog->values.next, lines, /*lineIndex=*/1) + 1;
            isAnimated = true;
        }
        if (lineIndex < lines.size() && dialog->kind == VN_SHADER_DIALOG && !readTimes(lines[lineIndex]))
            return nullptr;

        custom_value_struct *constants = nullptr;
        // Starts below the _DATA line, which has been used by readTimes or, in other dialogs, is
        // simply passed over.
        for (++lineIndex; lineIndex < lines.size(); ++lineIndex) {
            std::string_view rest = lines[lineIndex];
            const std::string_view name = nextWord(&rest);
            if (name.starts_with("_END"))
                break;
            if (name.empty() || name.starts_with('#'))
                continue;
            bool isKnown = false;
            // After a failure the remaining lines aren't read. Values and constants from the lines
            // before it stay.
            if (!readValue(name, rest, &isKnown))
                break;
            if (!isKnown && wantsConstants)
                addConstant(&constants, name, rest);
        }
        return constants;
    }

  private:
    // Reads the key times from a line such as "_DATA 2 0.5 1". Each value then has a number for each time.
    bool readTimes(std::string_view line)
    {
        nextWord(&line);
        // A plain "_DATA" gives 0, so no times: each value then has one set of numbers and gets no
        // keys.
        const int count = toInt(nextWord(&line));
        for (int i = 0; i < count; ++i) {
            const std::string_view word = nextWord(&line);
            if (word.empty()) {
                vn_printMessage(VN_SEVERITY_ERROR,
                                "Parsing shader parms file _DATA line: Cannot read key time [%d]", i);
                return false;
            }
            times.push_back(toFloat(word));
        }
        return true;
    }

    // The first separator ends the name. All others belong to the text.
    static const char *textOf(std::string_view rest, std::string *text)
    {
        *text = rest.substr(std::min<size_t>(1, rest.size()));
        // The pointer is into *text, so that string must outlive its use. Null stands for no text.
        // After the name, "  two" gives " two", as just one separator is removed.
        return text->empty() ? nullptr : text->c_str();
    }

    // Several values may have the name. Each takes its words from the line; one that can be animated takes all others.
    bool readValue(std::string_view name, std::string_view rest, bool *isKnown)
    {
        std::string text;
        // The words are taken from the same `rest` in turn: if two integers are called "size", the
        // line "size 3 4" gives 3 to the first and 4 to the second.
        for (custom_value_struct *value = dialog->values.next; value; value = value->next) {
            if (!value->name || name != value->name)
                continue;
            *isKnown = true;
            // A text takes all that is left but doesn't use it up, so a later value of the same
            // name starts at the same word.
            if (value->type == VN_CUSTOM_TEXT)
                VN_strSet(&value->text, textOf(rest, &text));
            else if (value->type == VN_CUSTOM_INTEGER)
                value->ivalue = toInt(nextWord(&rest));
            else if (value->type == VN_CUSTOM_STATE)
                value->state = int16_t(toInt(nextWord(&rest)));
            else if (isAnimatable(value))
                return readNumbers(value, &rest);
        }
        // Also reached if no value has the name. That isn't a failure: `isKnown` tells the caller.
        return true;
    }

    bool readNumbers(custom_value_struct *value, std::string_view *rest)
    {
        const bool isColour = value->type == VN_CUSTOM_COLOUR;
        const int count = isColour ? 4 : 1;
        // Numbers are ordered by time, then by component: a colour with two times has eight, the
        // first four for the first time. Without times the loop still runs once, for the plain
        // value.
        for (size_t i = 0; i < std::max<size_t>(times.size(), 1); ++i) {
            float numbers[4] = {};
            for (int k = 0; k < count; ++k) {
                const std::string_view word = nextWord(rest);
                // Only later times need their words; a line that ends within the first set isn't
                // refused.
                if (word.empty() && i > 0) {
                    vn_printMessage(
                        VN_SEVERITY_ERROR,
                        "Parsing shader parms file _DATA section:Cannot read key time [%d] of symbol[%s]",
                        int(i), value->name);
                    return false;
                }
                numbers[k] = toFloat(word);
                // With an _ANIMATION section the curves have been read with their slopes and
                // interpolation, so these numbers, which are just samples of them, mustn't add
                // keys.
                if (!times.empty() && !isAnimated)
                    addKey(value, k, times[i], numbers[k]);
            }
            if (isColour)
                std::copy(numbers, numbers + 4, value->color);
            else if (i == 0)
                value->fvalue = numbers[0];
        }
        return true;
    }

    static void addKey(custom_value_struct *value, int component, float time, float number)
    {
        // A reference, so that a curve made here is stored in the value and the next key finds it.
        fcurve *&curve = value->fcv[component];
        if (!curve)
            curve = newCurve(value);
        if (VN_Fcvkey *key = curve ? vn_newKey(time, number, VN_INTERP_SPLINE) : nullptr)
            VN_fcurveAddKey(curve, key);
    }

    static void addConstant(custom_value_struct **constants, std::string_view name, std::string_view rest)
    {
        // Cleared memory, so the fields not set below are zero. New constants go to the front, so
        // the list is in the reverse order of the lines.
        auto *constant = static_cast<custom_value_struct *>(VN_calloc(1, sizeof(custom_value_struct)));
        if (!constant)
            return;
        std::string text;
        constant->name = stringCopy(std::string(name).c_str());
        constant->text = stringCopy(textOf(rest, &text));
        constant->type = VN_CUSTOM_TEXT;
        constant->item = -1;
        constant->next = *constants;
        *constants = constant;
    }

    VN_CustomDialog *dialog;
    std::vector<std::string_view> lines;
    std::vector<float> times; // in seconds
    // Set by the section's presence, even if it holds no curves.
    bool isAnimated = false;
};

} // namespace

// Fills the dialog's values from the text. Only constants == 1 returns the lines with unknown
// names, as a new list of text values; otherwise the result is null.
custom_value_struct *VN_cusParseDataString(VN_CustomDialog *dialog, const char *text, int constants)
{
    vn_cusTrace("\nParsing _DATA string: [%s]\n", text ? text : "<null>");
    if (!dialog || vn_textIsEmpty(text))
        return nullptr;

    return ValueReader(dialog, linesOf(text)).read(constants == 1);
}

void VN_cusDialogReadData(VN_CustomDialog *dialog, FILE *file)
{
    // Null if the section is missing or incomplete. Parsing handles that, and free does nothing
    // with null.
    char *text = VN_cusReadDataSection(file);
    VN_cusParseDataString(dialog, text, /*constants=*/0);
    free(text);
}

// ---- Writing values

static void addTimes(const custom_value_struct *value, std::vector<float> *times)
{
    // Keys closer together than this share one time, so that rounding doesn't give nearly equal
    // times twice.
    const float tolerance = VN_frameToSec(1) * VN_glbAnim.keyTolerance;
    for (const fcurve *curve : value->fcv)
        for (int i = 0; curve && i < curve->nbKeys; ++i) {
            const float time = curve->keys[i].time;
            // Finds the first time that isn't too early to match. With a tolerance of 0.01 and the
            // times 0 and 1, a key at 1.005 finds 1 and adds nothing; one at 0.5 also finds 1,
            // which is too late, and goes in before it. The list stays sorted, as the search
            // requires.
            const auto next = std::lower_bound(times->begin(), times->end(), time - tolerance);
            if (next == times->end() || *next > time + tolerance)
                times->insert(next, time);
        }
}

// A value without keys has its stored number at every time.
static float valueAt(fcurve *curve, float time, float stored)
{
    return curve && curve->nbKeys > 0 ? VN_fcurveValue(curve, time, VN_READ_ANY_TIME) : stored;
}

// Writes one line. Numbers that can be animated are repeated for each time, in the order
// readNumbers expects: with two times, a constant 0.5 becomes "name 0.5 0.5".
static void writeValue(std::string *text, const custom_value_struct *value, const std::vector<float> &times)
{
    const std::string name = value->name ? value->name : "";
    switch (value->type) {
    case VN_CUSTOM_TEXT:
        *text += name + " " + (value->text ? value->text : "") + "\n";
        break;
    case VN_CUSTOM_INTEGER:
        *text += name + " " + std::to_string(value->ivalue) + "\n";
        break;
    case VN_CUSTOM_STATE:
        *text += name + " " + std::to_string(value->state) + "\n";
        break;
    case VN_CUSTOM_FLOAT:
    case VN_CUSTOM_COLOUR: {
        const bool isColour = value->type == VN_CUSTOM_COLOUR;
        *text += name;
        for (const float time : times)
            for (int i = 0; i < (isColour ? 4 : 1); ++i)
                *text += " " + plainNumber(
                                   valueAt(value->fcv[i], time, isColour ? value->color[i] : value->fvalue));
        *text += "\n";
        break;
    }
    }
}

// Returns a new text, which the caller frees. `extra` is a further list of values to write after
// the dialog's own; it may be null. `time` only matters if there are no keys.
char *VN_cusEncodeDataString(VN_CustomDialog *dialog, float time, custom_value_struct *extra)
{
    if (!dialog)
        return stringCopy("_DATA\n_END\n");

    std::string text;
    std::vector<float> times;
    if (dialog->kind == VN_SHADER_DIALOG) {
        text = "_ANIMATION";
        for (const custom_value_struct *value = dialog->values.next; value; value = value->next)
            for (int i = 0; i < 4; ++i)
                if (value->fcv[i] && value->fcv[i]->nbKeys > 0)
                    writeCurve(&text, value->name, i, *value->fcv[i]);
        // The section is written even without curves, and its _END must be there for the reader to
        // find the _DATA line.
        text += "\n_END\n\n";
        // All times must be known before the first value is written, since each animatable value
        // needs a number for each of them.
        for (const custom_value_struct *first : {dialog->values.next, extra})
            for (const custom_value_struct *value = first; value; value = value->next)
                addTimes(value, &times);
    }

    text += "_DATA";
    if (!times.empty())
        text += " " + std::to_string(times.size());
    for (const float key : times)
        text += " " + plainNumber(key);
    text += "\n";
    // Only after the _DATA line is done: that line then has no times, while the loop below still
    // writes one set of numbers, taken at `time`.
    if (times.empty())
        times = {time};
    for (const custom_value_struct *first : {dialog->values.next, extra})
        for (const custom_value_struct *value = first; value; value = value->next)
            writeValue(&text, value, times);
    return stringCopy((text + "_END\n").c_str());
}

void VN_cusDialogWriteData(VN_CustomDialog *dialog, float time, FILE *file)
{
    if (char *text = VN_cusEncodeDataString(dialog, time, nullptr)) {
        fputs(text, file);
        free(text);
    }
    fflush(file);
}
