#pragma once

#include <string>
#include <vector>

// Before the system writes files whose names the user has chosen, or that follow from other names, it asks about those
// that exist. All questions come before the first file is written, so "Cancel" leaves everything as it was.

// Files that one answer is for: a single file, or all frames of a sequence
using vn_NewFiles = std::vector<std::string>;

// Files that the user wants to keep are removed from the lists. False: cancelled
bool vn_askToReplace(std::vector<vn_NewFiles> *all);
bool vn_mayReplace(const vn_NewFiles &files); // asks the user if one of them exists; false: cancelled
