#pragma once

#include <string>
#include <vector>

// Collects the error messages that the user gets while this object exists, each text once. Work that goes on after
// errors can sum them up at its end.
class vn_CollectedErrors
{
  public:
    vn_CollectedErrors();
    ~vn_CollectedErrors();
    vn_CollectedErrors(const vn_CollectedErrors &) = delete;

    std::vector<std::string> texts;
    vn_CollectedErrors *const outer; // collects them, too
};
