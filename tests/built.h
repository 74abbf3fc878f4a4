#pragma once

#include <filesystem>
#include <string>

// The path of a program or file that the build makes beside the tests. No path is compiled in, so that the compiler
// cache serves every clone.
inline std::string built(const char *name)
{
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}
