#pragma once

#include <string>

#include "host/job.h"

class DK_Tool;

// Project files: the tool's class in the first line, then the pictures of its inputs, a line each, then the settings as
// the tool writes them

void saveProject(DK_Tool &tool, const Job::Pairs &inputs, const std::string &path);

// Returns the value that the tool would write to a project. Empty: there is no such setting.
std::string settingOf(DK_Tool &tool, const std::string &name);
// Explains why the tool has refused the value.
std::string whyRefused(DK_Tool &tool, const std::string &name, const std::string &value);
bool showsTextures(DK_Tool &tool); // false for line drawings, for instance

// Parts of a project that can't be read back from the tool: where its scene is, for messages if it can't be loaded, and
// the pictures
struct Project {
    std::string database, scene;
    Job::Pairs inputs;
};

Project loadProject(DK_Tool &tool, const std::string &path);
