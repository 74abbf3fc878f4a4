#pragma once

#include <stdint.h>
#include <stdlib.h>

#include <memory>
#include <utility>

#include "platform/hostkit/geometry.h"

// A frame, or the part of one that its rectangle tells. Pixels are words 0xAABBGGRR, bottom line first.
class DK_Image
{
  public:
    DK_Image() = default;                     // no pixels
    explicit DK_Image(const DK_IRect2 &rect); // transparent black; no pixels when there is no memory

    // Without the time that it takes to clear a large one: whoever makes it writes all pixels before one is read.
    static DK_Image toFill(const DK_IRect2 &rect);

    const DK_IRect2 &getRect() const { return rect; }
    uint32_t *getLine(int line);        // counts from 0 at the bottom of the rectangle; null outside
    const uint32_t *getDataPtr() const; // null: no pixels

    // The system's own picture files. A picture of a part of a frame lies where it belongs in the frame.
    int read(const char *file);                            // 0: unchanged
    int write(const char *file, const char *format) const; // "vantor" only; 0: failed

    // Puts a part of another image with its lower left corner at a place of this one. What lies outside either
    // image is left out.
    void copyRect(const DK_IVector2 &place, const DK_Image &source, const DK_IRect2 &part);

    // Whether anything was put into the image since it was made.
    bool isFilled() const { return filled; }

  private:
    struct Free {
        void operator()(uint32_t *memory) const { free(memory); }
    };

    uint32_t *cleared() const;

    DK_IRect2 rect;
    std::unique_ptr<uint32_t[], Free> pixels;
    mutable bool isCleared = false; // with the first look at them: most images are replaced before
    bool filled = false;
};
