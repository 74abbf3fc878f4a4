/*
 * Turns the command line into a Job, or throws Failure with a sentence for the user.
 * readArguments() first goes through the arguments one by one: names are collected, switches set a
 * flag, and options with a value go through applyOption() to a function that checks the value and
 * stores it in the job. Only then does it check whether names and options fit together. Most
 * options become settings that carry the name of their option, which lets a repeated option
 * replace its former settings.
 */
#include "host/job.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <filesystem>
#include <map>
#include <numeric>
#include <regex>
#include <set>

#include "host/pictures.h"

const char helpText[] =
    R"(Renders an animated scene into numbered PNG pictures.

    lumahost [options] DATABASE SCENE
    lumahost [options] --project FILE
    lumahost --panel [DATABASE SCENE]
    lumahost --convert PICTURE PICTURE
    lumahost --convert MODEL DATABASE
    lumahost --convert DATABASE SCENE MODEL

    lumahost --frames 1-48 --size 1280x720 --output shots/teaser /data/films teaser
        writes shots/teaser.0001.png to shots/teaser.0048.png
    lumahost /data/films teaser.1-0
        renders an older version of the scene: each save makes a new version
    lumahost --set _motionBlurActive=1 --set _shutterSpeed=0.5 /data/films teaser
        motion blur: the shutter opens at the frame, and stays open for half a frame; by default for a whole one

  --frames 1-48       a range, a single frame, or 1-48/2 for every other frame; default: the frames of the scene
  --size 1280x720     width and height in pixels; default: the size set in the scene
  --antialias 3       smooth edges: 2 to 4, the higher the smoother; 0: none; default: as set in the scene
  --lines KIND        draws lines instead of surfaces: outlines, edges (also inside smooth surfaces), or wire
  --output PATH       a folder, or the beginning of the pictures' names, with or without a folder; default: the name of
                      the scene, in the current folder. The frame number comes last, or replaces ####:
                      shots/teaser_####_left
  --pic               also writes each picture in the system's own format; with --set _zChannelFlag=1, its depths, too
  --input NAME=FILE   shows a picture on the scene's texture NAME; #### in the file's name stands for the frame number
  --set NAME=VALUE    changes any other setting, by its name in project files
  --save FILE         saves scene, frames, inputs and settings as a project; with --frames none, renders nothing
  --project FILE      renders a saved project
  --panel             opens a window with all settings, and a window with the picture that they give
  --convert FROM TO   converts a picture into the format that the ending of TO names: png, pic, tif, tga, sgi, rla, rlb,
                      pict, yuv, als, art, ima, sim, dgt or vertigo; or a model (obj, pol, mov) into a scene; or the
                      models of a scene into an obj, as they are at the first of the --frames
  --                  ends the options: names after it may begin with -

Exit status: 0 if all pictures are written, 1 if something failed, 2 if the arguments are invalid, and 3 if all pictures
are written but the scene has missing or damaged parts.
)";

namespace
{

// For mistakes that an example helps to correct. Messages that already say enough throw Failure
// directly.
[[noreturn]] void refuse(const std::string &sentence)
{
    throw Failure(sentence + " `lumahost --help` shows an example.", WRONG_ARGUMENTS);
}

// Returns the end of the number, or null if there is none. Numbers that are too large become the largest one.
const char *parseNumber(const char *text, const char *end, int &number)
{
    // Neither blanks nor a plus sign are skipped. If the number is too large, `rest` still points
    // behind its digits, so the text passes as a number and the caller's range check refuses it
    // with a fitting message.
    const auto [rest, error] = std::from_chars(text, end, number);
    if (error == std::errc::result_out_of_range)
        number = *text == '-' ? INT_MIN : INT_MAX;
    return error == std::errc::invalid_argument ? nullptr : rest;
}

// Reads two numbers with a separator between them, or a single one for both.
bool parseNumbers(const std::string &text, char separator, int &first, int &second)
{
    // In "-5--1" the first number ends at the second minus sign, which is the separator, and -1
    // follows. The second number must reach the end of the text, so "1-48x" fails.
    const char *end = text.data() + text.size(), *rest = parseNumber(text.data(), end, first);
    second = first;
    return rest && (rest == end || (*rest == separator && parseNumber(rest + 1, end, second) == end));
}

// Takes "1-48/2" apart at the slash: the step is 2 and the range 1 to 48. A single frame such as
// 12 is both first and last.
void setFrames(Job &job, const std::string &value)
{
    // A later --frames with numbers turns rendering on again.
    job.rendersFrames = value != "none";
    if (!job.rendersFrames)
        return;

    const size_t slash = value.find('/');
    // A separator of 0 can't occur in an argument, so the step has to be a single number:
    // "1-48/2/3" is refused.
    int first, last, step = 1, unused;
    if ((slash != std::string::npos &&
         !parseNumbers(value.substr(slash + 1), /*separator=*/0, step, unused)) ||
        !parseNumbers(value.substr(0, slash), '-', first, last) || step < 1)
        refuse("--frames takes a frame like 12 or a range like 1-48 or 1-48/2, not \"" + value + "\".");
    if (last < first)
        refuse("--frames " + value + " ends before it begins.");
    // Since first <= last is known by now, one test of each covers both limits. Numbers that
    // parseNumber() has cut to the limits of int end up here too.
    if (first < INT16_MIN || last > INT16_MAX || step > INT16_MAX)
        refuse("--frames takes numbers from -32768 to 32767, not \"" + value + "\".");
    job.settings.insert(job.settings.end(), {{"_frameStart", std::to_string(first), "--frames"},
                                             {"_frameEnd", std::to_string(last), "--frames"},
                                             {"_frameStep", std::to_string(step), "--frames"}});
}

void setSize(Job &job, const std::string &value)
{
    int width, height;
    // Without the test for x, parseNumbers() would take "1280" as 1280x1280.
    if (value.find('x') == std::string::npos || !parseNumbers(value, 'x', width, height) || width < 1 ||
        height < 1)
        refuse("--size takes a width and a height like 1280x720, not \"" + value + "\".");
    checkSize(width, height);

    job.settings.insert(job.settings.end(), {{"_cameraType", "2", "--size"}, // SIZE_TYPED
                                             {"_customXres", std::to_string(width), "--size"},
                                             {"_customYres", std::to_string(height), "--size"}});
}

void setAntialias(Job &job, const std::string &value)
{
    // Comparing one character is enough, as longer texts are refused. 0 and 1 turn smoothing off;
    // 2 to 4 turn it on and are passed on as the filter value.
    if (value.size() != 1 || value[0] < '0' || value[0] > '4')
        refuse("--antialias takes a number from 0 to 4, not \"" + value + "\".");

    const bool active = value[0] > '1';
    job.settings.push_back({"_antiAliasingActive", active ? "1" : "0", "--antialias"});
    if (active)
        job.settings.insert(job.settings.end(),
                            {{"_antiAliasingMethod", "0", "--antialias"}, // QLN_ANTIALIAS_BARTLETT
                             {"_filterValue", value, "--antialias"}});
}

void setLines(Job &job, const std::string &value)
{
    // Numbers of enum RenderMethod
    static const std::map<std::string, const char *> methods = {
        {"wire", "0"}, {"edges", "1"}, {"outlines", "2"}};
    const auto method = methods.find(value);
    if (method == methods.end())
        refuse("--lines takes outlines, edges or wire, not \"" + value + "\".");
    job.settings.push_back({"_renderMethod", method->second, "--lines"});
}

void setOutput(Job &job, const std::string &value)
{
    std::error_code unreadable;
    // A path that doesn't exist or can't be examined counts as the beginning of a name, not as an
    // error. For folders the checks below are left out, because the last part of the path is then
    // no picture name.
    const bool isFolder = value.ends_with('/') || std::filesystem::is_directory(value, unreadable);
    const std::string name = std::filesystem::path(value).filename();
    std::smatch number;
    // Finds printf patterns: "teaser.%04d" is refused, and the message quotes %04d.
    if (!isFolder && std::regex_search(name, number, std::regex("%[0-9]*d")))
        refuse("--output marks the frame number by ####, not by " + number.str() + ".");
    if (!isFolder && name.starts_with('-'))
        refuse("--output takes no name like " + name +
               ": other programs would take the pictures for options.");
    if (!isFolder)
        checkEnding(name);
    job.output = value;
}

// Splits at the first equals sign, so that values may contain more of them: "a=b=c" gives "a" and
// "b=c". Empty values don't get here, as applyOption() refuses them.
std::pair<std::string, std::string> splitPair(const std::string &option, const std::string &value)
{
    const size_t sign = value.find('=');
    if (sign == std::string::npos || sign == 0)
        refuse(option + " takes a name, \"=\" and a value, not \"" + value + "\".");
    return {value.substr(0, sign), value.substr(sign + 1)};
}

void addInput(Job &job, const std::string &value)
{
    const auto [texture, file] = splitPair("--input", value);
    // The path is resolved now, against the current folder, so a saved project doesn't depend on
    // where it is opened.
    job.inputs.push_back({texture, std::filesystem::absolute(file)});
}

void addSetting(Job &job, const std::string &value)
{
    const auto [name, wanted] = splitPair("--set", value);
    const bool isFolder = name == "_outputFilePath"; // a project can be rendered from another folder
    job.settings.push_back({name, isFolder ? std::filesystem::absolute(wanted).string() : wanted, "--set"});
}

// `expected` completes the sentence "--size wants a value." Options that take pairs add to what
// was given before; the others replace it.
struct Option {
    void (*take)(Job &, const std::string &value);
    const char *expected = "a value";
    bool takesPair = false; // NAME=VALUE; can be given several times
};

const std::map<std::string, Option> options = {
    {"--frames", {setFrames}},
    {"--size", {setSize}},
    {"--antialias", {setAntialias}},
    {"--lines", {setLines}},
    {"--output", {setOutput, "a folder or a file"}},
    {"--input", {addInput, "a file", true}},
    {"--set", {addSetting, "a value", true}},
    {"--save", {[](Job &job, const std::string &value) { job.saveAs = value; }, "a file"}},
    {"--project", {[](Job &job, const std::string &value) { job.project = value; }, "a file"}},
};

// A value can be empty if a shell variable isn't set.
void applyOption(Job &job, const std::string &name, const Option &option, const std::string &value)
{
    // Finds pairs that end at their first equals sign, like "name=". A pair without any sign
    // passes, and splitPair() refuses it with a clearer message.
    if (value.empty() || (option.takesPair && value.find('=') == value.size() - 1))
        refuse(name + " wants " + option.expected + ".");
    // Erasing matters if the new value makes fewer settings: after --antialias 3, --antialias 0
    // would otherwise leave the old _filterValue behind.
    if (!option.takesPair) // the last value replaces earlier ones
        std::erase_if(job.settings, [&name](const Job::Setting &former) { return former.option == name; });
    option.take(job, value);
}

// Options without a value
const std::map<std::string, bool Job::*> switches = {
    {"--help", &Job::help},        {"-h", &Job::help},
    {"--pic", &Job::alsoPic},      {"--panel", &Job::opensPanel},
    {"--convert", &Job::converts},
};

[[noreturn]] void refuseOption(const std::string &name)
{
    // Switches are looked up with the whole argument, so one arrives here if something is attached
    // to it, as in "--pic=1".
    if (switches.contains(name))
        refuse(name + " takes no value.");

    // Merges the names of both tables in alphabetical order.
    std::set<std::string> names;
    for (const auto &[option, use] : options)
        names.insert(option);
    for (const auto &[option, use] : switches)
        names.insert(option);
    // Continues the sentence: "--siz" gives "There is no option --siz, but --size."
    std::string similar;
    for (const std::string &other : names)
        if (resemble(name, other))
            similar += (similar.empty() ? ", but " : ", ") + other;
    if (similar.empty())
        refuse("There is no option " + name + ".");
    throw Failure("There is no option " + name + similar + ".", WRONG_ARGUMENTS);
}

} // namespace

// Tells whether `typed` may be a misspelling of `name`. Case and punctuation don't count. It is
// enough that one contains the other, if the contained one has at least three letters; otherwise
// few letters may differ. The order of the arguments matters, as the typed text sets that limit.
bool resemble(const std::string &typed, const std::string &name)
{
    const auto lettersOf = [](const std::string &text) {
        std::string letters;
        // The type has to be unsigned: isalnum() and tolower() are undefined for negative values,
        // which bytes beyond ASCII can have as plain char.
        for (const unsigned char c : text)
            if (isalnum(c))
                letters += static_cast<char>(tolower(c));
        return letters;
    };
    const std::string a = lettersOf(typed), b = lettersOf(name);
    if ((a.size() >= 3 && b.find(a) != std::string::npos) ||
        (b.size() >= 3 && a.find(b) != std::string::npos))
        return true;

    // Edit distances between the letters of a so far and each start of b
    std::vector<size_t> changes(b.size() + 1);
    // To get from no letters to the first k letters of b takes k insertions.
    std::iota(changes.begin(), changes.end(), 0);
    // One row of the table is kept and overwritten from left to right. `diagonal` saves the former
    // row's value one place to the left, which a replacement needs and which has been overwritten
    // by then.
    for (size_t i = 0; i < a.size(); i++) {
        size_t diagonal = std::exchange(changes[0], i + 1);
        for (size_t k = 0; k < b.size(); k++) {
            const size_t replaced = diagonal + (a[i] != b[k]);
            diagonal = changes[k + 1];
            // The cheapest of replacing or keeping the letter, removing a letter of a, and
            // inserting a letter of b.
            changes[k + 1] = std::min({replaced, diagonal + 1, changes[k] + 1});
        }
    }
    // One change for every three typed letters, but at most two. "ouptut" has six letters and
    // needs two changes to become "output", so it passes; texts of one or two letters have to
    // match exactly.
    return changes.back() <= std::min<size_t>(2, a.size() / 3);
}

// Checks the upper limits; sizes below 1 are left to the caller.
void checkSize(int width, int height)
{
    // The second limit is 268435456 pixels: 16384x16384 just fits, while 20000x20000 is refused
    // although each side is allowed.
    constexpr int64_t side = INT16_MAX, pixels = 1 << 28;
    if (width > side || height > side || int64_t{width} * height > pixels)
        throw Failure("A picture of " + std::to_string(width) + "x" + std::to_string(height) +
                          " is too large: it may have sides of 32767 and in all 268 million pixels.",
                      WRONG_ARGUMENTS);
}

// Throws Failure at the first mistake, so a returned job has a combination of names and options
// that fits together.
Job readArguments(int count, char **arguments)
{
    Job job;
    std::vector<std::string> names, givenOptions;
    bool hasEnded = false; // after --, all arguments are names
    for (int i = 1; i < count; i++) {
        const std::string argument = arguments[i];
        // Without a sign, substr() below returns the whole argument, so "--size=1280x720" and
        // "--size" both find the option.
        const size_t sign = argument.find('=');
        const auto option = options.find(argument.substr(0, sign));
        const auto flag = switches.find(argument);
        // An empty argument counts as a name too: its first character is the terminating zero. It
        // is dealt with below, where the names are checked.
        if (hasEnded || argument[0] != '-') {
            names.push_back(argument);
            continue;
        }
        if (argument == "--") {
            hasEnded = true;
            continue;
        }
        givenOptions.push_back(argument.substr(0, sign));
        // A value that isn't attached is the next argument, even if it begins with a minus sign,
        // as in "--frames -5". If there is none, the empty text makes applyOption() refuse.
        if (flag != switches.end())
            job.*flag->second = true;
        else if (option == options.end())
            refuseOption(argument.substr(0, sign));
        else if (sign != std::string::npos)
            applyOption(job, option->first, option->second, argument.substr(sign + 1));
        else
            applyOption(job, option->first, option->second, ++i < count ? arguments[i] : "");
    }

    // Help is given even if the names don't fit together, but mistakes found in the loop have been
    // thrown before.
    if (job.help)
        return job;
    const size_t mostNames = job.converts ? 3 : 2;
    if (names.size() > mostNames)
        refuse("One name is too many: \"" + names[mostNames] + "\".");
    if (job.converts) {
        if (names.size() < 2 || std::ranges::count(names, "") > 0 || !job.project.empty())
            refuse("--convert takes two files, or a database, a scene and a file.");
        // --frames is accepted with three names, where it chooses the moment at which the models
        // of a scene are taken. Every other option would have no effect, and is refused rather
        // than ignored.
        for (const std::string &option : givenOptions)
            if (option != "--convert" && (option != "--frames" || names.size() == 2))
                refuse("--convert can't be combined with " + option + ".");
        // With three names, the scene is the one in the middle.
        job.convertFrom = names.front();
        job.convertTo = names.back();
        if (names.size() == 3)
            job.convertScene = names[1];
        return job;
    }
    if (!names.empty() && !job.project.empty())
        refuse("A project names its scene itself: leave out " + names.front() + ", or --project.");
    // The panel can open without a scene; database and scene then stay as they are in a new Job.
    const bool asksForScene = job.opensPanel && names.empty();
    if (names.size() == 1 && job.project.empty())
        names.push_back(""); // the error message will list the scenes of the database
    // Two names are needed without a project and none with one. The database must not be empty,
    // whereas an empty scene is let through.
    if ((names.size() != (job.project.empty() ? 2 : 0) && !asksForScene) ||
        (!names.empty() && names.front().empty()))
        refuse("Name a database and a scene, or a project.");
    if (names.size() == 2) {
        job.database = names[0];
        job.scene = names[1];
    }

    return job;
}
