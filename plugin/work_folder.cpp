#include "plugin/work_folder.h"

#include <stdlib.h>

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

bool WorkFolder::make(const std::string &parent)
{
    remove();
    std::string name = parent + "/.lumacast-XXXXXX";
    if (!mkdtemp(name.data()))
        return false;

    folder = name;
    return true;
}

void WorkFolder::moveFilesTo(const std::string &directory)
{
    std::error_code ignored;
    for (const fs::directory_entry &file : fs::directory_iterator(folder, ignored))
        fs::rename(file.path(), fs::path(directory) / file.path().filename(), ignored);
}

void WorkFolder::remove()
{
    std::error_code ignored;
    if (!folder.empty())
        fs::remove_all(folder, ignored);
    folder.clear();
}

std::string asFileName(std::string name)
{
    std::replace(name.begin(), name.end(), '/', '_');
    return name;
}
