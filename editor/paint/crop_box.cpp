// The crop box, which is dragged in the picture view while crop mode is on

#include <algorithm>

#include "editor/paint/clips.h"
#include "editor/paint/dialog.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/gl.h"

static void setMode(bool isOn)
{
    vn_PaintSession &session = *vn_paintSession;
    if (session.isCropping == isOn || (isOn && !session.clip->texture))
        return;
    session.isCropping = isOn;
    vn_paintCropBoxDraw(); // drawing it again removes it
    vn_paintShowToolHelp(/*isForced=*/true);
}

void vn_paintCropModeOn()
{
    setMode(true);
}

void vn_paintCropModeOff()
{
    setMode(false);
}

// Draws a frame with handles at its corners and at the middle of its sides, and a cross. No pixel may be drawn twice,
// as that would remove it.
void vn_paintCropBoxDraw()
{
    constexpr int handle = 13, cross = 5;
    const vn_PaintArea cropped = vn_paintCroppedArea(*vn_paintSession->clip);
    const auto [x0, y0] = vn_paintToScreen(cropped.x0, cropped.y0);
    const auto [endX, endY] = vn_paintToScreen(cropped.x1 + 1, cropped.y1 + 1);
    const int x1 = endX - 1, y1 = endY - 1, midX = (x0 + x1) / 2, midY = (y0 + y1) / 2;
    const auto fill = [](int left, int low, int right, int top) {
        if (left <= right && low <= top)
            gl::rectf(float(left), float(low), float(right), float(top));
    };
    vn_paintDrawMode(VN_PAINT_DRAW_INVERTED);
    fill(x0 - 1, y0 - 1, x1 + 1, y0 - 1);
    fill(x0 - 1, y1 + 1, x1 + 1, y1 + 1);
    fill(x0 - 1, y0, x0 - 1, y1);
    fill(x1 + 1, y0, x1 + 1, y1);
    if (x1 - x0 > 3 * handle && y1 - y0 > 3 * handle) {
        for (const int y : {y0, y1 - 1})
            for (const int x : {x0, midX - handle / 2, x1 - handle + 1})
                fill(x, y, x + handle - 1, y + 1);
        for (const int x : {x0, x1 - 1}) {
            fill(x, y0 + 2, x + 1, y0 + handle - 1);
            fill(x, midY - handle / 2, x + 1, midY + handle / 2);
            fill(x, y1 - handle + 1, x + 1, y1 - 2);
        }
        fill(midX - cross, midY, midX + cross, midY);
        fill(midX, midY - cross, midX, midY - 1);
        fill(midX, midY + 1, midX, midY + cross);
    }
    vn_paintDrawMode(VN_PAINT_DRAW_PICTURE);
}

namespace
{
// Which of two opposite sides a drag moves
struct Grip {
    bool low, high;

    Grip(int position, int from, int to, int reach)
        : low(position - from <= reach), high(to - position <= reach)
    {
        low = low && !high; // if the box is narrow, only one side moves
    }
    bool any() const { return low || high; }

    // If both sides move, the box keeps its size.
    void move(int *from, int *to, int distance, int last) const
    {
        if (low && high)
            distance = std::clamp(distance, -*from, last - *to);
        if (low)
            *from = std::clamp(*from + distance, 0, last);
        if (high)
            *to = std::clamp(*to + distance, 0, last);
    }
};
} // namespace

void vn_paintCropBoxDrag()
{
    vn_PaintSession &session = *vn_paintSession;
    vn_PaintClip &clip = *session.clip;
    const auto [startX, startY] = vn_paintPixelAtPointer();
    const vn_PaintArea start = vn_paintCroppedArea(clip), pictureArea = clip.picture.area();
    if (!clip.texture || !start.holds(startX, startY))
        return;
    const int reach = 10 / vn_paintView.zoom;
    Grip alongX(startX, start.x0, start.x1, reach), alongY(startY, start.y0, start.y1, reach);
    if (!alongX.any() && !alongY.any())
        alongX.low = alongX.high = alongY.low = alongY.high = true;

    do {
        const auto [x, y] = vn_paintPixelAtPointer();
        vn_PaintArea cropped = start;
        alongX.move(&cropped.x0, &cropped.x1, x - startX, pictureArea.x1);
        alongY.move(&cropped.y0, &cropped.y1, y - startY, pictureArea.y1);
        cropped = cropped.ordered(); // a side can be dragged past the opposite one
        if (cropped == vn_paintCroppedArea(clip))
            continue;
        vn_paintCropBoxDraw();
        vn_paintClipCrop(clip, cropped);
        vn_paintCropBoxDraw();
        vn_paintClipTexture3D(clip);
        vn_paintElemDraw();
    } while (vn_stillHeld());
}
