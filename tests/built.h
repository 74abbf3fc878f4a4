#pragma once

#include <filesystem>
#include <string>

// The path of what is built with the tests: it lies beside them. None is compiled in, so that the compiler's results
// serve every clone.
inline std::string built(const char *name)
{
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}
