#pragma once

#include "core/mrTrans/tracer_run.h"
#include "core/system/pipeio.h"

// The threads of a run draw, tell and change the scene one at a time.
class vn_RunLock
{
  public:
    explicit vn_RunLock(VN_renderExecuteParms *run) : parms(run)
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
