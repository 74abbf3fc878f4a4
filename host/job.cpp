#include "host/job.h"

#include <charconv>
#include <cstring>
#include <map>

const char helpText[] =
    R"(Renders an animated scene into numbered PNG pictures.

    lumahost [options] DATABASE SCENE
    lumahost [options] --project FILE

    lumahost --frames 1-48 --size 1280x720 --output shots/teaser /data/films teaser
        writes shots/teaser.0001.png to shots/teaser.0048.png

  --frames 1-48       or one frame; else all frames of the scene
  --size 1280x720     else the size that the scene gives
  --antialias 3       size of the filter in pixels, 1 to 4; 0: none
  --method NAME       full (as without it), wireframe, hidden, smooth or tracer
  --output PATH       a folder, or a folder and what the names begin with; else the scene's name, here
  --pic               writes each picture in the system's own format as well
  --input NAME=FILE   puts a picture, as a PNG, on the scene's texture of that name
  --set NAME=VALUE    changes any setting, by its name in a project file
  --save FILE         keeps the settings as a project file; --frames none renders nothing
  --project FILE      takes them from there

Ends with 0 when all pictures are written, 1 when something failed, 2 when the arguments make no sense, and 3 when all
pictures are written but the scene has missing or damaged parts.
)";

namespace
{

[[noreturn]] void refuse(const std::string &sentence)
{
    throw Failure(sentence + " `lumahost --help` shows an example.", true);
}

// Two numbers with a character between them, or one alone.
bool parseNumbers(const std::string &text, char between, int &first, int &second)
{
    const char *end = text.data() + text.size();
    auto [rest, error] = std::from_chars(text.data(), end, first);
    second = first;
    if (error != std::errc() || rest == end)
        return error == std::errc();

    auto [last, secondError] = std::from_chars(rest + 1, end, second);
    return *rest == between && secondError == std::errc() && last == end;
}

void setFrames(Job &job, const std::string &value)
{
    int first = 1, last = 0;
    if (value != "none" &&
        (!parseNumbers(value, '-', first, last) || last < first || first < INT16_MIN || last > INT16_MAX))
        refuse("--frames takes a frame like 12 or a range like 1-48, not \"" + value + "\".");
    job.frames = {first, last};
}

void setSize(Job &job, const std::string &value)
{
    int width, height;
    if (value.find('x') == std::string::npos || !parseNumbers(value, 'x', width, height) || width < 1 ||
        height < 1 || width > INT16_MAX || height > INT16_MAX)
        refuse("--size takes a width and a height like 1280x720, not \"" + value + "\".");

    job.settings.insert(job.settings.end(), {{"_cameraType", "2"},
                                             {"_customXres", std::to_string(width)},
                                             {"_customYres", std::to_string(height)}});
}

void setAntialias(Job &job, const std::string &value)
{
    if (value.size() != 1 || value[0] < '0' || value[0] > '4')
        refuse("--antialias takes a number from 0 to 4, not \"" + value + "\".");

    const bool active = value[0] > '1';
    job.settings.push_back({"_antiAliasingActive", active ? "1" : "0"});
    if (active)
        job.settings.insert(job.settings.end(), {{"_antiAliasingMethod", "0"}, {"_filterValue", value}});
}

void setMethod(Job &job, const std::string &value)
{
    static const std::map<std::string, const char *> methods = {
        {"wireframe", "0"}, {"hidden", "1"}, {"smooth", "2"}, {"full", "4"}, {"tracer", "9"}};
    const auto method = methods.find(value);
    if (method == methods.end())
        refuse("--method takes full, wireframe, hidden, smooth or tracer, not \"" + value + "\".");

    job.settings.push_back({"_renderMethod", method->second});
}

void addPair(Job::Pairs &pairs, const std::string &option, const std::string &value)
{
    const size_t sign = value.find('=');
    if (sign == std::string::npos)
        refuse(option + " takes a name, \"=\" and a value, not \"" + value + "\".");

    pairs.push_back({value.substr(0, sign), value.substr(sign + 1)});
}

const std::map<std::string, void (*)(Job &, const std::string &)> options = {
    {"--frames", setFrames},
    {"--size", setSize},
    {"--antialias", setAntialias},
    {"--method", setMethod},
    {"--output", [](Job &job, const std::string &value) { job.output = value; }},
    {"--input", [](Job &job, const std::string &value) { addPair(job.inputs, "--input", value); }},
    {"--set", [](Job &job, const std::string &value) { addPair(job.settings, "--set", value); }},
    {"--save", [](Job &job, const std::string &value) { job.saveAs = value; }},
    {"--project", [](Job &job, const std::string &value) { job.project = value; }},
};

} // namespace

Job readArguments(int count, char **arguments)
{
    Job job;
    std::vector<std::string> names;
    for (int i = 1; i < count; i++) {
        const std::string argument = arguments[i];
        const auto option = options.find(argument);
        if (argument == "--help")
            job.help = true;
        else if (argument == "--pic")
            job.alsoPic = true;
        else if (argument.starts_with("--") && option == options.end())
            refuse("There is no option " + argument + ".");
        else if (option == options.end())
            names.push_back(argument);
        else if (++i == count)
            refuse(argument + " wants a value.");
        else
            option->second(job, arguments[i]);
    }

    if (job.help)
        return job;
    if (names.size() != (job.project.empty() ? 2 : 0))
        refuse("Name a database and a scene, or a project.");
    if (job.project.empty()) {
        job.database = names[0];
        job.scene = names[1];
    }

    return job;
}
