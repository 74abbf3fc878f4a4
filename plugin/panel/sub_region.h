#pragma once

#include <array>

#include "platform/viewkit/component.h"

// The page of a dialog for the edges of a part of the frame, in percent and in pixels. Both stay in step. Left and
// right are measured from the left, bottom and top from the bottom.
class SubRegion : public VkComponent
{
  public:
    enum Edge { LEFT, BOTTOM, RIGHT, TOP };

    using VkComponent::VkComponent;

    void setResolution(int width, int height); // of the frame
    void create(Widget parent);
    bool isPart() const; // false: the edges enclose nothing of the frame

    std::array<float, 4> percent = {20, 20, 80, 80};

  private:
    float resolution(int edge) const { return edge == LEFT || edge == RIGHT ? width : height; }
    void showValues();
    void showPercent(int edge);
    void showPixel(int edge);
    bool takePercent(int edge);
    bool takePixel(int edge);

    float width = 500, height = 424; // of the frame, once setResolution was called
    Widget percentFields[4], pixelFields[4];
};
