// Lets the user draw the sub-region to render as a rectangle over the perspective view.

#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/devices/tablet.h"
#include "editor/render/subregion_tool.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/layout.h"
#include "platform/gl/gl.h"

namespace
{

struct Point {
    int x, y;
    bool operator==(const Point &) const = default;
};

Point pointer()
{
    return {gl::getvaluator(gl::MOUSEX), gl::getvaluator(gl::MOUSEY)};
}

// Waits for the next press, even a short one. 0: there is no more input
int nextPress()
{
    for (short isDown = 0; gl::inputPossible();) {
        while (VN_tabletActive && !gl::qtest())
            VN_tabletGetData();
        const int device = gl::qread(&isDown);
        if (vn_requeuesQuit(device))
            return 0;
        if (isDown && device != VN_coordx && device != VN_coordy)
            return device;
    }
    return 0;
}

// In screen pixels, corners included
struct Rectangle {
    int left, right, low, high;

    int width() const { return right - left; }
    int height() const { return high - low; }

    Rectangle within(const Rectangle &frame) const
    {
        return {std::clamp(left, frame.left, frame.right), std::clamp(right, frame.left, frame.right),
                std::clamp(low, frame.low, frame.high), std::clamp(high, frame.low, frame.high)};
    }
    bool operator==(const Rectangle &) const = default;
};

// ---- Display

// Draws in the pop-up planes over the whole screen, with a colour for the rectangle. Restores all drawing state at the
// end.
class Overlay
{
  public:
    explicit Overlay(const __VN_Grafport *view) : window(gl::winget())
    {
        if (view->glWindow >= 0)
            gl::winset(view->glWindow);
        drawMode = gl::getdrawmode(); // each window has its own modes
        matrixMode = gl::getmmode();
        gl::mmode(gl::MSINGLE);
        gl::pushviewport();
        gl::pushmatrix();
        gl::drawmode(gl::PUPDRAW);
        gl::screenspace();
        gl::getmcolor(VN_dialogLight, &red, &green, &blue);
        gl::mapcolor(VN_dialogLight, 230, 10, 10);
        VN_cursorChange(VN_CURSOR_NORMAL);
        VN_statusDisplayMouse("Move/Resize Subregion", "Accept Subregion", "Cancel Subregion");
    }
    ~Overlay()
    {
        gl::mapcolor(VN_dialogLight, red, green, blue);
        gl::popmatrix();
        gl::popviewport();
        gl::drawmode(drawMode);
        gl::mmode(matrixMode);
        gl::winset(window);
        VN_statusDisplayMouse("", "", "");
    }
    Overlay(const Overlay &) = delete;
    Overlay &operator=(const Overlay &) = delete;

  private:
    const int window;
    int drawMode, matrixMode;
    short red = 0, green = 0, blue = 0;
};

struct Label {
    std::string text;
    int x, y;
};

// Returns a label next to a corner, but within the view.
Label labelAt(float x, float y, Point corner, bool isLeft, const Rectangle &view)
{
    char text[64];
    snprintf(text, sizeof text, "(%3.1f,%3.1f)", double(x), double(y));
    gl::font(VN_irisf);
    const int width = gl::strwidth(text), height = gl::getheight();
    return {
        text,
        std::clamp(isLeft ? corner.x - width : corner.x, view.left, std::max(view.right - width, view.left)),
        std::clamp(corner.y, view.low, std::max(view.high - height, view.low))};
}

// ---- The tool

class SubregionTool
{
  public:
    // aspect: of the picture
    SubregionTool(const __VN_Grafport *view, float aspect)
        : settings(VN_defaultControl), widthBefore(1 - settings.rgtsfo - settings.lftsfo),
          heightBefore(1 - settings.topsfo - settings.botsfo), seen(insideOf(view)),
          frame(pictureFrame(seen, aspect / view->camera->aspect)), room(frame.within(seen))
    {
        const auto pixelAt = [](int from, float fraction, int size) {
            return from + int(fraction * float(size) + 0.5f);
        };
        const Rectangle wanted = {pixelAt(frame.left, settings.lftsfo, frame.width()),
                                  pixelAt(frame.left, 1 - settings.rgtsfo, frame.width()),
                                  pixelAt(frame.low, settings.botsfo, frame.height()),
                                  pixelAt(frame.low, 1 - settings.topsfo, frame.height())};
        box = wanted.within(room);
        isResizedX = !(box == wanted);
    }

    // Returns true if the user accepts the sub-region.
    bool run()
    {
        draw(/*visible=*/true);
        int button = nextPress();
        for (; button && button != gl::MIDDLEMOUSE && button != gl::RIGHTMOUSE && button != gl::ESCKEY;
             button = nextPress())
            if (button == gl::LEFTMOUSE)
                drag(pointer());
        draw(/*visible=*/false);
        return button == gl::MIDDLEMOUSE;
    }

    // Stores the sub-region. A size that the user didn't change keeps its exact value.
    void store()
    {
        const auto width = float(frame.width()), height = float(frame.height());
        if (isMoved || isResizedX) {
            settings.lftsfo = float(box.left - frame.left) / width;
            settings.rgtsfo =
                isResizedX ? float(frame.right - box.right) / width : 1 - widthBefore - settings.lftsfo;
        }
        if (isMoved || isResizedY) {
            settings.botsfo = float(box.low - frame.low) / height;
            settings.topsfo =
                isResizedY ? float(frame.high - box.high) / height : 1 - heightBefore - settings.botsfo;
        }
        const float newWidth = isResizedX ? 1 - settings.rgtsfo - settings.lftsfo : widthBefore;
        const float newHeight = isResizedY ? 1 - settings.topsfo - settings.botsfo : heightBefore;
        settings.sfoxres = int16_t(float(settings.xres) * newWidth + 0.5f);
        settings.sfoyres = int16_t(float(settings.yres) * newHeight + 0.5f);
    }

  private:
    static Rectangle insideOf(const __VN_Grafport *view)
    {
        const VN_Irect &port = view->viewport; // screen coordinates, even if the view has its own window
        return {port.xmin, port.xmax, port.ymin, port.ymax};
    }

    // Returns the frame of the picture: as high as the view, and narrower or wider than it.
    static Rectangle pictureFrame(const Rectangle &view, float widening)
    {
        if (!(std::fabs(widening - 1) > 0.005f)) // rounding to whole pixels causes small differences
            return view;
        const float centre = float(view.left + view.right) / 2, half = float(view.width()) * widening / 2;
        return {int(floorf(centre - half + 0.5f)), int(floorf(centre + half + 0.5f)), view.low, view.high};
    }

    // Draws or removes the rectangle. The labels are only placed when they are drawn, so that the same ones are
    // removed.
    void draw(bool visible)
    {
        if (visible)
            placeLabels();
        gl::color(visible ? VN_dialogLight : 0);
        gl::recti(box.left, box.low, box.right, box.high);
        for (const int x : {box.left, (box.left + box.right) / 2, box.right})
            for (const int y : {box.low, (box.low + box.high) / 2, box.high})
                if (x == box.left || x == box.right || y == box.low || y == box.high)
                    gl::recti(x - 2, y - 2, x + 2, y + 2);
        gl::font(VN_irisf);
        for (const Label &label : labels) {
            gl::cmov2i(label.x, label.y);
            gl::charstr(label.text.c_str());
        }
    }

    void placeLabels()
    {
        const bool isStored = !isMoved && !isResizedX && !isResizedY;
        const auto percentOf = [](int part, int size) {
            return 100 * float(part) / float(std::max(size, 1));
        };
        const float left = isStored ? 100 * settings.lftsfo : percentOf(box.left - frame.left, frame.width());
        const float low = isStored ? 100 * settings.botsfo : percentOf(box.low - frame.low, frame.height());
        const float right =
            isStored ? 100 * (1 - settings.rgtsfo) : percentOf(box.right - frame.left, frame.width());
        const float high =
            isStored ? 100 * (1 - settings.topsfo) : percentOf(box.high - frame.low, frame.height());
        labels = {labelAt(left, low, {box.left, box.low}, /*isLeft=*/true, seen),
                  labelAt(right, high, {box.right, box.high}, /*isLeft=*/false, seen)};
    }

    void change(const Rectangle &next)
    {
        draw(/*visible=*/false);
        box = next;
        draw(/*visible=*/true);
    }

    static bool isNear(int a, int b) { return abs(a - b) < 10; }
    static bool isBetween(int value, int low, int high) { return low < value && value < high; }

    // Drags the edges near the pointer, or the whole rectangle, until the button is released.
    void drag(Point last)
    {
        int *x = isNear(last.x, box.left) ? &box.left : isNear(last.x, box.right) ? &box.right : nullptr;
        int *y = isNear(last.y, box.high) ? &box.high : isNear(last.y, box.low) ? &box.low : nullptr;
        const bool isInside = isBetween(last.x, box.left, box.right) && isBetween(last.y, box.low, box.high);
        if (!(x && y) && !(x && isBetween(last.y, box.low, box.high)))
            x = nullptr;
        if (!x && !isBetween(last.x, box.left, box.right))
            y = nullptr;

        while (vn_buttonHeld(gl::LEFTMOUSE)) {
            const Point position = pointer();
            if (position == last)
                continue;
            if (x || y)
                resize(x, position.x - last.x, y, position.y - last.y);
            else if (isInside)
                move(position.x - last.x, position.y - last.y);
            last = position;
        }
        change({std::min(box.left, box.right), std::max(box.left, box.right), std::min(box.low, box.high),
                std::max(box.low, box.high)});
    }

    void resize(int *x, int dx, int *y, int dy)
    {
        draw(/*visible=*/false);
        if (x) {
            *x += dx;
            isResizedX = true;
        }
        if (y) {
            *y += dy;
            isResizedY = true;
        }
        box = box.within(room);
        draw(/*visible=*/true);
    }

    // Moves in each direction only if there is room.
    void move(int dx, int dy)
    {
        if (box.left + dx < room.left || box.right + dx > room.right)
            dx = 0;
        if (box.low + dy < room.low || box.high + dy > room.high)
            dy = 0;
        isMoved = true;
        change({box.left + dx, box.right + dx, box.low + dy, box.high + dy});
    }

    VN_RenControl &settings;
    const float widthBefore, heightBefore; // fractions of the picture
    const Rectangle seen, frame, room;     // the view, the picture's frame, and their intersection
    Rectangle box;
    std::array<Label, 2> labels;
    bool isMoved = false, isResizedX = false, isResizedY = false;
};

// Returns the perspective view and brings it to the front if needed.
__VN_Grafport *perspectiveView()
{
    const auto isReady = [] {
        return VN_mdlPers && VN_mdlPers->visible && VN_mdlPers->camera &&
               VN_mdlPers->camera->viewType == VN_VIEW_PERSPECTIVE;
    };
    if (!isReady())
        VN_windowSetPerspectiveActive();
    if (!isReady()) {
        __VN_Grafport *next = nullptr;
        VN_windowGetNextVisible(&next);
        if (next)
            VN_unZoomWindow(next);
    }
    return isReady() ? VN_mdlPers : nullptr;
}

// Waits until the button or key that ended the tool is released.
void waitForRelease()
{
    if (gl::qtest() == gl::WINQUIT) // the program is quitting, so there will be no release
        return;
    for (int device = 0;;) {
        while (VN_tabletActive && !gl::qtest())
            VN_tabletGetButtonUpEvent();
        short value = 0;
        device = gl::qread(&value);
        if (value == 0 && (device == gl::MIDDLEMOUSE || device == gl::RIGHTMOUSE || device == gl::ESCKEY))
            break;
    }
    gl::qreset();
}

} // namespace

int VN_doSubregion(int width, int height)
{
    __VN_Grafport *view = gl::inputPossible() ? perspectiveView() : nullptr;
    if (!view)
        return 0;

    bool isAccepted;
    {
        const Overlay overlay(view);
        const VN_Camera &camera = *view->camera;
        const float pixel = VN_defaultControl.ratio > 0 ? VN_defaultControl.ratio : 1;
        // Such cameras ignore the picture's shape
        const bool followsCamera = camera.projPlaneActive || !(camera.aspect > 0);
        SubregionTool tool(view, followsCamera || width < 1 || height < 1
                                     ? camera.aspect
                                     : float(width) / float(height) * pixel);
        isAccepted = tool.run();
        if (isAccepted)
            tool.store();
    }
    waitForRelease();
    return isAccepted;
}
