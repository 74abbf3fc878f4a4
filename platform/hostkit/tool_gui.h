#pragma once

#include <X11/Intrinsic.h>

#include "platform/hostkit/geometry.h"

class DK_AnimParam;
class DK_Canvas;
class DK_Graphic;
class DK_Tool;

// The base class of a tool's panel. The host creates the panel, asks for its widgets, and calls update() after changes.
class DK_ToolGUI
{
  public:
    explicit DK_ToolGUI(DK_Tool *tool) : tool(tool) {}
    DK_ToolGUI(const DK_ToolGUI &) = delete;
    DK_ToolGUI &operator=(const DK_ToolGUI &) = delete;
    virtual ~DK_ToolGUI() = default;

    virtual Widget create(Widget parent, Widget) = 0;                       // returns the panel's top widget
    virtual void update() = 0;                                              // shows the present settings
    virtual Widget createExtraTabs(int, Widget, Widget) { return nullptr; } // a second page; null: none
    virtual void graphicChange(DK_Graphic *, int) {}
    virtual void animParamChange(DK_AnimParam *, int) {}
    virtual void canvasButtonPress(DK_Canvas &, const DK_IVector2 &) {}
    virtual void canvasButtonRelease(DK_Canvas &, const DK_IVector2 &) {}
    virtual void canvasDoubleClick(DK_Canvas &, const DK_IVector2 &) {}
    virtual void canvasKeyPress(DK_Canvas &, const DK_IVector2 &) {}
    virtual void canvasKeyRelease(DK_Canvas &, const DK_IVector2 &) {}
    virtual void canvasMotion(DK_Canvas &, const DK_IVector2 &) {}

    float getFrameNumber() const { return frame; } // the host's current frame
    void setFrameNumber(float number) { frame = number; }
    DK_IVector2 getCanvasSize() const { return canvasSize; }
    void setCanvasSize(const DK_IVector2 &size) { canvasSize = size; } // takes effect with the next drawing

  protected:
    DK_Tool *tool;

  private:
    float frame = 1;
    DK_IVector2 canvasSize{720, 576};
};
