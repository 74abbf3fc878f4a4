#pragma once

#include <string>

#include "core/system/temporary.h"

// A temporary folder with a unique name that only its user can access. So hosts that render the same frame at the same
// time, even on a shared disk, never use the same file, and other users can't place links there.
class WorkFolder
{
  public:
    bool make(const std::string &parent) { return folder.makeFolder(parent); } // false: errno has the reason
    const std::string &path() const { return folder.path(); }                  // empty: there is no folder
    bool move(const std::string &file, const std::string &target);             // replaces an existing file
    void remove() { folder.remove(); }                                         // with its content

  private:
    Temporary folder;
};

// Returns the name without characters that have a meaning in paths, as elements can have such names.
std::string asFileName(std::string name);
