#pragma once

#include <map>
#include <string>
#include <vector>

// The files of scenes in a database: shot.2-0.dsc is version 2 of the scene shot. They may lie in folders below SCENES, and
// are named from there: day/shot.2-0.dsc is one of day/shot.

std::string VN_sceneOfFile(const std::string &file); // without version and suffix

// The file of the latest version by the scene, in the order of their names
std::map<std::string, std::string> VN_latestSceneFiles(const std::string &database);

// The files of all versions of a scene, "day/shot" as above, the oldest first
std::vector<std::string> VN_versionsOfScene(const std::string &database, const std::string &scene);

// The file that a name in UTF-8 means, or "". "shot" is the latest version at the top, "day/shot" that in this folder;
// "shot.2-0" and "shot.2-0.dsc" are that version. Only what the top doesn't have is looked for in all folders
std::string VN_findSceneFile(const std::string &database, const std::string &name);
