#pragma once

#include <string>
#include <vector>

// The errors that the user is told while this lives, each once: work that goes on all the same can sum up at its end.
class vn_ToldTroubles
{
  public:
    vn_ToldTroubles();
    ~vn_ToldTroubles();
    vn_ToldTroubles(const vn_ToldTroubles &) = delete;

    std::vector<std::string> texts;
    vn_ToldTroubles *const outer; // hears them too
};
