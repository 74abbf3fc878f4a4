#pragma once

#include <string>

// While an object of this class exists, its thread creates no new files (new_file.h). Their contents are appended to
// `bytes` instead. This shows what a save would write:
//
//     CaughtFiles caught;
//     vn_chnWriteSetup("", setup);
//     ... caught.bytes ...
class CaughtFiles
{
  public:
    CaughtFiles();
    ~CaughtFiles();
    CaughtFiles(const CaughtFiles &) = delete;
    CaughtFiles &operator=(const CaughtFiles &) = delete;

    std::string bytes; // complete once NewFile::keep has been called for each file

  private:
    CaughtFiles *const outer;
};
