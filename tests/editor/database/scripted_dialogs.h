#pragma once

#include "tests/editor/dialog_user.h"

// The user at the dialogs of databases, for as long as this lives
class DatabaseUser : public DialogUser
{
  public:
    DatabaseUser()
    {
        begin();
        stays = true;
    }
    ~DatabaseUser() { end(); }
};
