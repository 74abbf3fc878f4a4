#pragma once

#include <string>

// Starts the program in which scenes are edited: the screen with its panels and views, and the modules that run in it.
// The modules do everything else.

struct Options {
    std::string resources; // the directory with the screens of the modules
    // Name or folder of a listed database, or the path of another; empty: the first listed one
    std::string database;
    std::string scene;         // with or without version and suffix; empty: none is loaded
    std::string geometry = ""; // of the window on the display, as "1600x900+0+0"; empty: the whole display
};

// Returns what is wrong with the arguments, or null.
const char *readOptions(int count, const char *const *arguments, Options *options);

bool startCore(const Options &options);
std::string whatIsMissing(const Options &options); // a sentence if database or scene is missing, or ""
bool findLatestScene(Options *options);            // that of the database; false: it has none
void forgetDatabase(const Options &options);       // removes it from the list; its files stay
bool openScreen(const std::string &resources);     // false if a file is missing there; prints a message
bool loadScene(const Options &options);            // false if it can't be loaded; the screen is empty then

// Returns true when the user quits, false if the display is lost.
bool runModules();
