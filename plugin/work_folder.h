#pragma once

#include <string>

// A folder with a name and access of its own, for files that live for a moment: hosts that render the same frame at
// once, on one machine or over a shared disk, never meet in a file, and nobody else can lay a link there.
class WorkFolder
{
  public:
    WorkFolder() = default;
    WorkFolder(const WorkFolder &) = delete;
    WorkFolder &operator=(const WorkFolder &) = delete;
    ~WorkFolder() { remove(); }

    bool make(const std::string &parent);              // false: can't be written there; errno says why
    const std::string &path() const { return folder; } // empty: none
    void moveFilesTo(const std::string &directory);    // in place of older ones
    void remove();                                     // with all that is in it

  private:
    std::string folder;
};

// The name as that of one file: an element may be called like a path.
std::string asFileName(std::string name);
