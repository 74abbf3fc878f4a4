#pragma once

#include "core/system/thread.h"

// The thread works on another scene until the end of the block. The globals stay those of the one in the views
class vn_OnScene
{
  public:
    vn_OnScene(int dictIndex, int grafIndex)
    {
        VN_procData->dictIndex = dictIndex;
        VN_procData->grafIndex = grafIndex;
    }
    ~vn_OnScene()
    {
        VN_procData->dictIndex = dictBefore;
        VN_procData->grafIndex = grafBefore;
    }
    vn_OnScene(const vn_OnScene &) = delete;

  private:
    const int dictBefore = VN_procData->dictIndex, grafBefore = VN_procData->grafIndex;
};
