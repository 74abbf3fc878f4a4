#pragma once

#include <vector>

struct __VN_GrafNode;

// Clicks in views, with what the picks that nobody has built yet find there.
struct UserScript {
    struct Click {
        int button;
        __VN_GrafNode *node = nullptr; // whose control point is under the pointer
        int point = -1;
    };

    void *view = nullptr;

    // These clicks, at most 8, wait to be read; then a menu is opened
    void click(std::vector<Click> all);
    const Click &now() const; // the one that was read last

  private:
    std::vector<Click> clicks;
};
extern UserScript user;
