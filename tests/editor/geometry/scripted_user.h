#pragma once

#include <vector>

struct __VN_GrafNode;

// Clicks in views, with the objects and points that they find there
struct UserScript {
    struct Click {
        int button;
        __VN_GrafNode *node = nullptr; // its control point is under the pointer
        int point = -1;
    };

    void *view = nullptr;

    // Queues these clicks, at most 8. After them a menu is opened.
    void click(std::vector<Click> newClicks);
    const Click &lastRead() const; // by VN_getEvent()

  private:
    std::vector<Click> clicks;
};
extern UserScript user;
