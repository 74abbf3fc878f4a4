/*
 * Takes a row of numbers from stat() for each path, and compares them later with fresh ones.
 */
#include "host/windows/file_states.h"

#include <sys/stat.h>

#include <algorithm>

FileStates::State FileStates::stateOf(const std::string &path)
{
    struct stat file;
    // Any failure of stat() counts as a missing file.
    if (stat(path.c_str(), &file) != 0)
        return {};
    // The ctime also changes if a program sets the modification time back.
    return {static_cast<int64_t>(file.st_dev),
            static_cast<int64_t>(file.st_ino),
            file.st_size,
            file.st_mtim.tv_sec,
            file.st_mtim.tv_nsec,
            file.st_ctim.tv_sec,
            file.st_ctim.tv_nsec};
}

FileStates::FileStates(const std::vector<std::string> &paths, const FileStates &before)
{
    for (const std::string &path : paths) {
        const auto known = before.states.find(path);
        // A path that is listed twice gets one entry.
        states.try_emplace(path, known == before.states.end() ? stateOf(path) : known->second);
    }
}

bool FileStates::isUnchanged() const
{
    return std::all_of(states.begin(), states.end(),
                       [](const auto &file) { return stateOf(file.first) == file.second; });
}
