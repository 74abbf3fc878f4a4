#pragma once

#include <stdint.h>
#include <stdio.h>

// Three thin layers over the operating system. What they open is named by a word of the caller's, -1 when there
// is none. They return 1 for done and 0 for refused, except VN_pipeioRead and VN_pipeioWrite, and report nothing.

int VN_pipeioCreate(int *readEnd, int *writeEnd); // 0: both are -1
int VN_pipeioDestroy(int *descriptor);            // closes; 0 for descriptors below 3, which stay open
int VN_pipeioResetInheritance(int *descriptor);   // programs started later don't get it

// 0 or -1 (!). One transfer of at most `count` bytes, which may be short: *done tells, repeat for the rest.
// 0 bytes read is the end of the data. A pipe whose reader has gone gives -1 and no signal.
int VN_pipeioWrite(int descriptor, const void *buffer, int count, int *done);
int VN_pipeioRead(int descriptor, void *buffer, int count, int *done);

// 0x04 write, 0x08 read and write, neither: read; 0x10 create, 0x20 truncate, 0x40 fail if it exists, 0x80 append
int VN_pipeioFileOpen(int *descriptor, const char *path, int flags);
FILE *VN_pipeioOpenFILE(int descriptor, const char *mode); // null for -1
int VN_pipeioCloseFILE(FILE *file);                        // the descriptor too; always 1

// Between threads, and between processes that know the word. Not re-entrant. A thread that ends gives back what
// it holds. On -1 lock and unlock do nothing: whoever needs no lock keeps that word.
int VN_mutexCreate(int *mutex); // free at the start
int VN_mutexDestroy(int *mutex);
void VN_mutexLock(int *mutex);
void VN_mutexUnlock(int *mutex);

int VN_dynlibLoad(intptr_t *handle, const char *path); // its symbols serve libraries that are loaded later
int VN_dynlibFree(intptr_t *handle);                   // sets -1 in every case
void *VN_dynlibSym(intptr_t *handle, const char *name);
