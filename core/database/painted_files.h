#pragma once

#include <string>

// Pictures that the user has opened to paint on. Another user may save them meanwhile, and the user must be told before
// replacing them.

// Call it before reading the file, and again after writing it
void vn_notePictureFile(const std::string &file);
// For example "was saved by anna at 14:20, after you loaded it."; empty: nobody else has saved it
std::string vn_savedMeanwhile(const std::string &file);
