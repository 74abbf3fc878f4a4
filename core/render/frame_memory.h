#pragma once

#include "core/matter/render/framestate.h"
#include "core/system/chunk.h"

// Gives back what a frame, or a moment of it, took from the arena.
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
