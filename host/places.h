#pragma once

#include <set>
#include <string>

// Where things lie on disk. Each says in a Failure what is missing.

std::string findTool();      // lumacast.so beside this program
std::string findResources(); // the folder with the system's resource files: that of PELLOR3DIR, or our own

// The folder with the list of databases: the home directory once the editor was started, else the resources
std::string findDatabaseList(const std::string &resources);

// Failure: it is a scene's file, as shells complete it, in place of database and scene
void refuseSceneFile(const std::string &path);

// The file of a scene in its database (scene_files.h)
std::string findScene(const std::string &database, const std::string &name);

// For pictures or what else they are. Failure: nothing can be written there
void makeFolder(const std::string &folder, const std::string &forWhat);

// The names of the pictures, without their ending and with #### for the number: as chosen, or the name given in a chosen
// folder. Makes the folder.
std::string prepareOutput(const std::string &chosen, const std::string &name);

// " It has this, that." behind a sentence that misses something; nothing when there is nothing
std::string whatThereIs(const std::set<std::string> &names);
