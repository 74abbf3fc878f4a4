#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Camera;
struct VN_ProcData;

// the scene that a thread works on; copied in by VN_threadStorageInit
struct VN_ProcData {
    int32_t dictIndex; // entry of VN_elemDicts
    int32_t grafIndex; // entry of VN_grafLists
    VN_Camera *camera; // the scene's camera (render, keying, picture format), not owned
};

// never null; written by VN_initDictionaries, QLN_sceneSetCurrent, VN_grafListCreate
extern thread_local VN_ProcData *VN_procData;
// Words that callers keep: thread id, mutex: int32_t, -1 none (operations take int32_t *). Thread
// priority -1, 0, 1.

using VN_ThreadFunction = void (*)(void *argument); // starts with VN_threadStorageInit

// id, -1 failed; priority clamped to -1 .. 1
int VN_mrthreadCreate(VN_ThreadFunction function, void *argument, int priority);
int VN_mrthreadIsAlive(int id); // 0 also for ids below 1
int VN_mrthreadDestroy(int id); // 1 for ids from 0; stops nothing: call it after the end
void VN_mrthreadExit(int code); // ends the CALLING THREAD

// always 0; copies into the calling thread's VN_procData; null changes nothing
int VN_threadStorageInit(const VN_ProcData *record);
int VN_threadStorageFree(); // 0, does nothing
