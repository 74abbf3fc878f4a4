/*
 * Keeps the four edges of a part of the frame in step between two columns of text fields. The
 * percentages are the stored state, and pixels are computed from them and the frame's size
 * whenever they are shown. An edit in either column is checked, stored as a percentage and shown
 * in the other column. Since a part is stored in relation to the frame, it keeps its place when
 * the resolution changes.
 */
#include "plugin/panel/sub_region.h"

#include <algorithm>
#include <cmath>

#include "platform/viewkit/widgets.h"
#include "plugin/panel/number_field.h"

// The percentages stay and only the pixels change: a left edge at 20 per cent moves from pixel 100
// to 144 when the width goes from 500 to 720.
void SubRegion::setResolution(int frameWidth, int frameHeight)
{
    width = static_cast<float>(frameWidth);
    height = static_cast<float>(frameHeight);
    showValues();
}

void SubRegion::showValues()
{
    // The test of the base widget lets setResolution be called before create, when there are no
    // fields.
    for (int edge = LEFT; baseWidget() && edge <= TOP; edge++) {
        showPercent(edge);
        showPixel(edge);
    }
}

void SubRegion::create(Widget parent)
{
    static const char *const names[] = {"Left", "Bottom", "Right", "Top"};
    setBaseWidget(vk::grid(parent, name(), 5));
    vk::label(baseWidget(), "edge", "");
    vk::label(baseWidget(), "pixel", "Pixel");
    vk::label(baseWidget(), "percent", "Percent");
    for (int edge = LEFT; edge <= TOP; edge++) {
        const std::string side = names[edge];
        const bool across = edge == LEFT || edge == RIGHT;
        const std::string from =
            across ? " from the left edge of the frame" : " from the lower edge of the frame";
        vk::label(baseWidget(), side.c_str(), side.c_str());
        pixelFields[edge] =
            vk::textField(baseWidget(), ("textFPixel" + side).c_str(), 10, ("In pixels" + from).c_str(),
                          [this, edge] { return takePixel(edge); });
        percentFields[edge] = vk::textField(
            baseWidget(), ("textFPercent" + side).c_str(), 10,
            ((across ? "In per cent of the width," : "In per cent of the height,") + from).c_str(),
            [this, edge] { return takePercent(edge); });
    }
    showValues();
}

void SubRegion::showPercent(int edge)
{
    vk::setText(percentFields[edge], shown(percent[edge]));
}

void SubRegion::showPixel(int edge)
{
    const double pixel = double(percent[edge]) / 100 * double(resolution(edge));
    // Rounds to the nearest pixel: 33.3 per cent of 424 is 141.19, shown as 141. A percentage has
    // no upper limit, so the product is clamped before the cast, which is undefined for values
    // that an int cannot hold.
    vk::setText(pixelFields[edge], shown(static_cast<int>(std::clamp(std::floor(pixel + 0.5), -1e9, 1e9))));
}

// More than 100 per cent is accepted and stored as typed; isPart cuts it. A refused entry leaves
// the stored edge alone.
bool SubRegion::takePercent(int edge)
{
    const std::optional<float> typed = vk::fraction(percentFields[edge]);
    if (!typed || *typed < 0)
        return refuse("An edge lies at 0 per cent or more");
    percent[edge] = *typed;
    showPixel(edge);

    return true;
}

// Pixel 125 of 500 is stored as 25 per cent. Fractions of pixels are kept in the percentage. A
// frame without extent is refused, because its size is the divisor.
bool SubRegion::takePixel(int edge)
{
    const std::optional<float> typed = vk::fraction(pixelFields[edge]);
    if (!typed || *typed < 0 || resolution(edge) <= 0)
        return refuse("An edge lies at pixel 0 or more");
    percent[edge] = *typed / resolution(edge) * 100;
    showPercent(edge);

    return true;
}

// The edges can be in the wrong order while the user types one after the other.
bool SubRegion::isPart() const
{
    // Cutting at 100 discards parts beside the frame: edges at 100 and 120 both become 100 and
    // enclose nothing, while 20 and 120 still enclose 80 per cent. Equal edges are no part either.
    const auto inFrame = [this](Edge edge) { return std::min(percent[edge], 100.0f); };
    return inFrame(LEFT) < inFrame(RIGHT) && inFrame(BOTTOM) < inFrame(TOP);
}
