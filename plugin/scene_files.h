#pragma once

#include <map>
#include <string>

// The files of scenes in a database: shot.2-0.dsc is version 2 of the scene shot.

std::string sceneOfFile(const std::string &file); // without version and suffix

// The file of the latest version by the scene, in the order of their names
std::map<std::string, std::string> latestSceneFiles(const std::string &database);
