#pragma once

#include <vector>

#include "platform/hostkit/canvas.h"
#include "sceneapi/element.h"

class Lumacast;

// Draws the scene through its first camera on a canvas of the host, instead of rendered frames.
class DK_GLSceneDrawGraphic : public DK_UserGraphic
{
  public:
    enum Display { WIREFRAME, SHADED, TEXTURED };

    DK_GLSceneDrawGraphic(DK_Canvas &canvas, Lumacast &tool) : DK_UserGraphic(canvas), tool(tool) {}

    void Draw(int, float time) override; // time: in frames

    Display display = WIREFRAME;

  private:
    Lumacast &tool;
};
