#include "host/frame.h"

#include <algorithm>
#include <cmath>

#include "platform/hostkit/tool.h"

static DK_IRect2 partOf(const DK_IRect2 &whole, const DK_Tool::Part &part)
{
    const auto place = [](float fraction, int size) {
        return static_cast<int>(std::lround(std::clamp(fraction, 0.0f, 1.0f) * static_cast<float>(size)));
    };
    const DK_IRect2 wanted({place(part.left, whole.max.x), place(part.bottom, whole.max.y)},
                           {place(part.right, whole.max.x), place(part.top, whole.max.y)});
    return wanted.width() && wanted.height() ? wanted : whole;
}

DK_Image renderFrame(DK_Tool &tool, float time)
{
    const DK_IRect2 whole = tool.defaultRect(time);
    DK_IRect2 part = partOf(whole, tool.wantedPart);
    DK_Image image(part);
    if (tool.render(time, image, part) == 0 || !image.isFilled())
        return {};
    if (image.getRect() == whole)
        return image;

    DK_Image frame(whole);
    frame.copyRect(image.getRect().min, image, image.getRect());
    return frame;
}
