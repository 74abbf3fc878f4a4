#pragma once

#include <stdint.h>

#include <string>
#include <unordered_map>
#include <unordered_set>

struct stat;

// Detects whether another user has changed a file of a shared database. A file is recognized by its own data and never
// by comparing times with the local clock, since the clocks of two machines differ

// A number that changes whenever the file is replaced or written. 0: no such file
uint64_t vn_fileState(const struct stat &status);
uint64_t vn_fileState(const std::string &path);

std::string vn_whoSaved(const std::string &path); // "was saved by anna at 14:20"
bool vn_isOfThisUser(const std::string &path);

uint64_t vn_fileDigest(const std::string &path); // of its content; 0: it can't be read

// The files that a scene was loaded from or saved to, whose content is therefore in the scene
class vn_KnownFiles
{
  public:
    void add(const struct stat &status);
    void add(const std::string &path);
    void add(const vn_KnownFiles &others);

    // Remembers the content with which a file was last loaded or saved here, even after other users have replaced the
    // file. Used for shared files, for scenes and for files that were cut. Returns vn_fileDigest
    uint64_t addContent(const std::string &path);
    bool knowsContent(const std::string &path) const;
    bool hadContent(const std::string &path, const std::string &bytes) const;

    // Whether the file exists and another user has saved it since. This is certain only for files whose content is
    // remembered: some network disks give a file a new number once the system has dropped it from its cache
    bool isSavedByOthers(const std::string &path) const;

    // Whether the file differs from all known ones in size and time, which don't depend on the disk. Then another user
    // has deleted this version and created a new one with the same number
    bool isUnknown(const struct stat &status) const;

  private:
    struct Content {
        uint64_t digest;
        uint64_t stamp; // digest of the file's size and time
    };
    std::unordered_set<uint64_t> states, stamps;
    std::unordered_map<std::string, Content> contents;
};
