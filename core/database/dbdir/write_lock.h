#pragma once

#include <functional>
#include <vector>

struct VN_DbInfo;

// Keeps others from writing into a database for as long as it lives, unless they insist. Where somebody else holds the
// lock already, the user is asked: `held` is false when he leaves it to them.
class WriteLock
{
  public:
    explicit WriteLock(VN_DbInfo *database);
    ~WriteLock();
    WriteLock(const WriteLock &) = delete;
    WriteLock &operator=(const WriteLock &) = delete;

    bool held;

  private:
    VN_DbInfo *db;
};

// The same for a save that has questions: while its user thinks, others go on. So it takes the lock when the first file is due,
// and looks once more whether the answers still hold:
//
//     const LockWhenWriting lock(db);          // the command
//     ... questions ...
//     if (!LockWhenWriting::take())            // the save; somebody else has it, and the user leaves it to them
//         return cancelled;
//     if (... another file than was asked about ...)
//         LockWhenWriting::giveBack(), ... ask again ...
//
// Where there is none, as in programs, nobody is kept from writing.
class LockWhenWriting
{
  public:
    explicit LockWhenWriting(VN_DbInfo *database);
    ~LockWhenWriting();
    LockWhenWriting(const LockWhenWriting &) = delete;
    LockWhenWriting &operator=(const LockWhenWriting &) = delete;

    static bool isWanted() { return current; }
    static bool take(); // true also while it is held
    static void giveBack();

    // What its user has to read, as that the disk is full, comes once the lock is free and what was half written is gone:
    // at the end, and where there is no lock at once
    static void tell(std::function<void()> notice);
    void end();

  private:
    static thread_local LockWhenWriting *current;

    VN_DbInfo *const db;
    LockWhenWriting *const outer;
    bool held = false;
    std::vector<std::function<void()>> notices;
};
