#include "core/database/dbdir/write_lock.h"

#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "platform/irix/clock.h"

bool vn_planUnderLock(const VN_DbInfo *db, const std::function<bool()> &plan)
{
    if (LockWhenWriting *lock = LockWhenWriting::current)
        lock->hasEarlierPlan = lock->isHeld;
    bool isCertain;
    vn_KeptAnswers answers([&] {
        LockWhenWriting::giveBack();
        isCertain = false;
    });
    do {
        isCertain = true;
        if (!LockWhenWriting::take(db) || !answers.during(plan))
            return false;
    } while (!isCertain);
    return true;
}

// ---- The lock

// A database may be listed under two paths.
static bool isSame(const VN_DbInfo *a, const VN_DbInfo *b)
{
    struct stat first, second;
    return strcmp(a->path, b->path) == 0 || (stat(a->path, &first) == 0 && stat(b->path, &second) == 0 &&
                                             first.st_dev == second.st_dev && first.st_ino == second.st_ino);
}

static uint64_t inodeOf(const VN_DbInfo *db)
{
    struct stat status;
    return stat(db->path, &status) == 0 ? status.st_ino : 0;
}

thread_local LockWhenWriting *LockWhenWriting::current = nullptr;

LockWhenWriting::LockWhenWriting(VN_DbInfo *database, VN_DbInfo *second) : outer(current)
{
    for (VN_DbInfo *db : {database, second})
        if (db && std::ranges::none_of(databases, [db](const VN_DbInfo *other) { return isSame(other, db); }))
            databases.push_back(db);
    std::ranges::sort(databases, {}, inodeOf);
    current = this;
}

LockWhenWriting::~LockWhenWriting()
{
    giveBack();
    current = outer;
}

// An effect may save a scene while a command that has the lock runs it.
bool LockWhenWriting::isHeldByOuterCommand(const VN_DbInfo *db) const
{
    for (const LockWhenWriting *other = outer; other; other = other->outer)
        if (other->isHeld &&
            std::ranges::any_of(other->databases, [db](const VN_DbInfo *held) { return isSame(held, db); }))
            return true;
    return false;
}

static uint64_t stateOfLock(const VN_DbInfo *db)
{
    return vn_fileState(std::string(db->path) + "/VN_DB_LOCK__");
}

// Locks all databases or none. Returns the database that another process has locked, or null
VN_DbInfo *LockWhenWriting::tryToTakeAll(uint64_t overridden)
{
    for (VN_DbInfo *db : databases) {
        if (isHeldByOuterCommand(db))
            continue;
        const bool isOverridden = overridden && stateOfLock(db) == overridden;
        if (!VN_dbSetDbWriteLock(db, isOverridden ? VN_DBLOCK_FORCE : VN_DBLOCK_TAKE)) {
            release();
            return db;
        }
        taken.push_back(db);
    }
    return nullptr;
}

// An older lock was left behind, or its holder works for so long that programs needn't wait.
static bool isYoung(const VN_DbInfo *db)
{
    constexpr time_t LIMIT = 10;
    struct stat status;
    return stat((std::string(db->path) + "/VN_DB_LOCK__").c_str(), &status) != 0 ||
           labs(time(nullptr) - status.st_mtime) < LIMIT;
}

// Waits until the lock is given back, but only for a moment: on some network disks the state of a file is seconds old,
// and only trying to take the lock gives the truth. Returns the time in seconds
static float waitFor(const VN_DbInfo *db)
{
    constexpr float MOMENT = 0.05f, STEP = 0.001f;
    float waited = 0;
    do {
        irix::pause(STEP);
        waited += STEP;
    } while (waited < MOMENT && stateOfLock(db));
    return waited;
}

// Never waits for the lock of one database while it holds that of another.
bool LockWhenWriting::takeAll()
{
    // Most holders save a scene, which takes only a moment.
    constexpr float PATIENCE = 3; // seconds
    uint64_t overridden = 0;
    if (!VN_standaloneRenderer)
        waited = 0;
    while (const VN_DbInfo *db = tryToTakeAll(overridden)) {
        if (waited < PATIENCE * VN_pauseFactor && (!VN_standaloneRenderer || isYoung(db))) {
            waited += waitFor(db);
            continue;
        }
        if (VN_standaloneRenderer) // goes on without the lock
            return true;
        const uint64_t askedAbout = stateOfLock(db);
        constexpr int no = 1;
        if (askedAbout && VN_dbMRequest2(VN_DBM_ASK_OVERRIDE_LOCK) == no)
            return false;
        overridden = askedAbout; // only this lock is overridden, not one that was taken later
        waited = 0;
    }
    return isHeld = true;
}

// Also true if the command has no lock for this database, as for a backup that starts while a save asks the user.
bool LockWhenWriting::take(const VN_DbInfo *db)
{
    if (!current || current->isHeld ||
        std::ranges::none_of(current->databases, [db](const VN_DbInfo *other) { return isSame(other, db); }))
        return true;
    if (!current->takeAll())
        return false;
    current->folders.emplace();
    return true;
}

void LockWhenWriting::release()
{
    for (VN_DbInfo *db : std::exchange(taken, {}))
        VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK);
    folders.reset();
    isHeld = false;
}

void LockWhenWriting::giveBack()
{
    if (current)
        current->release();
}

void LockWhenWriting::withoutLock(const std::function<void()> &work)
{
    if (!current || !current->hasEarlierPlan)
        vn_KeptAnswers::interrupt();
    work();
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
    release();
    for (const auto &notice : std::exchange(notices, {}))
        notice();
}
