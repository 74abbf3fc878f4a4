/*
 * Draws the graphics of tools into off-screen windows. A graphic is listed in its canvas for as
 * long as it lives, so it must not outlive the canvas. Resizing and drawing make the canvas the
 * current window and then restore the former one, so callers keep theirs. A time spline canvas
 * takes its size and frame from the panel at each redraw.
 */
#include "platform/hostkit/canvas.h"

#include "platform/hostkit/tool_gui.h"

DK_Graphic::DK_Graphic(DK_Canvas &canvas) : canvas(canvas)
{
    canvas.graphics.push_back(this);
}

DK_Graphic::~DK_Graphic()
{
    std::erase(canvas.graphics, this);
}

// Opening a canvas makes it the current window, so the former one has to be restored.
DK_Canvas::DK_Canvas(const DK_IVector2 &size)
{
    const int former = gl::winget();
    window = gl::canvas(size.x, size.y);
    gl::RGBmode();
    gl::doublebuffer();
    gl::gconfig();
    gl::winset(former);
}

DK_Canvas::~DK_Canvas()
{
    gl::winclose(window);
}

void DK_Canvas::resize(const DK_IVector2 &size)
{
    const int former = gl::winget();
    gl::winset(window);
    // The corners are inclusive, hence the minus one.
    gl::winposition(0, size.x - 1, 0, size.y - 1);
    gl::reshapeviewport();
    gl::winset(former);
}

void DK_Canvas::draw(float time)
{
    const int former = gl::winget();
    gl::winset(window);
    for (DK_Graphic *graphic : graphics)
        if (graphic->isDrawable())
            graphic->Draw(window, time);
    gl::swapbuffers();
    gl::winset(former);
}

void (*DK_TimeSplineCanvas::changed)(const DK_TimeSplineCanvas *canvas);

DK_TimeSplineCanvas::DK_TimeSplineCanvas(DK_ToolGUI *panel, const char *, Widget, ArgList, Cardinal)
    : DK_Canvas(panel->getCanvasSize()), panel(panel)
{
}

DK_TimeSplineCanvas::~DK_TimeSplineCanvas()
{
    hide();
}

void DK_TimeSplineCanvas::show()
{
    shown = true;
    redraw();
}

void DK_TimeSplineCanvas::hide()
{
    // Only a canvas that was shown is reported, so hiding it twice tells the host once.
    if (shown && changed)
        changed(nullptr);
    shown = false;
}

void DK_TimeSplineCanvas::redraw()
{
    if (!shown)
        return;
    resize(panel->getCanvasSize());
    draw(panel->getFrameNumber());
    if (changed)
        changed(this);
}
