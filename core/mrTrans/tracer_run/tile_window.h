#pragma once

#include <stdint.h>

#include <string>
#include <vector>

#include "core/mrTrans/tracer_run.h"
#include "core/render/render_window.h"

class PipeReader;

// Finished rectangles of the picture, as the tracer sends them: five numbers in the byte order of the machine, and the
// colours of a rectangle behind them, bytes red, green, blue and alpha, from the bottom row up.
struct vn_TileRecord {
    enum Type : int32_t { RECTANGLE = 2, UNUSED_3, END_OF_PICTURE, UNUSED_5 };

    int32_t type;
    int32_t xMin, xMax, yMin, yMax; // pixels of the picture, both included
};

// The window in which a run shows its pictures while they are traced. Drawing is done under the run's mutex.
class vn_TileWindow
{
  public:
    explicit vn_TileWindow(VN_renderExecuteParms *run);

    // Shows all that comes. VN_TRACER_DONE at its end; VN_TRACER_LOST: what came makes no sense
    VN_TracerStatus show(PipeReader *tiles);

    bool isOpen() const { return window > 0; }
    void waitForUser(); // tells that the picture is done, and stays until a mouse button or Escape is pressed

  private:
    void open();
    void beginPicture();
    void nextPicture();
    void dim();
    void drawLabel() const;
    void draw(const vn_TileRecord &tile, const std::vector<uint32_t> &pixels) const;

    VN_renderExecuteParms *parms;
    int window = -1;
    vn_ShownPicture picture;
    int x, y;          // on the screen
    int left, bottom;  // first pixel of the picture that is shown
    int frame, field;  // 0: whole frames
    bool isNew = true; // nothing of the present picture was drawn
};
