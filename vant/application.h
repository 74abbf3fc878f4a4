#pragma once

#include <string>

// The program in which a scene is edited: the screen with its panels and views, and the modules that run in turn. What can
// be done there is theirs; this only brings them up.

struct Options {
    std::string resources; // the directory with the screens of the modules
    std::string
        database;      // a listed one by its name or its folder's, or a path; empty: the first that is listed
    std::string scene; // with or without version and suffix; empty: none is loaded
    std::string geometry = ""; // of the window on the display, as "1600x900+0+0"; empty: all that there is
};

// Null, or what is wrong with the arguments
const char *readOptions(int count, const char *const *arguments, Options *options);

bool startCore(const Options &options);
std::string whatIsMissing(const Options &options); // of database and scene, in a sentence; empty: nothing
bool findLatestScene(Options *options);            // of its database; false: it holds none
void forgetDatabase(const Options &options);       // it is no longer listed; its files stay
bool openScreen(const std::string &resources);     // false: something is missing there, and was told
bool loadScene(const Options &options);            // the same; the screen stays empty then

// Until the user quits. False: the display is gone
bool runModules();
