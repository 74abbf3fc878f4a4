#include "core/system/frame_file.h"

#include <unistd.h>

static bool isThere(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

std::string vn_frameFile(const std::string &path)
{
    const size_t ending = path.rfind('.'), dot = ending > 0 ? path.rfind('.', ending - 1) : path.npos;
    if (ending == path.npos || dot == path.npos || ending - dot < 2 || ending - dot > 4 ||
        path.find_first_not_of("0123456789", dot + 1) != ending || isThere(path))
        return path;
    const std::string padded =
        path.substr(0, dot + 1) + std::string(5 - (ending - dot), '0') + path.substr(dot + 1);
    return isThere(padded) ? padded : path;
}
