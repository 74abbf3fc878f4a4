#pragma once

#include <deque>

#include "tests/editor/dialog_user.h"

struct __VN_GrafNode;

// Beside the dialogs, the picks in views that a command asks for
struct PickingUser : DialogUser {
    std::deque<__VN_GrafNode *> picks;
    int pickButton = 103;
};
extern PickingUser dialogUser;
