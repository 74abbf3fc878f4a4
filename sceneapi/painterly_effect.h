#pragma once

#include <stdint.h>

// All that a painterly effect needs, in C or C++. Such an effect is a shared object that paints a picture anew for the
// texture paint tool. It has one function, `main_entry`, which gets a block with all that it works on.
// samples/painterly has an example.
//
// Each picture is processed twice: first its colours, then its alpha as grey. Each time the function is called with
// these selectors in turn. PROCESS is repeated as long as the effect asks for more: it puts the part of the picture
// that it needs to read next into `inRect`, and the part that it will paint into `outRect`. Both begin as the whole
// picture, and when both are empty, the effect is done. So the simplest effect paints everything in the first call and
// empties both.

enum QLN_PaintSelector {
    QLN_PAINT_START = 2,
    QLN_PAINT_PREPARE,
    QLN_PAINT_PROCESS,
    QLN_PAINT_FINISH // also after a failure, but not when START or PREPARE failed
};

// Rows count from the top. `bottom` and `right` lie just outside
typedef struct {
    int16_t top, left, bottom, right;
} QLN_PaintRect;

// The user's choices in the dialog
typedef struct {
    int16_t values[3]; // of the sliders, or the number of a list's entry, from 0
    int16_t common[5]; // always 2, 100, 4, 0, 5
    int32_t unused[2];
    uint32_t white; // always 255
    uint8_t spare[272];
} QLN_PaintControls;

// The effect writes only into `inRect`, `outRect` and the memory at `out`
typedef struct {
    int32_t reserved;
    int32_t (*isStopped)(void);                        // not 0: the user has stopped the effect, which then returns a failure
    void (*tellProgress)(int32_t done, int32_t total); // within this call
    QLN_PaintControls **controls;

    int16_t imageHeight, imageWidth;
    int16_t planes; // 3: red, green, blue, a byte each
    QLN_PaintRect filterRect;
    int16_t unused[7];
    int32_t maxSpace, bufferSpace;

    // The pixels of these rectangles are in memory, row by row
    QLN_PaintRect inRect;
    int16_t inFirstPlane, inLastPlane;
    QLN_PaintRect outRect;
    int16_t outFirstPlane, outLastPlane;
    const uint8_t *in; // the original picture
    int32_t inRowBytes;
    uint8_t *out; // the new picture, with all that is painted so far
    int32_t outRowBytes;

    uint8_t isFloating, hasMask, autoMask; // always 0
    QLN_PaintRect maskRect;
    const uint8_t *mask; // always null
    int32_t maskRowBytes;
    uint8_t background[3], foreground[3];             // white, black
    int16_t imageMode;                                // 3: colours
    int32_t horizontalResolution, verticalResolution; // 72 to the inch, in 65536ths
    int32_t spare[16];
} QLN_PaintBlock;

// data: the effect's own pointer, null at START and kept until FINISH. result: not 0 for a failure, which leaves the
// picture as it was
#ifdef __cplusplus
extern "C"
#endif
    void
    main_entry(int16_t selector, QLN_PaintBlock *block, void **data, int16_t *result);
