#pragma once

#include "core/system/thread.h"

// The calling thread works on another scene until the end of the block. Global variables still belong to the scene in
// the views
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
