#pragma once

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/listnode.h"

// Keeps others from writing into a database for as long as it lives, unless they insist. Where somebody else holds the
// lock already, the user is asked: `held` is false when he leaves it to them.
class WriteLock
{
  public:
    explicit WriteLock(VN_DbInfo *database) : db(database)
    {
        held = VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE) ||
               (VN_dbMRequest2(VN_DBM_ASK_OVERRIDE_LOCK, 0, 0, 0) != 1 &&
                VN_dbSetDbWriteLock(db, VN_DBLOCK_FORCE));
    }
    ~WriteLock()
    {
        if (held)
            VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK);
    }
    WriteLock(const WriteLock &) = delete;
    WriteLock &operator=(const WriteLock &) = delete;

    bool held;

  private:
    VN_DbInfo *db;
};
