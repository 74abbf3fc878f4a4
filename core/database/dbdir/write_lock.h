#pragma once

#include <stdint.h>

#include <functional>
#include <optional>
#include <vector>

#include "core/system/folder_names.h"

struct VN_DbInfo;

// Several people write to one database, and others may go on while one of them answers a question. So a command first
// plans under the lock what it will write, move or remove, and then does it under the same lock:
//
//     LockWhenWriting lock(db);             // the command
//     if (!vn_planUnderLock(db, [&] {       // what it calls
//             ... which files are there, which of them scenes name, which version is free ...
//             ... VN_dialogRequest2(...) ...
//             return isWanted;
//         }))
//         return cancelled;
//     ... write, move, remove: the plan holds ...
//     lock.end();
//
// A question releases the lock. After the last answer the plan runs again under the lock. It gets the earlier answers
// (vn_KeptAnswers), so the user is asked again only about what has changed.

// Returns false if the plan does, or if the user doesn't override another user's lock. The plan may run several times,
// so a run may leave nothing behind except what the user has chosen. If the command has no lock for this database, as
// for a folder, the plan runs without one
bool vn_planUnderLock(const VN_DbInfo *db, const std::function<bool()> &plan);

// The databases that a command writes to, for as long as the object exists. Null: a folder, which has no lock. Programs
// without an editor wait for a moment if another process has the lock, and then write without it
class LockWhenWriting
{
  public:
    explicit LockWhenWriting(VN_DbInfo *database, VN_DbInfo *second = nullptr);
    ~LockWhenWriting();
    LockWhenWriting(const LockWhenWriting &) = delete;
    LockWhenWriting &operator=(const LockWhenWriting &) = delete;

    static void giveBack(); // call it before dialogs that aren't part of a plan

    // Runs a part of a plan that reads for long, while other users may write. The plan is repeated afterwards, also in
    // programs without an editor, since its earlier results may be outdated. The lock is kept if another plan has
    // already decided something under it, such as a free name
    static void withoutLock(const std::function<void()> &work);

    // Shows a message to the user, for example that the disk is full, once the lock is free and incomplete files are
    // removed: in end(), or at once if there is no lock
    static void tell(std::function<void()> notice);
    void end();

  private:
    friend bool vn_planUnderLock(const VN_DbInfo *db, const std::function<bool()> &plan);
    static bool take(const VN_DbInfo *db); // also returns true if the lock is held already
    bool takeAll();
    VN_DbInfo *tryToTakeAll(uint64_t overridden);
    bool isHeldByOuterCommand(const VN_DbInfo *db) const;
    void release();

    static thread_local LockWhenWriting *current;

    std::vector<VN_DbInfo *> databases; // always in the same order, so commands can't wait for each other
    std::vector<VN_DbInfo *> taken;     // those of `databases` whose lock is held
    LockWhenWriting *const outer;
    bool isHeld = false, hasEarlierPlan = false;
    std::optional<vn_FreshFolders> folders; // other users' changes until the lock was taken
    float waited = 0; // in seconds; kept when a program releases the lock, which then waits less
    std::vector<std::function<void()>> notices;
};
