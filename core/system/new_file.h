#pragma once

#include <stdio.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/system/temporary.h"

class UnlessTaken;

// A file that replaces an older one only when it is complete. Until then it has a temporary name in the same folder,
// and it is deleted if `keep` isn't called.
//
//     NewFile target(path);
//     if (!target.file())
//         return VN_error(...);           // can't be written there; errno says why
//     ... write to target.file() ...
//     if (!target.keep())
//         return VN_error(...);           // disk full: the older file is still there
class NewFile
{
  public:
    explicit NewFile(const char *path);
    ~NewFile();
    NewFile(const NewFile &) = delete;
    NewFile &operator=(const NewFile &) = delete;

    // Open for reading and writing. Null if the file couldn't be created. `keep` closes it.
    FILE *file() const { return stream; }
    bool keep();

    // Like `keep`, for a file that lists many others, such as a scene. It waits until all earlier files are really on
    // the disk before this one gets its name, and until the name is there, too. That takes a moment, so use it only for
    // the last file
    bool keepOnDisk();

  private:
    bool moveInPlace();
    bool takeName();

    std::string target;
    Temporary temporary;      // not used for devices and pipes, which are written directly
    UnlessTaken *const claim; // if set, no existing file may be replaced
    std::unique_ptr<char[]> buffer;
    FILE *stream = nullptr;
    bool waitsForDisk = false;
};

// While an object of this class exists, its thread creates no new file if that would have the same contents as the
// older file named here. `keep` returns true all the same.
//
//     const UnlessRepeated older("car.1-0.hrc");
//     ... write car.2-0.hrc ...
//     if (older.repeated())
//         ... use car.1-0.hrc
class UnlessRepeated
{
  public:
    explicit UnlessRepeated(std::string older); // empty: compares nothing
    ~UnlessRepeated();
    UnlessRepeated(const UnlessRepeated &) = delete;
    UnlessRepeated &operator=(const UnlessRepeated &) = delete;

    bool repeated() const { return isRepeated; }

  private:
    friend class NewFile;
    bool compare(const std::string &written);

    const std::string older;
    UnlessRepeated *const outer;
    bool isRepeated = false;
};

// While an object of this class exists, its thread can't replace the file under this path, only create it: several
// processes may choose the same name.
//
//     const UnlessTaken claim("car.2-0.hrc");
//     ... write car.2-0.hrc; failed ...
//     if (claim.taken())
//         ... another process has created it: try car.3-0.hrc
class UnlessTaken
{
  public:
    explicit UnlessTaken(std::string path); // empty: any file may be replaced
    ~UnlessTaken();
    UnlessTaken(const UnlessTaken &) = delete;
    UnlessTaken &operator=(const UnlessTaken &) = delete;

    bool taken() const { return isTaken; }

  private:
    friend class NewFile;
    static UnlessTaken *of(const char *path);

    const std::string path;
    UnlessTaken *const outer;
    bool isTaken = false;
};

// While an object of this class exists, new files of its thread may replace those of other users, if the folder allows
// it. A file that is read-only for its own owner is locked, and isn't replaced.
class ReplaceOthersFiles
{
  public:
    ReplaceOthersFiles() { ++depth; }
    ~ReplaceOthersFiles() { --depth; }
    ReplaceOthersFiles(const ReplaceOthersFiles &) = delete;
    ReplaceOthersFiles &operator=(const ReplaceOthersFiles &) = delete;

  private:
    friend class NewFile;
    static inline thread_local int depth = 0;
};

// A group of new files that are only useful together. If `keep` isn't called, all files that this thread has created
// meanwhile are deleted. Files that have replaced an older one stay. `keep` deletes files that the new ones make
// superfluous.
class AllOrNone
{
  public:
    AllOrNone();
    ~AllOrNone();
    AllOrNone(const AllOrNone &) = delete;
    AllOrNone &operator=(const AllOrNone &) = delete;

    // isNeeded: tells which superfluous files others have begun to use; these stay
    void keep(const std::function<bool(const std::string &path)> &isNeeded = {});

    // Deletes files that aren't needed any more, or leaves that to the thread's AllOrNone if there is one
    static void removeSuperfluous(const std::vector<std::string> &paths);

  private:
    friend class NewFile;
    AllOrNone *const outer;
    std::vector<std::string> made, superfluous;
};
