#pragma once

#include "core/mrTrans/tracer_run.h"
#include "core/system/pipeio.h"

// Locks the mutex of a run: only one of its threads at a time may draw, show messages or change the scene.
class vn_RunLock
{
  public:
    explicit vn_RunLock(VN_renderExecuteParms *parameters) : parms(parameters)
    {
        VN_mutexLock(&parms->mutex);
        parms->mutexHeld = 1;
    }
    ~vn_RunLock()
    {
        parms->mutexHeld = 0;
        VN_mutexUnlock(&parms->mutex);
    }
    vn_RunLock(const vn_RunLock &) = delete;

  private:
    VN_renderExecuteParms *parms;
};
