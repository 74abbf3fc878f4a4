#pragma once

#include <map>
#include <string>
#include <vector>

// The files of scenes in a database: shot.2-0.dsc is version 2 of the scene "shot". They may lie in folders below
// SCENES, which are then part of the name: day/shot.2-0.dsc is a version of "day/shot".

std::string VN_sceneOfFile(const std::string &file); // without version and suffix

// The file of the latest version of each scene; the keys are the scenes' names
std::map<std::string, std::string> VN_latestSceneFiles(const std::string &database);

// The files of all versions of a scene, which may be named with its folder, as in "day/shot"; oldest first
std::vector<std::string> VN_versionsOfScene(const std::string &database, const std::string &scene);

// The file for a name in UTF-8, or "". "shot" gives the latest version at the top, "day/shot" the latest one in this
// folder; "shot.2-0" and "shot.2-0.dsc" give exactly that version. Scenes that aren't at the top are searched in all
// folders
std::string VN_findSceneFile(const std::string &database, const std::string &name);
