#pragma once

#include <string>
#include <vector>

// Before files are written whose names the user chose, or that follow from the names of others, he is asked about
// those that exist. All questions come before the first file is written, so "Cancel" leaves everything as it was.

using vn_NewFiles =
    std::vector<std::string>; // that one answer counts for: a file, or all frames of a sequence

// What the user wants to keep becomes empty. False: cancelled
bool vn_askToReplace(std::vector<vn_NewFiles> *all);
bool vn_mayReplace(const vn_NewFiles &files);
