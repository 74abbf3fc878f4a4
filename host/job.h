#pragma once

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

// What the host program is asked to do, from its arguments.
struct Job {
    using Pairs = std::vector<std::pair<std::string, std::string>>;

    struct Setting {
        std::string name, value; // as in a project file
        std::string option;      // that stands for it: --set, or one whose user may not know the name
    };

    std::string database, scene; // or
    std::string project;         // a file with settings that were saved before
    bool rendersFrames = true;
    bool opensPanel = false;       // in place of that; without a scene the user is asked for one
    std::vector<Setting> settings; // the tool's, in this order
    Pairs inputs;                  // texture and the whole path of a picture file
    std::string output;            // the pictures' names before their number
    bool alsoPic = false;
    std::string saveAs; // a project file
    bool help = false;
    bool converts = false; // and renders nothing
    std::string convertFrom, convertTo;
    std::string convertScene; // of the database `convertFrom`, into a model file
};

extern const char helpText[];

// The sentence that ends the program. `usage`: the arguments make no sense.
struct Failure : std::runtime_error {
    explicit Failure(const std::string &sentence, bool usage = false)
        : std::runtime_error(sentence), usage(usage)
    {
    }

    bool usage;
};

Job readArguments(int count, char **arguments);
// Whether a name that doesn't exist is likely to mean this one: "shadows" and "_shadwo" mean _shadow, "motionblur" all names
// that have it in them.
bool resemble(const std::string &typed, const std::string &name);
void checkSize(int width, int height); // Failure: no picture is that large
