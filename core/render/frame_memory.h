#pragma once

#include "core/matter/render/framestate.h"
#include "core/system/chunk.h"

// Frees the arena's memory that a frame, or one moment of it, has allocated.
class vn_FrameMemory
{
  public:
    vn_FrameMemory() { isSaved = VN_chunkSaveCurrent(VN_renChunk, &mark); }
    ~vn_FrameMemory()
    {
        if (isSaved)
            VN_chunkReclaim(VN_renChunk, mark);
    }
    vn_FrameMemory(const vn_FrameMemory &) = delete;
    vn_FrameMemory &operator=(const vn_FrameMemory &) = delete;

  private:
    int mark = 0;
    bool isSaved;
};
