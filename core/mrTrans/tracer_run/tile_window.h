#pragma once

#include <stdint.h>

#include "core/mrTrans/tracer_run.h"

class PipeReader;

// Finished rectangles of the picture, as the tracer sends them: five numbers in the byte order of the machine, and the
// colours of a rectangle behind them, bytes red, green, blue and alpha, from the bottom row up.
struct vn_TileRecord {
    enum Type : int32_t { RECTANGLE = 2, UNUSED_3, END_OF_PICTURE, UNUSED_5 };

    int32_t type;
    int32_t xMin, xMax, yMin, yMax; // pixels of the picture, both included
};

// What a run shows of its pictures while they are traced. The editor draws it, under the run's mutex.
class vn_TileWindow
{
  public:
    explicit vn_TileWindow(VN_renderExecuteParms *run);

    // Shows all that comes. VN_TRACER_DONE at its end; VN_TRACER_LOST: what came makes no sense
    VN_TracerStatus show(PipeReader *tiles);

    bool isOpen() const { return isShown; }

  private:
    void beginPicture();
    void nextPicture();

    VN_renderExecuteParms *parms;
    int left, bottom, width, height; // the part of the picture that is traced
    bool isShown = false;
    int frame, field;  // 0: whole frames
    bool isNew = true; // nothing of the present picture was drawn
};
