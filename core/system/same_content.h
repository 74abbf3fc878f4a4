#pragma once

#include <string>

bool vn_haveSameContent(const std::string &path,
                        const std::string &other); // false also when one can't be read
