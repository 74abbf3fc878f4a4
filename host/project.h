#pragma once

#include <string>

#include "host/job.h"

class DK_Tool;

// A project file: the tool's class in the first line, then its settings as it writes them, then the pictures on its
// inputs, a line each.

void saveProject(DK_Tool &tool, const Job::Pairs &inputs, const std::string &path);

// What the tool would write there; empty: it has no such setting
std::string settingOf(DK_Tool &tool, const std::string &name);
// After the tool has refused it
std::string whyRefused(DK_Tool &tool, const std::string &name, const std::string &value);
bool showsTextures(DK_Tool &tool); // line drawings don't, for instance

// What the tool doesn't tell after it has read them: where its scene lies, for a message when it can't be loaded,
// and the pictures.
struct Project {
    std::string database, scene;
    Job::Pairs inputs;
};

Project loadProject(DK_Tool &tool, const std::string &path);
