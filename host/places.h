#pragma once

#include <set>
#include <string>

// Finds files and folders. Throws Failure with a message if something is missing.

std::string findTool();      // lumacast.so next to this program
std::string findResources(); // the system's resource files: from PELLOR3DIR, or the installed ones

// Returns the folder with the list of databases: the home directory if the editor was used before, otherwise
// `resources`.
std::string findDatabaseList(const std::string &resources);

// Throws Failure if the path is that of a scene's file, as shells complete it. Database and scene are needed instead.
void refuseSceneFile(const std::string &path);

// Returns the file of a scene in its database (see scene_files.h).
std::string findScene(const std::string &database, const std::string &name);

// Makes a folder that can be written. forWhat: its purpose for the message, such as "Pictures". Throws Failure if that
// isn't possible.
void makeFolder(const std::string &folder, const std::string &forWhat);

// Returns the path for the pictures, without suffix and with #### for the number. If `chosen` is a folder, `name` is
// added. Makes the folder.
std::string prepareOutput(const std::string &chosen, const std::string &name);

// Returns " It has this, that.", to follow a sentence on a missing name. Empty if there are no names.
std::string listedNames(const std::set<std::string> &names);
