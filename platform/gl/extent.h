#pragma once

#include "platform/gl/matrix.h"

// Finds which part of a window a drawing covers, so that only this part is drawn again after a change.
namespace gl
{

struct Points;
struct Window;

// While a MeasuredDrawing lives, drawing by its thread is measured and changes no pixels.
class MeasuredDrawing
{
  public:
    MeasuredDrawing();
    ~MeasuredDrawing();
    MeasuredDrawing(const MeasuredDrawing &) = delete;

    Box box;             // in the current window, slightly larger than the drawing; empty: nothing was drawn
    bool isKnown = true; // false: a part lies behind the eye or far outside the view

    // Call these under the lock. The point is in clip space; Points are in the caller's coordinates
    void add(const Window &window, const Point &at, int margin = 0);
    void add(const Window &window, const Points &points, int margin = 0);
    void add(const Box &pixels);

  private:
    MeasuredDrawing *const former;
};

// A counter that grows whenever pixels of the current window may have changed.
unsigned changes();

} // namespace gl
