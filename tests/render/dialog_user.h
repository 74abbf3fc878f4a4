#pragma once

#include <deque>
#include <map>
#include <set>
#include <string>

// Stands in for dialogs, which nobody has built yet, and for who uses them
struct DialogUser {
    std::map<int, std::string> texts; // of the items; of switches 0 or 1
    std::set<int> ghosted;
    std::deque<int> hits; // items, one after the other
    std::string file;     // that is chosen; empty: none
};
extern DialogUser dialogUser;
