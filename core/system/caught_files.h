#pragma once

#include <string>

// While it lives, what this thread writes into new files (new_file.h) is kept here, one behind the other, and no file comes to
// be. So anything can be looked at as a save would write it:
//
//     CaughtFiles now;
//     vn_chnWriteSetup("", setup);
//     ... now.bytes ...
class CaughtFiles
{
  public:
    CaughtFiles();
    ~CaughtFiles();
    CaughtFiles(const CaughtFiles &) = delete;
    CaughtFiles &operator=(const CaughtFiles &) = delete;

    std::string bytes; // whole after the `keep` of each file

  private:
    CaughtFiles *const outer;
};
