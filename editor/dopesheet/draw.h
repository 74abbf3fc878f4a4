#pragma once

#include <vector>

#include "core/anim/dopesheet_rows.h"
#include "core/model/view.h"

// Where the key area of a view lies, in pixels of the screen, and what it shows: frames to the right, rows up
class vn_DopeArea
{
  public:
    explicit vn_DopeArea(__VN_Grafport *view);

    int frameAt(int x) const; // the one that begins there or before
    float heightAt(int y) const;
    int pixelOfFrame(float frame) const;
    int pixelOfHeight(float height) const;
    int pixelsOfFrame() const { return pixelOfFrame(frames.x + 1) - pixels.xmin; }

    const VN_Irect pixels;
    VN_Vector frames = {}, heights = {}; // x the lower end, y the upper one
};

// The zone, or what it is becoming in a drag
struct vn_DopeBox {
    int start, end;
    float bottom, top;
};

// Where the half cycles of a model and its mirrored partner begin: above the first row of its item, every other one shorter
struct vn_DopeMark {
    float frame, height;
};
std::vector<vn_DopeMark> vn_dopeHalfCycles(const vn_DopeRow &row);

// Whose number is written there, above the row's keys; -1: none
int vn_dopeStructureKeyAt(const vn_DopeArea &area, int x, int y);

constexpr int vn_dopeStateWidth = 20; // of the column of switches, beside the key area

void vn_dopeDragDraw(__VN_Grafport *view, const vn_DopeBox &box, bool movesKeys); // at once
