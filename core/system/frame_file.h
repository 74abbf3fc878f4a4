#pragma once

#include <string>

// The file to read for a frame. If only "walk.0007.pic" exists, that is the file for "walk.7.pic", since the
// command-line host writes four digits. Any other path stays as it is, also that of a missing file. The path includes
// the ending.
std::string vn_frameFile(const std::string &path);

// Whether the files of an existing sequence have four digits, so that new frames get the same. stem: the path without a
// number
bool vn_framesHaveFourDigits(const std::string &stem, const std::string &ending);
