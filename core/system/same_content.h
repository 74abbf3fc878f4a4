#pragma once

#include <string>

// False if one of them can't be read, too
bool vn_haveSameContent(const std::string &path, const std::string &other);
