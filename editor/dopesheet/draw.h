#pragma once

#include <vector>

#include "core/anim/dopesheet_rows.h"
#include "core/model/view.h"

// The key area of a view in pixels of the screen, and the part of the sheet that it shows: frames to the right, rows
// upwards
class vn_DopeArea
{
  public:
    explicit vn_DopeArea(__VN_Grafport *view);

    int frameAt(int x) const; // the frame that contains this pixel
    float heightAt(int y) const;
    int pixelOfFrame(float frame) const;
    int pixelOfHeight(float height) const;
    int pixelsOfFrame() const { return pixelOfFrame(frames.x + 1) - pixels.xmin; }

    const VN_Irect pixels;
    VN_Vector frames = {}, heights = {}; // x: lower limit, y: upper limit
};

// The zone, or its new shape during a drag
struct vn_DopeBox {
    int start, end;
    float bottom, top;
};

// Marks where the half cycles of a model and its mirrored partner start. They are above the first row of the item, and
// every other mark is shorter
struct vn_DopeMark {
    float frame, height;
};
std::vector<vn_DopeMark> vn_dopeHalfCycles(const vn_DopeRow &row);

// Returns the structure key whose number is at this pixel, above the keys of a row; -1: none
int vn_dopeStructureKeyAt(const vn_DopeArea &area, int x, int y);

constexpr int vn_dopeStateWidth = 20; // width of the column of switches, beside the key area

void vn_dopeDragDraw(__VN_Grafport *view, const vn_DopeBox &box, bool movesKeys); // draws immediately
