#pragma once

#include <span>

struct __VN_Model;
struct VN_RGBAZO;

// Frames that follow one another. While the camera and the lights stay as they are, only those pixels are sampled that can
// look different from the last frame: where models that have moved or changed are or were, and where their shadows fall.
// The others are kept, to the last bit.
//
// What a pixel depends on is compared whole, texels included: whatever differs there, if only by its address, has its
// pixels sampled.

// While none lives, all of each frame is sampled
class vn_KeepStillPixels
{
  public:
    vn_KeepStillPixels();
    ~vn_KeepStillPixels();
    vn_KeepStillPixels(const vn_KeepStillPixels &) = delete;
    vn_KeepStillPixels &operator=(const vn_KeepStillPixels &) = delete;
};

// Of a frame that has its camera, lights and materials, all models with their render arrays. True: nothing has changed, and
// none of it needs to be placed and filed
bool vn_isAsInLastFrame(std::span<__VN_Model *const> models);

// From a frame that is ready to be sampled: its columns and lines shrink to what may have changed
void vn_leaveOutStillPixels();

// All columns of a picture's line, which hold what the last frame had there, or background. The new samples go over them.
// Null: the frame isn't kept. Each line is asked for once
VN_RGBAZO *vn_keptLine(int line);

// For VN_CHECK: what has just been sampled, from a column on, is what would have been kept
bool vn_isAsKept(int line, int first, const VN_RGBAZO *sampled, int count);
