#pragma once

#include <string>

// A hidden file or folder beside the user's own, for a moment: a file until it is whole, a folder for what one frame
// needs. Its process holds a lock on it, which ends with the process however that ends. So what killed processes have left
// behind can be told from what living ones use, and goes when the next one of the same user comes to the directory. On a
// network it has to be a day old as well: some don't tell other machines of locks.
class Temporary
{
  public:
    Temporary() = default;
    ~Temporary() { remove(); }
    Temporary(const Temporary &) = delete;
    Temporary &operator=(const Temporary &) = delete;

    // In place of the one before. False: it can't be made there; errno says why
    bool makeFile(const std::string &directory);
    bool makeFolder(const std::string &directory);

    const std::string &path() const { return name; } // empty: none
    int file() const { return descriptor; }          // of a file, open for reading and writing; it stays ours
    void remove();                                   // with all that is in it
    void release();                                  // it has another name now, and stays

    // Those of this process, which ends at once: who makes or removes one from now on waits for that. From any thread
    static void removeAll();

  private:
    bool hold(const std::string &path, int opened);
    void forget();

    std::string name;
    int descriptor = -1; // has the lock
};
