#pragma once

#include <vector>

#include "core/anim/always_evaluated.h"
#include "core/anim/plot.h"
#include "core/model/present_frame.h"

struct __VN_Elem;
struct fcurve;

// Evaluates the scene for plotting: its update list is sorted once, then evaluated at one time after another. At the
// end the current frame is restored. Values that become keys have to be read without vn_exprAdded.
class VN_PlotRun
{
  public:
    VN_PlotRun(VN_PlotMode mode, const char *title); // mode NONE: for code that needs all frames or none
    VN_PlotRun(const VN_PlotRun &) = delete;
    ~VN_PlotRun();

    // Evaluates the scene at a frame, which may have a fraction. `first` and `last` are for the progress display.
    // False: the user stops
    bool evaluate(float frame, float first, float last);

  private:
    const vn_AlwaysEvaluated evaluated;
    const vn_BackToPresentFrame present;
};

// The frames of the whole film, not only of the part that is played now, including those of all keys
struct vn_FilmFrames {
    int first, last;
};
vn_FilmFrames vn_filmFrames();

// The frames in which these curves, or these elements with all that they depend on, can change. Null curves are
// ignored. Without an end, the range of playing counts
vn_FilmFrames vn_framesOf(const std::vector<const fcurve *> &curves);
vn_FilmFrames vn_framesOf(const std::vector<const __VN_Elem *> &elems);

// The steps at which shapes or copies are made. If `step` is 0, all are made at the same time
struct VN_PlotSteps {
    float start, step;
    int count;

    VN_PlotSteps(float start, float end, float step, int copies)
        : start(start), step(step), count(step < 0.0001f ? copies : int((end - start) / step + 0.0001f) + 1)
    {
    }
    float last() const { return at(count - 1); }
    float at(int i) const { return start + float(i) * step; }
};
