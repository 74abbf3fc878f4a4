#pragma once

#include "tests/editor/dialog_user.h"

// A simulated user for the dialogs of databases, during its lifetime
class DatabaseUser : public DialogUser
{
  public:
    DatabaseUser()
    {
        begin();
        readsMessages = true;
    }
    ~DatabaseUser() { end(); }
};
