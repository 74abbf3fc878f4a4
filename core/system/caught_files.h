#pragma once

#include <string>

// While an object of this class exists, its thread creates no new files (new_file.h). Their contents are appended to
// `bytes` instead. This shows what a save would write:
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

    std::string bytes; // complete after the `keep` of each file

  private:
    CaughtFiles *const outer;
};
