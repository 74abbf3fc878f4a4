#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

struct __VN_GrafNode;

// Stands in for the user, for dialogs and for picks beside them. With an empty script no dialog opens, as in a host
// without a screen.
struct DialogUser {
    struct Action {
        int item;
        int row = -1;           // of a list, clicked
        std::string typed = ""; // into item `typedInto`, before the item reports
        int typedInto = 0;
    };

    std::deque<std::deque<Action>> dialogs; // one row of actions for each that opens
    std::deque<__VN_GrafNode *> picks;      // in views
    int pickButton = 103;
    std::map<int, std::string> texts; // of the items, as they are shown

    // Of a list: the marked rows in brackets, greyed ones with a "-" in front
    std::map<int, std::string> lists;

    std::vector<std::map<int, std::string>> seen; // the lists before each action
};
extern DialogUser dialogUser;
