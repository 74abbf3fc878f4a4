#pragma once

#include <deque>

#include "tests/editor/dialog_user.h"

struct __VN_GrafNode;
struct __VN_Grafport;

// A simulated user who also picks objects in views when a command asks for it
struct PickingUser : DialogUser {
    std::deque<__VN_GrafNode *> picks;
    int pickButton = gl::LEFTMOUSE;
    __VN_Grafport *view = nullptr; // in which the user clicks
};
extern PickingUser dialogUser;
