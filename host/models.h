#pragma once

#include <string>

// Models in files of other programs: .obj, .pol, .mov
bool isModelFile(const std::string &path);

// Makes a scene of one, named like its file, in a database, which is made where there is none. Failure: it can't be read,
// or the scene can't be saved
void importModel(const std::string &file, const std::string &database);
