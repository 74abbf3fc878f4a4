#pragma once

#include <limits.h>
#include <linux/futex.h>
#include <semaphore.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <bit>
#include <cstdint>

// The core's side of the semaphores that it shares with drivers. A faulty driver can write over them, and the C library
// aborts a process that meets a damaged semaphore. So the core works on the two words of the semaphore itself, in the
// layout of the drivers' C library: the count, and the number of waiting processes.

static_assert(std::endian::native == std::endian::little && sizeof(long) == 8);

inline std::atomic_ref<uint32_t> vn_semaphoreWord(sem_t *semaphore, int word)
{
    return std::atomic_ref(reinterpret_cast<uint32_t *>(semaphore)[word]);
}

inline bool vn_semaphoreIsDamaged(sem_t *semaphore)
{
    return vn_semaphoreWord(semaphore, 0).load() > SEM_VALUE_MAX;
}

inline void vn_semaphorePost(sem_t *semaphore)
{
    ++vn_semaphoreWord(semaphore, 0);
    syscall(SYS_futex, semaphore, FUTEX_WAKE, 1, nullptr, nullptr, 0);
}

inline bool vn_semaphoreTryTake(sem_t *semaphore)
{
    const std::atomic_ref<uint32_t> count = vn_semaphoreWord(semaphore, 0);
    uint32_t before = count;
    while (before > 0 && !count.compare_exchange_weak(before, before - 1))
        ;
    return before > 0;
}

// False: the semaphore wasn't posted in this time, or a signal came
inline bool vn_semaphoreTake(sem_t *semaphore, long nanoseconds)
{
    if (vn_semaphoreTryTake(semaphore))
        return true;
    const timespec limit = {0, nanoseconds};
    ++vn_semaphoreWord(semaphore, 1);
    syscall(SYS_futex, semaphore, FUTEX_WAIT, 0, &limit, nullptr, 0);
    --vn_semaphoreWord(semaphore, 1);
    return vn_semaphoreTryTake(semaphore);
}
