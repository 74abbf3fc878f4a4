#pragma once

#include <map>
#include <string>
#include <vector>

// Stands in for the user and for the dialogs of this program's tests. With an empty script no dialog can be opened
// and no question asked, as in a host without a screen.
struct DialogScript {
    std::vector<int> answers;         // to questions, in order; then they can't be asked
    std::vector<std::string> asked;   // their lines, and those of notices
    std::vector<int> events;          // of the dialog that opens; without any it doesn't
    std::map<int, std::string> texts; // of its items
    float megabytes = 100;            // left on the disk
    int closed = 0;
};

extern DialogScript dialogScript;
