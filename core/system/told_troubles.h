#pragma once

#include <string>
#include <vector>

// Collects the error messages that the user gets while this object exists, each text once. Work that goes on after
// errors can sum them up at its end.
class vn_ToldTroubles
{
  public:
    vn_ToldTroubles();
    ~vn_ToldTroubles();
    vn_ToldTroubles(const vn_ToldTroubles &) = delete;

    std::vector<std::string> texts;
    vn_ToldTroubles *const outer; // collects them, too
};
