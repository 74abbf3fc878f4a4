#pragma once

#include "platform/gl/matrix.h"

// What needs drawing again when only a part of a picture has changed.
namespace gl
{

struct Points;
struct Window;

// While one lives, what its thread draws is measured and leaves no pixels.
class Extent
{
  public:
    Extent();
    ~Extent();
    Extent(const Extent &) = delete;

    Box box;             // of the current window, a little larger than what was drawn; empty: nothing
    bool isKnown = true; // false: some of it lies behind the eye or far beside the view

    // Under the lock, from clip space, or from the caller's coordinates
    void add(const Window &window, const Point &at, int margin = 0);
    void add(const Window &window, const Points &points, int margin = 0);
    void add(const Box &pixels);

  private:
    Extent *const former;
};

// Grows whenever pixels of the current window may have changed.
unsigned changes();

} // namespace gl
