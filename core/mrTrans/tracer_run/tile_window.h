#pragma once

#include <stdint.h>

#include "core/mrTrans/tracer_run.h"

class PipeReader;

// A finished rectangle of the picture, as the tracer sends it: five numbers in the byte order of the machine, followed
// by the pixels of the rectangle (bytes red, green, blue and alpha) from the bottom row up.
struct vn_TileRecord {
    enum Type : int32_t { RECTANGLE = 2, UNUSED_3, END_OF_PICTURE, UNUSED_5 };

    int32_t type;
    int32_t xMin, xMax, yMin, yMax; // in pixels of the picture, both inclusive
};

// Shows the pictures of a run while they are traced. The editor draws them, under the run's mutex.
class vn_TileWindow
{
  public:
    explicit vn_TileWindow(VN_renderExecuteParms *parameters);

    // Shows all rectangles until the end. Returns VN_TRACER_DONE, or VN_TRACER_LOST if the data makes no sense
    VN_TracerStatus show(PipeReader *tiles);

    bool isOpen() const { return isShown; }

  private:
    void beginPicture();
    void nextPicture();

    VN_renderExecuteParms *parms;
    int left, bottom, width, height; // the traced part of the picture
    bool isShown = false;
    int frame, field;  // field 0: whole frames
    bool isNew = true; // nothing of the current picture was drawn yet
};
