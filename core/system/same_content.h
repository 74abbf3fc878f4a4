#pragma once

#include <string>

bool vn_haveSameContent(const std::string &path,
                        const std::string &other); // false if one of them can't be read, too
