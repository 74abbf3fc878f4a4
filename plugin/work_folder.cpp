#include "plugin/work_folder.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

void WorkFolder::moveFilesTo(const std::string &directory)
{
    std::error_code ignored;
    for (const fs::directory_entry &file : fs::directory_iterator(path(), ignored))
        if (!file.path().filename().native().starts_with('.')) // the folder's lock stays
            fs::rename(file.path(), fs::path(directory) / file.path().filename(), ignored);
}

std::string asFileName(std::string name)
{
    std::replace(name.begin(), name.end(), '/', '_');
    return name;
}
