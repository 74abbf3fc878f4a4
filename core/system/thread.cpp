/*
 * Starts threads, tells whether they have ended, and keeps for each thread a record of the scene
 * it works on. VN_mrthreadCreate files a Thread under a new id, and run sets its ended flag when
 * the thread's function returns or exits. VN_mrthreadWait, or VN_mrthreadIsAlive once the flag is
 * set, joins the thread and only then frees the Thread, which run uses to its end. The lock guards
 * the map and the last id.
 */
#include "core/system/thread.h"

#include <errno.h>
#include <pthread.h>
#include <stddef.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>

#include "core/system/errors.h"

constinit thread_local VN_ProcData VN_threadRecord = {};

namespace
{
// As large as that of a program's first thread: the renderer and the evaluation of deep hierarchies use recursion.
constexpr size_t stackSize = 8 << 20;

struct Thread {
    pthread_t handle;
    VN_ThreadFunction function;
    void *argument;
    int nice;
    std::atomic<bool> ended = false;
};

// Never destroyed, since a thread may still run when the process ends.
std::mutex &threadsLock = *new std::mutex;
std::map<int, std::unique_ptr<Thread>> &threads = *new std::map<int, std::unique_ptr<Thread>>;
int lastId = 0;

thread_local bool canExit = false; // VN_mrthreadExit may end this thread

void *run(void *record)
{
    // The destructor also runs when VN_mrthreadExit unwinds the stack.
    struct Ending {
        Thread *thread;
        ~Ending() { thread->ended = true; }
    } ending{static_cast<Thread *>(record)};

    // The result isn't checked: if the system refuses a higher priority, the thread goes on with
    // the one it has.
    setpriority(PRIO_PROCESS, 0, ending.thread->nice); // on Linux 0 means this thread
    canExit = true;
    ending.thread->function(ending.thread->argument);

    return nullptr;
}
} // namespace

int VN_mrthreadCreate(VN_ThreadFunction function, void *argument, int priority)
{
    std::unique_ptr<Thread> thread(new Thread);
    thread->function = function;
    thread->argument = argument;
    // A higher nice value means a lower priority. From 0, priority 1 gives 10 and -1 gives -10;
    // from 15, priority 1 gives 25, which is limited to 20.
    thread->nice = std::clamp(getpriority(PRIO_PROCESS, 0) + 10 * std::clamp(priority, -1, 1), -20, 20);

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stackSize);
    const int failure = pthread_create(&thread->handle, &attributes, run, thread.get());
    pthread_attr_destroy(&attributes);
    if (failure)
        return -1;

    std::lock_guard lock(threadsLock);
    // Moving the unique_ptr leaves the Thread at its address, which the new thread already uses.
    threads[++lastId] = std::move(thread);

    return lastId;
}

int VN_mrthreadIsAlive(int id)
{
    std::lock_guard lock(threadsLock);
    const auto entry = threads.find(id);
    if (entry == threads.end())
        return 0;
    if (!entry->second->ended)
        return 1;

    // The flag is set, so this waits only for the thread's last steps, though the lock is held.
    pthread_join(entry->second->handle, nullptr);
    threads.erase(entry);

    return 0;
}

int VN_mrthreadWait(int id)
{
    std::unique_ptr<Thread> thread;
    {
        std::lock_guard lock(threadsLock);
        if (const auto entry = threads.find(id); entry != threads.end()) {
            // Taken out under the lock but joined without it, so that others can start and poll
            // threads during a long wait.
            thread = std::move(entry->second);
            threads.erase(entry);
        }
    }
    return thread && pthread_join(thread->handle, nullptr) == 0;
}

int VN_mrthreadDestroy(int id)
{
    return id >= 0;
}

void VN_mrthreadExit(int code)
{
    // The joins above pass null for the result, so the code isn't handed on.
    if (canExit)
        pthread_exit(reinterpret_cast<void *>(intptr_t(code)));
}

int VN_threadStorageInit(const VN_ProcData *record)
{
    // VN_procData means the record of the thread that evaluates it, so a starting thread must pass
    // on its own pointer or a copy. Both threads then share the camera, since only its pointer is
    // copied.
    if (record && record != VN_procData)
        *VN_procData = *record;

    return 0;
}

int VN_threadStorageCopy(VN_ProcData *record)
{
    if (!record)
        return VN_ERR_INTERNAL;

    *record = *VN_procData;

    return 0;
}

int VN_threadStorageFree()
{
    return 0;
}

int VN_threadStorageExit()
{
    return 0;
}
