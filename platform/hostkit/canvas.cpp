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

// A canvas beside the screen takes the current window's place.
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

DK_TimeSplineCanvas::DK_TimeSplineCanvas(DK_ToolGUI *panel, const char *, Widget, ArgList, Cardinal)
    : DK_Canvas({720, 576}), panel(panel)
{
}

void DK_TimeSplineCanvas::show()
{
    shown = true;
    redraw();
}

void DK_TimeSplineCanvas::hide()
{
    shown = false;
}

void DK_TimeSplineCanvas::redraw()
{
    if (shown)
        draw(panel->getFrameNumber());
}
