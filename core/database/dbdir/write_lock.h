#pragma once

#include <stdint.h>

#include <functional>
#include <optional>
#include <vector>

#include "core/system/folder_names.h"

struct VN_DbInfo;

// Several people write to one database, and go on while one of them is asked something. So whatever a command writes, moves or
// removes there is planned under the lock, from the files that are there, and done under the same lock:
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
// A question gives the lock back. Once the user has no more of them to answer, the plan is made anew under the lock. It has his
// answers (vn_KeptAnswers): he is asked again only about what has changed.

// False: the plan says so, or the user leaves the lock to somebody else. Of a plan that begins anew, nothing may be left but what the
// user has chosen. Where the command has no lock for that database, as for a folder, nobody is kept from writing
bool vn_planUnderLock(const VN_DbInfo *db, const std::function<bool()> &plan);

// The databases that a command writes to, for as long as it lives. Null: a folder, which has no lock. Programs wait for a moment
// where somebody else has it, and then write without: nobody can be asked
class LockWhenWriting
{
  public:
    explicit LockWhenWriting(VN_DbInfo *database, VN_DbInfo *second = nullptr);
    ~LockWhenWriting();
    LockWhenWriting(const LockWhenWriting &) = delete;
    LockWhenWriting &operator=(const LockWhenWriting &) = delete;

    static void giveBack(); // before dialogs that aren't part of a plan

    // Others may write while a plan reads for long, and it begins anew, that of a program, too: what it had found out before may no
    // longer be so. They wait where another plan has settled something under the same lock, as a free name
    static void lend(const std::function<void()> &work);

    // What its user has to read, as that the disk is full, comes once the lock is free and what was half written is gone:
    // at the end, and where there is no lock at once
    static void tell(std::function<void()> notice);
    void end();

  private:
    friend bool vn_planUnderLock(const VN_DbInfo *db, const std::function<bool()> &plan);
    static bool take(const VN_DbInfo *db); // true also while it is held
    bool takeAll();
    VN_DbInfo *tryAll(uint64_t overridden);
    bool isHeldFurtherOut(const VN_DbInfo *db) const;
    void letGo();

    static thread_local LockWhenWriting *current;

    std::vector<VN_DbInfo *> databases; // in one order for all: two that begin at once don't meet half way
    std::vector<VN_DbInfo *> taken;     // of these, while it is held
    LockWhenWriting *const outer;
    bool isHeld = false, hasSettled = false;
    std::optional<vn_FreshFolders> folders; // what others have done until it was taken
    float waited = 0; // seconds: a program that gives it back in between isn't patient anew each time
    std::vector<std::function<void()>> notices;
};
