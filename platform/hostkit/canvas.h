#pragma once

#include <X11/Intrinsic.h>

#include <vector>

#include "platform/gl/gl.h"
#include "platform/hostkit/geometry.h"

class DK_Canvas;
class DK_ToolGUI;

enum GraphicWindow : int { DK_WINDOW_PIXELS }; // the coordinates in which a graphic draws

// A drawing on a canvas. Times are in frames.
class DK_Graphic
{
  public:
    explicit DK_Graphic(DK_Canvas &canvas);
    DK_Graphic(const DK_Graphic &) = delete;
    DK_Graphic &operator=(const DK_Graphic &) = delete;
    virtual ~DK_Graphic();

    virtual void Draw(int window, float time) = 0; // draws into the current window, which is the canvas

    void setDrawable(int on) { drawable = on; } // 1 at first
    int isDrawable() const { return drawable; }
    void setWindow(GraphicWindow coordinates) { window = coordinates; }

  protected:
    DK_Canvas &canvas;

  private:
    int drawable = 1;
    GraphicWindow window = DK_WINDOW_PIXELS;
};

// A graphic that a tool defines. It overrides the functions for the mouse and key events that it handles.
class DK_UserGraphic : public DK_Graphic
{
  public:
    using DK_Graphic::DK_Graphic;

    virtual int hit(short) { return 1; }
    virtual void doubleClick(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void buttonPress(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void buttonRelease(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void keyPress(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void keyRelease(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void motionStart(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void motion(const DK_Vector2 &, const DK_IVector2 &) {}
    virtual void promote() {}
    virtual void demote() {}
};

// An area that shows graphics, drawn in the order in which they were made.
class DK_Canvas
{
  public:
    explicit DK_Canvas(const DK_IVector2 &size);
    DK_Canvas(const DK_Canvas &) = delete;
    DK_Canvas &operator=(const DK_Canvas &) = delete;
    virtual ~DK_Canvas();

    gl::Image picture() const { return gl::image(window); } // as last drawn

  protected:
    void resize(const DK_IVector2 &size);
    void draw(float time);

  private:
    friend class DK_Graphic;

    int window;
    std::vector<DK_Graphic *> graphics; // not owned
};

// A canvas in a tool's panel, which shows the host's current frame. Without a parent it is independent of any panel.
class DK_TimeSplineCanvas : public DK_Canvas
{
  public:
    DK_TimeSplineCanvas(DK_ToolGUI *panel, const char *name, Widget parent, ArgList arguments,
                        Cardinal count);

    ~DK_TimeSplineCanvas() override;

    virtual void show(); // also draws
    virtual void hide();
    virtual void redraw(); // does nothing while the canvas is hidden

    // Set by the host: called with a canvas that shows something new, or with null when a canvas was hidden
    static void (*changed)(const DK_TimeSplineCanvas *canvas);

  private:
    DK_ToolGUI *panel;
    bool shown = false;
};
