#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// Descriptors are int32_t, -1 none; a library handle is intptr_t, -1 none
// Flags of VN_pipeioFileOpen: 0x04 write, 0x08 read and write, 0x10 create, 0x20 truncate, 0x40
// exclusive, 0x80 append; neither of the first two = read

int VN_pipeioCreate(int *readEnd, int *writeEnd); // 0: both are -1
int VN_pipeioDestroy(int *descriptor);            // closes, sets -1; 0 for descriptors below 3, left open
int VN_pipeioResetInheritance(int *descriptor);   // programs started later don't inherit it

// 0 or -1 (!); one write: may be short, repeat; a broken pipe must not kill
int VN_pipeioWrite(int descriptor, const void *buffer, int count, int *done);

// 0 or -1 (!); done 0 at the end of the data; may be short
int VN_pipeioRead(int descriptor, void *buffer, int count, int *done);
int VN_pipeioFileOpen(int *descriptor, const char *path, int flags); // 0: -1 stored; flags above
int VN_mutexCreate(int *mutex);                                      // free at the start; 0: -1 stored
int VN_mutexDestroy(int *mutex);                                     // sets -1
void VN_mutexLock(int *mutex);                                       // waits; -1 locks nothing
void VN_mutexUnlock(int *mutex);
int VN_dynlibLoad(intptr_t *handle, const char *path);  // lazy, symbols global; 0: -1 stored
int VN_dynlibFree(intptr_t *handle);                    // sets -1 in every case
void *VN_dynlibSym(intptr_t *handle, const char *name); // null when missing
