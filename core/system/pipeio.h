#pragma once

#include <stdint.h>
#include <stdio.h>

// Thin layers over the operating system. Callers keep a number for each thing that they open; -1 means none. All
// functions return 1 for done and 0 for refused, except VN_pipeioRead and VN_pipeioWrite. None reports errors.

int VN_pipeioCreate(int *readEnd, int *writeEnd); // 0: both are -1
int VN_pipeioDestroy(int *descriptor);            // closes it; 0: descriptors below 3 stay open
int VN_pipeioResetInheritance(int *descriptor);   // keeps it from programs that are started later

// These return 0, or -1 on failure. Each makes one transfer of at most `count` bytes. It may be shorter: *done tells,
// and the caller repeats the call for the rest. 0 bytes read is the end of the data. If the reader of a pipe is gone,
// the result is -1, without a signal.
int VN_pipeioWrite(int descriptor, const void *buffer, int count, int *done);
int VN_pipeioRead(int descriptor, void *buffer, int count, int *done);

// Flags of VN_pipeioFileOpen. Without one of the first two, the file is opened for reading
enum VN_PipeioFlag : int32_t {
    VN_PIPEIO_WRITE = 0x04,
    VN_PIPEIO_READ_WRITE = 0x08,
    VN_PIPEIO_CREATE = 0x10,
    VN_PIPEIO_TRUNCATE = 0x20,
    VN_PIPEIO_MUST_BE_NEW = 0x40, // fails if the file exists
    VN_PIPEIO_APPEND = 0x80
};
int VN_pipeioFileOpen(int *descriptor, const char *path, int flags);
FILE *VN_pipeioOpenFILE(int descriptor, const char *mode); // null for -1
int VN_pipeioCloseFILE(FILE *file);                        // also closes the descriptor; always 1

// Mutexes between threads, and between processes that know the number. A thread can't lock one twice. When a thread
// ends, its locks are released. For the number -1, lock and unlock do nothing.
int VN_mutexCreate(int *mutex); // free at the start
int VN_mutexDestroy(int *mutex);
void VN_mutexLock(int *mutex);
void VN_mutexUnlock(int *mutex);

int VN_dynlibLoad(intptr_t *handle, const char *path); // libraries that are loaded later can use its symbols
int VN_dynlibFree(intptr_t *handle);                   // sets the handle to -1 in any case
void *VN_dynlibSym(intptr_t *handle, const char *name);
