/*
 * Wraps pipes, files, semaphores and shared libraries in functions that take plain numbers. A
 * mutex is a System V semaphore set with one member: 1 is free, 0 is locked. Since the system only
 * cleans up after processes, `holders` also records the locking thread, and the destructor of a
 * thread-local object releases what that thread still holds. The semaphore and this record change
 * in separate steps, so their order matters in lock and unlock.
 */
#include "core/system/pipeio.h"

#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/ipc.h>
#include <sys/sem.h>
#include <unistd.h>

#include <map>
#include <mutex>

int VN_pipeioCreate(int *readEnd, int *writeEnd)
{
    int ends[2];
    *readEnd = *writeEnd = -1;
    if (pipe(ends) != 0)
        return 0;

    *readEnd = ends[0];
    *writeEnd = ends[1];

    return 1;
}

int VN_pipeioDestroy(int *descriptor)
{
    // Also refuses -1, so a second call for the same variable does nothing.
    if (*descriptor < 3)
        return 0;

    close(*descriptor);
    *descriptor = -1;

    return 1;
}

int VN_pipeioResetInheritance(int *descriptor)
{
    return *descriptor >= 0 && fcntl(*descriptor, F_SETFD, FD_CLOEXEC) == 0;
}

namespace
{
// Blocks the broken-pipe signal for this thread while it exists. The host's own handling of the signal isn't changed.
class PipeSignalHeld
{
  public:
    PipeSignalHeld()
    {
        sigemptyset(&pipeSignal);
        sigaddset(&pipeSignal, SIGPIPE);

        sigset_t pending;
        sigpending(&pending);
        // A signal that was pending before belongs to someone else and must still arrive; the
        // destructor then leaves it alone.
        wasPending = sigismember(&pending, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &pipeSignal, &before);
    }

    ~PipeSignalHeld()
    {
        // The calls below may change errno, and the caller of write may want its reason.
        const int reason = errno;
        const timespec noWait = {};
        // Takes back the signal that a failed write left pending. This must come before the old
        // mask returns, or the signal would be delivered then. With a zero timeout the call
        // returns at once if there is none.
        if (!wasPending)
            while (sigtimedwait(&pipeSignal, nullptr, &noWait) < 0 && errno == EINTR)
                continue;
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
        errno = reason;
    }

  private:
    sigset_t pipeSignal, before;
    bool wasPending;
};
} // namespace

int VN_pipeioWrite(int descriptor, const void *buffer, int count, int *done)
{
    const PipeSignalHeld held;
    // Repeats the call if a signal interrupts it before anything is transferred.
    const ssize_t nbWritten = TEMP_FAILURE_RETRY(write(descriptor, buffer, count));
    if (nbWritten < 0)
        return -1;

    *done = nbWritten;

    return 0;
}

int VN_pipeioRead(int descriptor, void *buffer, int count, int *done)
{
    const ssize_t nbRead = TEMP_FAILURE_RETRY(read(descriptor, buffer, count));
    if (nbRead < 0)
        return -1;

    *done = nbRead;

    return 0;
}

int VN_pipeioFileOpen(int *descriptor, const char *path, int flags)
{
    static constexpr struct {
        int ours, systems;
    } options[] = {{VN_PIPEIO_CREATE, O_CREAT},
                   {VN_PIPEIO_TRUNCATE, O_TRUNC},
                   {VN_PIPEIO_MUST_BE_NEW, O_EXCL},
                   {VN_PIPEIO_APPEND, O_APPEND}};

    // READ_WRITE wins over WRITE. For example, 0x14 is WRITE and CREATE, and becomes O_WRONLY |
    // O_CREAT.
    int mode = flags & VN_PIPEIO_READ_WRITE ? O_RDWR : flags & VN_PIPEIO_WRITE ? O_WRONLY : O_RDONLY;
    for (const auto &option : options)
        if (flags & option.ours)
            mode |= option.systems;

    *descriptor = open(path, mode, 0666);

    return *descriptor >= 0;
}

FILE *VN_pipeioOpenFILE(int descriptor, const char *mode)
{
    return descriptor < 0 ? nullptr : fdopen(descriptor, mode);
}

int VN_pipeioCloseFILE(FILE *file)
{
    fclose(file);
    return 1;
}

namespace
{
// The system releases a semaphore when its process ends. For threads this has to be done here.
struct Holder {
    ~Holder();
};
// Its address stands for the thread in `holders`, and its destructor runs when the thread ends.
thread_local Holder thisThread;

// Which thread holds which mutex. Never destroyed, since threads may outlive the end of main.
std::mutex &holdersLock = *new std::mutex;
std::map<int, const Holder *> &holders = *new std::map<int, const Holder *>;

bool changeSemaphore(int mutex, short by, short flags)
{
    // With -1 the call waits until the value is at least 1. SEM_UNDO makes the system reverse the
    // process's changes when it ends.
    sembuf operation = {0, by, short(SEM_UNDO | flags)};
    return TEMP_FAILURE_RETRY(semop(mutex, &operation, 1)) == 0;
}

void setHolder(int mutex, const Holder *holder)
{
    std::lock_guard lock(holdersLock);
    if (holder)
        holders[mutex] = holder;
    else
        holders.erase(mutex);
}

Holder::~Holder()
{
    std::lock_guard lock(holdersLock);
    for (auto held = holders.begin(); held != holders.end();) {
        // Mutexes of other threads stay as they are. erase() returns the next entry, so the loop
        // only advances by itself here.
        if (held->second != this) {
            ++held;
            continue;
        }
        changeSemaphore(held->first, /*by=*/1, IPC_NOWAIT);
        held = holders.erase(held);
    }
}
} // namespace

int VN_mutexCreate(int *mutex)
{
    *mutex = semget(IPC_PRIVATE, 1, IPC_CREAT | IPC_EXCL | 0600);
    if (*mutex < 0)
        return 0;
    // A new semaphore has no dependable value, so it is set to 1 to let the first lock pass. If
    // that fails, the set is removed again and the number becomes -1.
    if (semctl(*mutex, 0, SETVAL, 1) == 0)
        return 1;

    VN_mutexDestroy(mutex);

    return 0;
}

int VN_mutexDestroy(int *mutex)
{
    if (*mutex < 0)
        return 0;

    const int removed = semctl(*mutex, 0, IPC_RMID) == 0;
    // Otherwise the holder's end would still raise a semaphore by this number, which the system
    // may have given to another set by then.
    setHolder(*mutex, /*holder=*/nullptr);
    *mutex = -1;

    return removed;
}

void VN_mutexLock(int *mutex)
{
    // The holder is recorded only once the semaphore is taken. If the wait fails, for example
    // because the set was removed, this thread has nothing to release.
    if (*mutex >= 0 && changeSemaphore(*mutex, /*by=*/-1, /*flags=*/0))
        setHolder(*mutex, &thisThread);
}

void VN_mutexUnlock(int *mutex)
{
    if (*mutex < 0)
        return;

    // The record goes first. If the semaphore were raised first, another thread could lock it and
    // record itself, and this line would erase that thread's entry.
    setHolder(*mutex, /*holder=*/nullptr);
    changeSemaphore(*mutex, /*by=*/1, IPC_NOWAIT);
}

int VN_dynlibLoad(intptr_t *handle, const char *path)
{
    void *library = dlopen(path, RTLD_LAZY | RTLD_GLOBAL);
    *handle = library ? reinterpret_cast<intptr_t>(library) : -1;

    return library != nullptr;
}

int VN_dynlibFree(intptr_t *handle)
{
    // The handle is tested first, since -1 is this layer's own mark and no value for dlclose.
    const int unloaded = *handle != -1 && dlclose(reinterpret_cast<void *>(*handle)) == 0;
    *handle = -1;

    return unloaded;
}

void *VN_dynlibSym(intptr_t *handle, const char *name)
{
    return *handle == -1 ? nullptr : dlsym(reinterpret_cast<void *>(*handle), name);
}
