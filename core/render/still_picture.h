#pragma once

#include <span>
#include <stdint.h>

struct __VN_Model;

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

// Of all that gives a frame its colours but its lights: changes with materials, textures, fog and fading, and as models appear
uint64_t vn_stateOfColours();

// Of all that evaluating a scene may change of its picture, before a frame is made of it. 0: can't tell
uint64_t vn_stateOfScene();

// From a frame that is ready to be sampled: its columns and lines shrink to what may have changed
void vn_leaveOutStillPixels();

// All columns of a line of the picture, as bytes
struct vn_PictureLine {
    uint8_t *colours[4]; // red, green, blue, alpha
    float *depths;       // null: nobody asks for them
};
vn_PictureLine vn_pictureLine(int line);

// To be called once for each line of a frame, before new samples go over it: it has what the last frame had there, or
// background. On any thread
vn_PictureLine vn_beginLine(int line);

// For VN_CHECK: what has just been sampled, from a column on, is what would have been kept
bool vn_isAsKept(int line, int first, const vn_PictureLine &sampled, int count);
