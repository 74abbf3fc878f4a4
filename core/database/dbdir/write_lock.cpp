#include "core/database/dbdir/write_lock.h"

#include <utility>

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/listnode.h"
#include "core/system/process.h"
#include "platform/irix/clock.h"

static bool takeLock(VN_DbInfo *db)
{
    // Most who have it save a scene, and are done in a moment.
    constexpr float PATIENCE = 3, STEP = 0.05f; // seconds
    for (float waited = 0; !VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE); waited += STEP) {
        if (waited >= PATIENCE * VN_pauseFactor)
            return VN_dbMRequest2(VN_DBM_ASK_OVERRIDE_LOCK, 0, 0, 0) != 1 &&
                   VN_dbSetDbWriteLock(db, VN_DBLOCK_FORCE);
        irix::pause(STEP);
    }
    return true;
}

WriteLock::WriteLock(VN_DbInfo *database) : held(takeLock(database)), db(database) {}

WriteLock::~WriteLock()
{
    if (held)
        VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK);
}

thread_local LockWhenWriting *LockWhenWriting::current = nullptr;

LockWhenWriting::LockWhenWriting(VN_DbInfo *database) : db(database), outer(current)
{
    current = this;
}

LockWhenWriting::~LockWhenWriting()
{
    giveBack();
    current = outer;
}

bool LockWhenWriting::take()
{
    if (current && !current->held)
        current->held = takeLock(current->db);
    return !current || current->held;
}

void LockWhenWriting::giveBack()
{
    if (current && current->held)
        VN_dbSetDbWriteLock(current->db, VN_DBLOCK_GIVE_BACK);
    if (current)
        current->held = false;
}

void LockWhenWriting::tell(std::function<void()> notice)
{
    if (current)
        current->notices.push_back(std::move(notice));
    else
        notice();
}

void LockWhenWriting::end()
{
    giveBack();
    for (const auto &notice : std::exchange(notices, {}))
        notice();
}
