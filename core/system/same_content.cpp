#include "core/system/same_content.h"

#include <string.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <vector>

bool vn_haveSameContent(const std::string &a, const std::string &b)
{
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(a, error);
    if (error || size != std::filesystem::file_size(b, error) || error)
        return false;

    std::ifstream first(a, std::ios::binary), second(b, std::ios::binary);
    // Most files are small. One more byte than the size finds the end, and clearing larger blocks would cost more than
    // the rest of a save.
    std::vector<char> block(size_t(std::min<uintmax_t>(size + 1, 1 << 16))), other(block.size());
    while (first && second) {
        first.read(block.data(), std::streamsize(block.size()));
        second.read(other.data(), std::streamsize(other.size()));
        if (first.gcount() != second.gcount() ||
            memcmp(block.data(), other.data(), size_t(first.gcount())) != 0)
            return false;
    }
    return first.eof() && second.eof();
}
