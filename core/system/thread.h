#pragma once

#include <stdint.h>

struct VN_Camera;

// The scene that a thread works on
struct VN_ProcData {
    int32_t dictIndex; // entry of VN_elemDicts
    int32_t grafIndex; // entry of VN_grafLists
    VN_Camera *camera; // the scene's camera (render, keying, picture format), not owned
};

// Each thread's own record; it begins zeroed. Written by VN_initDictionaries, QLN_sceneSetCurrent, VN_grafListCreate.
// A pointer in a variable would need code to set it in each thread, which every use had to ask for first.
extern constinit thread_local VN_ProcData VN_threadRecord;
#define VN_procData (&VN_threadRecord)

// A thread's function begins with VN_threadStorageInit on its starter's record, so that it works on the same
// scene.
using VN_ThreadFunction = void (*)(void *argument);

// Returns an id above 0, -1 on failure. Priority 1 gives way to the caller, -1 goes before it where the system
// allows; others are clamped. The starter waits, or polls VN_mrthreadIsAlive, until the thread has ended, then calls
// VN_mrthreadDestroy.
int VN_mrthreadCreate(VN_ThreadFunction function, void *argument, int priority);
int VN_mrthreadIsAlive(int id); // 0 also for an id that is none
int VN_mrthreadWait(int id); // 1 when it has ended; 0 for an id that is none, or whose end is known already
int VN_mrthreadDestroy(int id); // 1 for ids from 0; stops nothing

// Ends the calling thread. It RETURNS, having done nothing, in a thread that VN_mrthreadCreate didn't start: the
// host's threads are not ours to end.
void VN_mrthreadExit(int code);

int VN_threadStorageInit(const VN_ProcData *record); // always 0; null changes nothing
int VN_threadStorageCopy(VN_ProcData *record); // the calling thread's into record; VN_ERR_INTERNAL for null
int VN_threadStorageFree();                    // 0, does nothing: called when a thread's work ends
int VN_threadStorageExit();                    // 0, does nothing: called when a thread ends
