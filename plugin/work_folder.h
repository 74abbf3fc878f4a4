#pragma once

#include <string>

#include "core/system/temporary.h"

// A folder with a name and access of its own, for files that live for a moment: hosts that render the same frame at
// once, on one machine or over a shared disk, never meet in a file, and nobody else can lay a link there.
class WorkFolder
{
  public:
    bool make(const std::string &parent) { return folder.makeFolder(parent); } // false: errno says why not
    const std::string &path() const { return folder.path(); }                  // empty: none
    bool move(const std::string &file, const std::string &place); // in place of an older one, if it is there
    void remove() { folder.remove(); }                            // with all that is in it

  private:
    Temporary folder;
};

// The name as that of one file: an element may be called like a path.
std::string asFileName(std::string name);
