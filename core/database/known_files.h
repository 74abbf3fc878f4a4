#pragma once

#include <stdint.h>

#include <string>
#include <unordered_map>
#include <unordered_set>

struct stat;

// Files of a database that several people write to. Each is told by what it says of itself: the clocks of two machines differ

// Another number whenever somebody has replaced it or written to it. 0: there is none
uint64_t vn_fileState(const struct stat &status);
uint64_t vn_fileState(const std::string &path);

std::string vn_whoSaved(const std::string &path); // "was saved by anna at 14:20"
bool vn_isOfThisUser(const std::string &path);

// Those that a scene was loaded from or saved in: what they say is in the scene
class vn_KnownFiles
{
  public:
    void add(const struct stat &status);
    void add(const std::string &path);
    void add(const vn_KnownFiles &others);

    // Of shared ones, of scenes, and of those that were cut, also after others have replaced them: what the file said as it was loaded
    // or saved here last
    void addContent(const std::string &path);
    bool knowContent(const std::string &path) const;
    bool hadContent(const std::string &path, const std::string &bytes) const;

    // It is there, and somebody else has saved it since. Only files with a content are sure: on some disks others get a new number
    // whenever the system has forgotten them
    bool areOthers(const std::string &path) const;

    // None of them, on whatever disk: somebody has deleted that version, and made another one of its number
    bool isAnother(const struct stat &status) const;

  private:
    struct Content {
        uint64_t digest;
        uint64_t age; // size and time of the file
    };
    std::unordered_set<uint64_t> states, ages;
    std::unordered_map<std::string, Content> contents;
};
