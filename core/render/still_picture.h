#pragma once

#include <span>
#include <stdint.h>

struct __VN_Model;

// Reuses pixels of the last frame. While camera and lights don't change, only those pixels are sampled that may look
// different: where models that have moved or changed are or were, and where their shadows fall. The other pixels keep
// their exact values.
//
// Everything that a pixel depends on is compared, including texels. If anything differs, even only by its address, its
// pixels are sampled.

// While no object of this class lives, frames are sampled completely
class vn_KeepStillPixels
{
  public:
    vn_KeepStillPixels();
    ~vn_KeepStillPixels();
    vn_KeepStillPixels(const vn_KeepStillPixels &) = delete;
    vn_KeepStillPixels &operator=(const vn_KeepStillPixels &) = delete;
};

// Compares a frame that has its camera, lights and materials with the last one; `models` are all its models with their
// render arrays. Returns true if nothing has changed, so that the models needn't be binned
bool vn_isAsInLastFrame(std::span<__VN_Model *const> models);

// A hash of all that affects a frame's colours except its lights: it changes with materials, textures, fog and fading,
// and when models appear
uint64_t vn_stateOfColours();

// A hash of all in a scene that its evaluation can change and that affects the picture, before a frame is made. 0:
// unknown
uint64_t vn_stateOfScene();

// Restricts the columns and lines of a frame that is ready for sampling to the part that may have changed
void vn_leaveOutStillPixels();

// A whole line of the picture, as bytes
struct vn_PictureLine {
    uint8_t *colours[4]; // red, green, blue, alpha
    float *depths;       // null: depths aren't needed
};
vn_PictureLine vn_pictureLine(int line);

// Call it once for each line of a frame, before new samples are written. The line has the pixels of the last frame, or
// the background. Any thread may call it
vn_PictureLine vn_beginLine(int line);

// For VN_CHECK: whether new samples, beginning at a column, are equal to the pixels that would have been kept
bool vn_isAsKept(int line, int first, const vn_PictureLine &sampled, int count);
