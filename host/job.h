#pragma once

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

// What the arguments of the program ask for
struct Job {
    using Pairs = std::vector<std::pair<std::string, std::string>>;

    struct Setting {
        std::string name, value; // as in a project file
        std::string option;      // the option that was given: --set, or one that stands for this setting
    };

    std::string database, scene; // empty if `project` is given
    std::string project;         // a file with saved settings
    bool rendersFrames = true;
    bool opensPanel = false;       // instead of rendering; without a scene, the user is asked for one
    std::vector<Setting> settings; // of the tool, to be set in this order
    Pairs inputs;                  // texture, and the absolute path of a picture file
    std::string output;            // start of the pictures' names
    bool alsoPic = false;
    std::string saveAs; // path of a project file
    bool help = false;
    bool converts = false; // converts a file and renders nothing
    std::string convertFrom, convertTo;
    std::string convertScene; // in the database `convertFrom`, to be written to a model file
};

extern const char helpText[];

// The second argument of Failure if the user has called the program wrongly
inline constexpr bool WRONG_ARGUMENTS = true;

// An error that ends the program; what() is a sentence for the user
struct Failure : std::runtime_error {
    explicit Failure(const std::string &sentence, bool hasWrongArguments = false)
        : std::runtime_error(sentence), hasWrongArguments(hasWrongArguments)
    {
    }

    bool hasWrongArguments;
};

Job readArguments(int count, char **arguments);
// Returns whether a name that doesn't exist probably means this one: "shadows" and "_shadwo" mean _shadow, and
// "motionblur" means all names that contain it.
bool resemble(const std::string &typed, const std::string &name);
void checkSize(int width, int height); // throws Failure if a picture can't be that large
