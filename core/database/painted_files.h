#pragma once

#include <string>

// Pictures that the user has opened to paint on them. Others may save them meanwhile, and whoever replaces them has to know.

void vn_notePainted(const std::string &file); // before it is read, and once it is written
std::string vn_savedMeanwhile(
    const std::string &file); // "was saved by anna at 14:20, after you loaded it."; empty: by nobody
