#pragma once

#include <stdint.h>

#include <array>
#include <map>
#include <string>
#include <vector>

// Files as they were at one time.
class FileStates
{
  public:
    FileStates() = default;
    explicit FileStates(const std::vector<std::string> &paths,
                        const FileStates &before = {}); // what that knows stays so
    bool hold() const; // since then none was written to, replaced or deleted, and none has come

  private:
    using State = std::array<int64_t, 7>; // all 0: there is no such file

    static State stateOf(const std::string &path);

    std::map<std::string, State> states;
};
