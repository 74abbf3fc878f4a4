#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "core/ui/event.h"

struct __VN_GrafNode;

// Stands in for the user, and for the dialogs and picks that nobody has built yet. With empty scripts no dialog opens and
// no event comes, as in a host without a screen.
struct UserScript {
    struct Action {
        int item;
        std::string typed = ""; // into the item, before it reports
    };
    struct Click {
        int button;
        __VN_GrafNode *node = nullptr; // whose control point is under the pointer
        int point = -1;
    };

    std::deque<std::deque<Action>> dialogs; // one row for each that opens; then it is cancelled
    std::map<int, std::string> texts;       // of the items
    void *view = nullptr;

    // These clicks, at most 8, wait to be read; then a menu is opened
    void click(std::vector<Click> all);
    const Click &now() const; // the one that was read last

  private:
    std::vector<Click> clicks;
};
extern UserScript user;
