#pragma once

#include "tests/dialog_user.h"

// Beside the dialogs, the choice of a file, whose browser nobody has built yet
struct ChoosingUser : DialogUser {
    std::string file; // empty: none
};
extern ChoosingUser dialogUser;
