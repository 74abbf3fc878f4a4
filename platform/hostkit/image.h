#pragma once

#include <stdint.h>
#include <stdlib.h>

#include <memory>
#include <utility>

#include "platform/hostkit/geometry.h"

// The image of a frame, or of the part inside its rectangle. Pixels are words 0xAABBGGRR, bottom line first.
class DK_Image
{
  public:
    DK_Image() = default;                     // no pixels
    explicit DK_Image(const DK_IRect2 &rect); // transparent black; has no pixels if there isn't enough memory

    // Makes an image without clearing it, which saves time. The caller must write all pixels before reading any.
    static DK_Image toFill(const DK_IRect2 &rect);

    const DK_IRect2 &getRect() const { return rect; }
    uint32_t *getLine(int line);        // counts from 0 at the bottom of the rectangle; null: no such line
    const uint32_t *getDataPtr() const; // null: no pixels

    // Read and write the program's own picture files. A picture of a part of a frame keeps its position in the frame.
    int read(const char *file);                            // 0: failed, and the image is unchanged
    int write(const char *file, const char *format) const; // format: only "vantor"; 0: failed

    // Copies a part of another image; `position` is that of the part's lower left corner in this image. Pixels
    // outside either image are left out.
    void copyRect(const DK_IVector2 &position, const DK_Image &source, const DK_IRect2 &part);

    // Whether any pixels were written since the image was made.
    bool isFilled() const { return filled; }

  private:
    struct Free {
        void operator()(uint32_t *memory) const { free(memory); }
    };

    uint32_t *clearedPixels() const;

    DK_IRect2 rect;
    std::unique_ptr<uint32_t[], Free> pixels;
    mutable bool isCleared = false; // clearing waits for the first read: most images are replaced before
    bool filled = false;
};
