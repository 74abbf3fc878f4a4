#pragma once

#include <stdio.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/system/temporary.h"

class UnlessTaken;

// A file that takes the place of an older one only when it is whole. Until then it has another name beside it,
// and it vanishes when `keep` isn't called.
//
//     NewFile target(path);
//     if (!target.file())
//         return VN_error(...);           // can't be written there; errno says why
//     ... write to target.file() ...
//     if (!target.keep())
//         return VN_error(...);           // disk full: the older file still stands
class NewFile
{
  public:
    explicit NewFile(const char *path);
    ~NewFile();
    NewFile(const NewFile &) = delete;
    NewFile &operator=(const NewFile &) = delete;

    FILE *file() const
    {
        return stream;
    } // can be read back too; null when it couldn't be made; `keep` closes it
    bool keep();

    // For one by which many others are found: it gets its name when all that its disk was given before is there, and this
    // returns when the name is, too. That takes a moment, so that it is for the last of them alone
    bool keepOnDisk();

  private:
    bool moveInPlace();
    bool takeName();

    std::string target;
    Temporary temporary;      // none for a device or a pipe, which is written straight
    UnlessTaken *const claim; // it may replace no other
    std::unique_ptr<char[]> buffer;
    FILE *stream = nullptr;
    bool waitsForDisk = false;
};

// While it lives, a new file of this thread that says the same as an older one doesn't come to be: `keep` answers true
// all the same.
//
//     const UnlessRepeated older("car.1-0.hrc");
//     ... write car.2-0.hrc ...
//     if (older.repeated())
//         ... car.1-0.hrc will do
class UnlessRepeated
{
  public:
    explicit UnlessRepeated(std::string older); // empty: nothing is compared
    ~UnlessRepeated();
    UnlessRepeated(const UnlessRepeated &) = delete;
    UnlessRepeated &operator=(const UnlessRepeated &) = delete;

    bool repeated() const { return found; }

  private:
    friend class NewFile;
    bool compare(const std::string &written);

    const std::string older;
    UnlessRepeated *const outer;
    bool found = false;
};

// While it lives, the file of that path is new, or this thread can't write it: several processes may choose one name.
//
//     const UnlessTaken claim("car.2-0.hrc");
//     ... write car.2-0.hrc; failed ...
//     if (claim.taken())
//         ... another process has made it: try car.3-0.hrc
class UnlessTaken
{
  public:
    explicit UnlessTaken(std::string path); // empty: any file may be replaced
    ~UnlessTaken();
    UnlessTaken(const UnlessTaken &) = delete;
    UnlessTaken &operator=(const UnlessTaken &) = delete;

    bool taken() const { return found; }

  private:
    friend class NewFile;
    static UnlessTaken *of(const char *path);

    const std::string path;
    UnlessTaken *const outer;
    bool found = false;
};

// While it lives, new files of this thread also replace those of colleagues, where the folder lets them. A file that its owner may
// not write himself is locked, and stays.
class ReplaceColleagues
{
  public:
    ReplaceColleagues() { ++depth; }
    ~ReplaceColleagues() { --depth; }
    ReplaceColleagues(const ReplaceColleagues &) = delete;
    ReplaceColleagues &operator=(const ReplaceColleagues &) = delete;

  private:
    friend class NewFile;
    static inline thread_local int depth = 0;
};

// Many files that only have a meaning together: the new ones of this thread go again with it, unless `keep` is called.
// What replaced an older file stays. Those that nobody needs beside the new ones go with `keep`.
class AllOrNone
{
  public:
    AllOrNone();
    ~AllOrNone();
    AllOrNone(const AllOrNone &) = delete;
    AllOrNone &operator=(const AllOrNone &) = delete;

    void keep(const std::function<bool(const std::string &path)> &isNeeded = {}); // by others, meanwhile

    // At once where this thread has no AllOrNone
    static void removeSuperfluous(const std::vector<std::string> &paths);

  private:
    friend class NewFile;
    AllOrNone *const outer;
    std::vector<std::string> made, superfluous;
};
