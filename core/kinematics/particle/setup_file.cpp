// The settings as a text file, with a line for each: its name and its value.

#include <math.h>
#include <string.h>

#include <charconv>
#include <string>

#include "core/kinematics/particle.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

using Setup = VN_ParticleStatus;

namespace
{

// A setting: a number, a vector, or a switch with its amplitudes. `Name` and `Gravity` have neither pointer.
struct Setting {
    // The member pointers tell which fields of the settings belong to the keyword. Writing and
    // reading both go through the same table, so a new number or vector needs just one more row
    // there.
    const char *keyword;
    int32_t Setup::*number = nullptr;
    VN_Vector Setup::*vector = nullptr;
};

} // namespace

// In the order of the file
static constexpr Setting settings[] = {
    {"Name"},
    {"Number", &Setup::Number},
    {"Shapes", &Setup::Shapes},
    {"SourceVert", &Setup::SourceVert},
    {"DestVert", &Setup::DestVert},
    {"SourceSeed", &Setup::SourceSeed},
    {"DestSeed", &Setup::DestSeed},
    {"Gravity"},
    {"Up", /*number=*/nullptr, &Setup::Up},
    {"Start", &Setup::Start},
    {"Stop", &Setup::Stop},
    {"Repetition", &Setup::Repetition},
    {"Offset", &Setup::Offset},
    {"SeedOffset", &Setup::SeedOffset},
    {"Hide", &Setup::Hide},
    {"PreHide", &Setup::PreHide},
    {"Extrapolation", &Setup::Extrapolation},
    {"Sample", &Setup::Sample},
    {"Fixed", &Setup::Fixed},
    {"TrackDest", &Setup::TrackDest},
    {"BackTrackDest", &Setup::BackTrackDest},
    {"MaterialInterp", &Setup::MaterialInterp},
    {"BackTrackMaterial", &Setup::BackTrackMaterial},
    {"CreateMotionPaths", &Setup::CreateMotionPaths},
    {"JitterScale", &Setup::JitterScale, &Setup::JitterScaleAmp},
    {"JitterRotate", &Setup::JitterRotate, &Setup::JitterRotateAmp},
    {"JitterTrans", &Setup::JitterTrans, &Setup::JitterTransAmp},
    {"JitterShape", &Setup::JitterShape, &Setup::JitterShapeAmp},
};

// --- writing

// Six decimals, with a decimal point in any locale
static std::string decimals(float value)
{
    // The longest float has 39 digits before the point; with the sign, the point and six decimals
    // that is 47 characters, so the buffer suffices. to_chars writes no final null, hence the
    // string is made from the two ends of the text.
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr};
}

static std::string decimals(VN_Vector v, const char *between)
{
    return decimals(v.x) + between + decimals(v.y) + between + decimals(v.z);
}

static std::string valueText(const Setting &setting, const Setup &setup)
{
    // The pair must be tested first, or a jitter switch would be written without its amplitudes.
    // Such a value looks like "1   0.500000  0.500000  0.500000".
    if (setting.number && setting.vector)
        return std::to_string(setup.*setting.number) + "   " + decimals(setup.*setting.vector, "  ");
    if (setting.number)
        return std::to_string(setup.*setting.number);
    if (setting.vector)
        return decimals(setup.*setting.vector, " ");
    // Gravity is a float, which neither kind of pointer in the table can reach, so it is
    // recognized by its keyword, here and in readValue.
    if (!strcmp(setting.keyword, "Gravity"))
        return decimals(setup.Gravity);

    // A name ends at the end of its line.
    const char *name = VN_emptyString(setup.Name) ? "" : setup.Name;
    return {name, strcspn(name, "\r\n")};
}

void vn_particleSetupWrite(FILE *file, const VN_ParticleStatus *setup)
{
    // The order matters to vn_particleSetupRead: it reads the header, skips words up to "Particle"
    // and takes settings until "End".
    VN_dbfileWriteAscHeader(file, VN_versionOutput, int(vn_fileTag("SFLK")));
    fputs("Particle\n", file);
    for (const Setting &setting : settings) {
        const std::string value = valueText(setting, *setup);
        // Only an empty name gives an empty value. Its line is left out, so reading such a file
        // keeps the name that the settings had before.
        if (!value.empty())
            fprintf(file, "  %s %s\n", setting.keyword, value.c_str());
    }
    fputs("End\n", file);
}

bool vn_particleSetupSaveAs(const char *path, const VN_ParticleStatus *setup)
{
    // Nothing is written if the new file could not be opened. Otherwise keep() comes last, after
    // all the text, and its result tells the caller whether saving worked.
    NewFile target(path);
    if (!target.file())
        return false;

    vn_particleSetupWrite(target.file(), setup);
    return target.keep();
}

int VN_particleSetupSave(const char *path)
{
    return vn_particleSetupSaveAs(path, &vn_particleStatus);
}

// --- reading

namespace
{

// Reads words between blanks. If only the first part of a word is a number, or none of it, the rest becomes the next
// word.
class Words
{
  public:
    explicit Words(FILE *stream) : file(stream) {}

    std::string word;

    bool next()
    {
        // What a number left over comes before anything new from the file. A string that was moved
        // from has no guaranteed content, so `rest` is cleared explicitly.
        word = std::move(rest);
        rest.clear();
        if (!word.empty())
            return true;

        int c = getc(file);
        while (c != EOF && isBlank(c))
            c = getc(file);
        // Characters beyond the limit are read but dropped, so an overlong word is cut short and
        // does not turn into two words.
        for (; c != EOF && !isBlank(c); c = getc(file))
            if (word.size() < longest)
                word += char(c);
        // The blank after the word goes back to the stream. If it is a line break, nextOnLine must
        // still find it. At the end of the file there is nothing to put back, and ungetc ignores
        // EOF.
        ungetc(c, file);
        return !word.empty();
    }

    // Reads the next word if it is on the same line
    bool nextOnLine()
    {
        // Blanks are skipped only up to the line break, which stays unread. A carriage return
        // counts as a blank, so lines that end in "\r\n" work too.
        int c = getc(file);
        while (c != EOF && c != '\n' && isBlank(c))
            c = getc(file);
        ungetc(c, file);
        return c != EOF && c != '\n' && next();
    }

    bool read(int32_t &value)
    {
        if (!next())
            return false;
        const char *end = word.data() + word.size();
        const auto [stop, error] = std::from_chars(word.data(), end, value);
        // "12.5" gives 12 and leaves ".5" as the next word. If there is no number, or one too
        // large for 32 bits, the value stays as it was and the whole word comes again.
        rest.assign(error == std::errc() ? stop : word.data(), end);
        return error == std::errc();
    }

    bool read(float &value)
    {
        if (!next())
            return false;
        const char *stop = nullptr;
        const float number = vn_textToFloat(word.c_str(), &stop);
        // Infinity and NaN are treated like a word that is no number: the old value stays, and the
        // word is put back.
        const bool isNumber = stop != word.c_str() && isfinite(number);
        rest = isNumber ? stop : word;
        if (isNumber)
            value = number;
        return isNumber;
    }

    // Reading stops at the first component that fails. Those before it have already been replaced,
    // and the others keep their old values.
    bool read(VN_Vector &value) { return read(value.x) && read(value.y) && read(value.z); }

  private:
    static constexpr size_t longest = 79;
    static bool isBlank(int c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

    FILE *const file;
    std::string rest;
};

} // namespace

static void warnInvalid(const std::string &word)
{
    vn_printMessage(VN_SEVERITY_WARNING, "Invalid keyword in particle file: %s", word.c_str());
}

static void readValue(Words &words, const Setting &setting, Setup &setup)
{
    if (setting.number || setting.vector) {
        // Amplitudes are read only after their switch. The results may be ignored, since a failed
        // read puts its word back: in "Number Shapes 5" the number is missing, yet "Shapes" is
        // still found as the next keyword and gets its 5.
        if (!setting.number || words.read(setup.*setting.number))
            if (setting.vector)
                words.read(setup.*setting.vector);
    } else if (!strcmp(setting.keyword, "Gravity")) {
        words.read(setup.Gravity);
    } else if (words.nextOnLine()) {
        // Only the first word of the line becomes the name. Without the limit to one line, a
        // missing name would swallow the next keyword.
        VN_strSet(&setup.Name, words.word.c_str());
        while (words.nextOnLine()) // skips the rest of the line: a name may contain keywords such as "End"
            warnInvalid(words.word);
    }
}

void vn_particleSetupRead(FILE *file, VN_ParticleStatus *setup)
{
    float version;
    VN_dbfileReadAscHeader(file, &version, /*unused=*/1);

    Words words(file);
    // Everything before "Particle" is skipped without a warning. If the word never comes, the
    // second loop ends at once as well, and the settings stay unchanged.
    while (words.next() && words.word != "Particle") {
    }
    while (words.next() && words.word != "End") {
        const Setting *match = nullptr;
        for (const Setting &setting : settings)
            if (words.word == setting.keyword)
                match = &setting;

        if (match)
            readValue(words, *match, *setup);
        else
            warnInvalid(words.word);
    }
    // At the end of the file the current word is empty, so anything but "End" here means that the
    // file stopped too early. The mark is only ever added, so one set by an earlier read remains.
    vn_fileWasCut |= words.word != "End";
}

void VN_particleSetupGet(const char *path)
{
    FILE *file = vn_openToRead(path);
    if (!file)
        return;

    // Settings that the file does not mention keep their present values, because nothing is reset
    // before reading.
    vn_particleSetupRead(file, &vn_particleStatus);
    ++vn_particleStatus.UseCount;
    fclose(file);
}
