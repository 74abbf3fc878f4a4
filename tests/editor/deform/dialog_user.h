#pragma once

#include <deque>

#include "tests/editor/dialog_user.h"

struct __VN_GrafNode;

// A simulated user who also picks objects in views when a command asks for it
struct PickingUser : DialogUser {
    std::deque<__VN_GrafNode *> picks;
    int pickButton = 103;
};
extern PickingUser dialogUser;
