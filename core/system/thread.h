#pragma once

#include <stdint.h>

struct VN_Camera;

// The scene that a thread works on
struct VN_ProcData {
    int32_t dictIndex; // index in VN_elemDicts
    int32_t grafIndex; // index in VN_grafLists
    VN_Camera *camera; // the scene's camera (render, keying, picture format), not owned
};

// The record of the current thread; all zero at first. Written by VN_initDictionaries, QLN_sceneSetCurrent and
// VN_grafListCreate. It is no pointer, since each use of a pointer would have to check whether it is set in that
// thread.
extern constinit thread_local VN_ProcData VN_threadRecord;
#define VN_procData (&VN_threadRecord)

// A thread's function begins by calling VN_threadStorageInit with the record of the thread that starts it, to work on
// the same scene.
using VN_ThreadFunction = void (*)(void *argument);

// Returns an id above 0, or -1 on failure. The new thread has a lower priority than the caller's for 1, the same for 0,
// and a higher one for -1 if the system allows that; other values are limited to these. The caller waits for the end,
// or polls VN_mrthreadIsAlive, and then calls VN_mrthreadDestroy.
int VN_mrthreadCreate(VN_ThreadFunction function, void *argument, int priority);
int VN_mrthreadIsAlive(int id); // 0 for an unknown id, too
int VN_mrthreadWait(int id); // 1 when it has ended; 0 for an unknown id, or for a thread that was waited for before
int VN_mrthreadDestroy(int id); // 1 for ids from 0; doesn't stop the thread

// Ends the calling thread. In a thread that VN_mrthreadCreate didn't start this does nothing and returns, since such a
// thread belongs to the host.
void VN_mrthreadExit(int code);

// Copies `record` into the calling thread's; null changes nothing. Always returns 0
int VN_threadStorageInit(const VN_ProcData *record);
int VN_threadStorageCopy(VN_ProcData *record); // copies the calling thread's record; VN_ERR_INTERNAL for null
int VN_threadStorageFree();                    // called when a thread's work ends; does nothing, returns 0
int VN_threadStorageExit();                    // called when a thread ends; does nothing, returns 0
