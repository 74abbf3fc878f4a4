#pragma once

#include <vector>

#include "core/anim/plot.h"

struct __VN_Elem;
struct fcurve;

// The scene while it is plotted: its update list is sorted once, then evaluated at one time after another. In the end
// the current frame is what it was. What becomes keys is read without vn_exprAdded.
class VN_PlotRun
{
  public:
    VN_PlotRun(VN_PlotMode mode, const char *title); // NONE: for whoever takes all or nothing
    VN_PlotRun(const VN_PlotRun &) = delete;
    ~VN_PlotRun();

    // The scene at a frame, which may lie between two; first and last tell how far it is. False: the user stops
    bool evaluate(float frame, float first, float last);

  private:
    int formerFrame;
};

// Of the whole film, whichever part of it is played now: with all that have keys
struct vn_FilmFrames {
    int first, last;
};
vn_FilmFrames vn_filmFrames();

// Those in which curves (null: none), or elements with all that they follow, can change. What has no end: as far as is played
vn_FilmFrames vn_framesOf(const std::vector<const fcurve *> &curves);
vn_FilmFrames vn_framesOf(const std::vector<const __VN_Elem *> &elems);

// The frames of shapes and copies. Without a step all are one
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
