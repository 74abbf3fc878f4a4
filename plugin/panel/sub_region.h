#pragma once

#include <array>

#include "platform/viewkit/component.h"

// The page of a dialog for the four edges of a part of the frame, in per cent and in pixels. Each form follows the
// other. Left and right count from the left, bottom and top from the bottom.
class SubRegion : public VkComponent
{
  public:
    enum Edge { LEFT, BOTTOM, RIGHT, TOP };

    using VkComponent::VkComponent;

    void setResolution(int width, int height); // of the frame
    void create(Widget parent);
    bool isPart() const; // false: nothing of the frame lies between the edges

    std::array<float, 4> percent = {20, 20, 80, 80};

  private:
    float resolution(int edge) const { return edge == LEFT || edge == RIGHT ? width : height; }
    void showValues();
    void showPercent(int edge);
    void showPixel(int edge);
    bool takePercent(int edge);
    bool takePixel(int edge);

    float width = 500, height = 424;
    Widget percentFields[4], pixelFields[4];
};
