#pragma once

#include <string>

class DK_Tool;

// A project file: the tool's class in the first line, then its settings as it writes them.

void saveProject(DK_Tool &tool, const std::string &path);

// Answers the settings in which a tool keeps its scene, for a message when it can't be loaded.
struct ProjectScene {
    std::string database, scene;
};

ProjectScene loadProject(DK_Tool &tool, const std::string &path);
