#pragma once

#include <string>

// The file that holds a frame, to be read: "walk.0007.pic" for "walk.7.pic" when only that is there, since the command-line
// host gives frames four digits. Any other path, and what isn't there, stays as it is. The path is whole, with its ending.
std::string vn_frameFile(const std::string &path);

// Whether the files of a sequence have four digits, for who adds to it or replaces some. stem: its path, without a number
bool vn_framesHaveFourDigits(const std::string &stem, const std::string &ending);
