#pragma once

#include <stdint.h>

#include <array>
#include <map>
#include <string>
#include <vector>

// Remembers the state of files at one time, to detect changes.
class FileStates
{
  public:
    FileStates() = default;
    // Files in `before` keep their earlier state
    explicit FileStates(const std::vector<std::string> &paths, const FileStates &before = {});
    bool isUnchanged() const; // false if a file was changed, replaced, deleted or made since

  private:
    using State = std::array<int64_t, 7>; // all 0: the file doesn't exist

    static State stateOf(const std::string &path);

    std::map<std::string, State> states;
};
