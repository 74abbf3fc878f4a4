#pragma once

#include <string>

// A hidden, short-lived file or folder beside the user's own: a file until it is complete, or a folder for what one
// frame needs. The process holds a lock on it, which ends with the process in any case. So leftovers of killed
// processes can be told from files in use. They are deleted when the same user's next process uses the folder. On
// network disks they must also be a day old, since some don't show the locks of other machines.
class Temporary
{
  public:
    Temporary() = default;
    ~Temporary() { remove(); }
    Temporary(const Temporary &) = delete;
    Temporary &operator=(const Temporary &) = delete;

    // Replaces the file or folder that this object had before. False: it can't be created there; errno says why
    bool makeFile(const std::string &directory);
    bool makeFolder(const std::string &directory);

    const std::string &path() const { return name; } // empty if there is none
    int file() const { return descriptor; }          // of a file, open for reading and writing; don't close it
    void remove();                                   // with all its contents
    void release();                                  // keeps it on the disk: it has another name now

    // Removes all temporary files of this process, which is about to end: from then on, calls that create or remove a
    // temporary file don't return. Callable from any thread
    static void removeAll();

  private:
    bool lockFile(const std::string &path, int opened);
    void forget();

    std::string name;
    int descriptor = -1; // holds the lock
};
