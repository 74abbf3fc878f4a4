/*
 * Shows the ambient, diffuse and specular colours of a material as squares at the corners of a
 * triangle, which is filled with their mixtures. squares() decides from the shading model which
 * colours exist, and drawing, choosing and clicking all start from its result. A click chooses a
 * square, or copies a colour from a square or from inside the triangle into the chosen one,
 * directly in the material.
 */
#include "editor/matter/editors/colour_triangle.h"

#include <stdlib.h>

#include <algorithm>
#include <array>

#include "core/dialog/items.h"
#include "core/matter/material.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

vn_ColourTriangle::Squares vn_ColourTriangle::squares() const
{
    const VN_Scroll *item = vn_dialogItem(dialog, area);
    // Without an area there are no colours either, so chosen() returns null and click() does
    // nothing.
    if (!item)
        return {};
    const int half = VN_screenRes == VN_SCREEN_SMALL ? 15 : 20;
    const int low = item->y1 + 5 + half, high = item->y2 - 5 - half, middle = (item->x1 + item->x2) / 2;
    // Half the base of an equilateral triangle is its height divided by the square root of 3: a
    // height of 173 gives 99.
    const int side = int(float(high - low) / 1.7320508f);
    const int model = material->shadingModel;
    const bool shines = model == VN_SHADING_PHONG || model == VN_SHADING_BLINN,
               isColoured = shines || model == VN_SHADING_LAMBERT || model == VN_SHADING_CONSTANT;
    // The order must match the indices AMBIENT, DIFFUSE and SPECULAR. A null colour means that the
    // shading model doesn't use it: Phong and Blinn have all three, Lambert lacks specular, and
    // constant shading has only diffuse.
    return {{{middle - side, low, shines || model == VN_SHADING_LAMBERT ? &material->ambient : nullptr},
             {middle + side, low, isColoured ? &material->diffuse : nullptr},
             {middle, high, shines ? &material->specular : nullptr}},
            half};
}

VN_RGBA *vn_ColourTriangle::chosen() const
{
    const Squares shown = squares();
    // The choice survives a change of the shading model. While its colour is missing, diffuse
    // stands in; the result is null if the model has no colours at all.
    return shown.all[choice].colour ? shown.all[choice].colour : shown.all[DIFFUSE].colour;
}

// Returns the colours at the corners of the triangle. Missing ones are mixed from the others.
static std::array<VN_RGBA, 3> cornersOf(const VN_RGBA *ambient, const VN_RGBA *diffuse,
                                        const VN_RGBA *specular)
{
    // diffuse must not be null. Without ambient the left corner repeats diffuse, and without
    // specular the top is the mean of the lower two: red 0.2 and 0.8 give 0.5.
    const VN_RGBA &right = *diffuse, &left = ambient ? *ambient : right;
    const VN_RGBA between = {(left.red + right.red) / 2, (left.green + right.green) / 2,
                             (left.blue + right.blue) / 2, 0};
    return {left, right, specular ? *specular : between};
}

void vn_ColourTriangle::draw() const
{
    const VN_Scroll *item = vn_dialogItem(dialog, area);
    if (!item || !vn_isOpen(dialog))
        return;
    const vn_DialogDrawing drawing(item);
    const Squares shown = squares();
    const auto &all = shown.all;
    gl::RGBcolor(VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB);
    VN_sboxfi(item->x1 + 1, item->y1 + 1, item->x2 - 1, item->y2 - 1);
    if (all[DIFFUSE].colour) {
        const std::array<VN_RGBA, 3> corners =
            cornersOf(all[AMBIENT].colour, all[DIFFUSE].colour, all[SPECULAR].colour);
        gl::bgnpolygon();
        for (const int corner : {AMBIENT, DIFFUSE, SPECULAR}) {
            const int point[] = {all[corner].x, all[corner].y};
            // A colour is set before each corner, and GL blends them across the polygon. click()
            // computes the same mixture from the same corners.
            gl::c3f(&corners[size_t(corner)].red);
            gl::v2i(point);
        }
        gl::endpolygon();
    }
    for (const Square &square : all) {
        const int x1 = square.x - shown.half, x2 = square.x + shown.half, y1 = square.y - shown.half,
                  y2 = square.y + shown.half;
        // An unused square keeps the background colour and shows only its frame.
        gl::RGBcolor(VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB);
        if (square.colour)
            gl::c3f(&square.colour->red);
        VN_sboxfi(x1, y1, x2, y2);
        gl::RGBcolor(VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB);
        gl::sboxi(x1, y1, x2, y2);
        // Compared with chosen() rather than with the choice, so the mark is on diffuse while it
        // stands in for a missing colour.
        if (square.colour && square.colour == chosen())
            gl::sboxi(x1 - 4, y1 - 4, x2 + 4, y2 + 4);
    }
}

static VN_RGBA blend(const std::array<VN_RGBA, 3> &corners, const float (&weights)[3], float alpha)
{
    VN_RGBA colour = {0, 0, 0, alpha};
    for (size_t i = 0; i < 3; ++i) {
        colour.red += weights[i] * corners[i].red;
        colour.green += weights[i] * corners[i].green;
        colour.blue += weights[i] * corners[i].blue;
    }
    return colour;
}

void vn_ColourTriangle::click(int x, int y, bool copies)
{
    VN_RGBA *own = chosen();
    if (!own)
        return;
    const Squares shown = squares();
    // The squares lie over the corners of the triangle, so they are tested first. A hit ends the
    // click even if that square has no colour.
    for (const int i : {DIFFUSE, AMBIENT, SPECULAR}) {
        const Square &square = shown.all[i];
        if (abs(x - square.x) >= shown.half || abs(y - square.y) >= shown.half)
            continue;
        if (square.colour && copies)
            *own = *square.colour;
        else if (square.colour)
            choice = i;
        return;
    }

    // The lower side of the triangle is horizontal.
    const auto &[left, right, top] = shown.all;
    // up runs from 0 at the base to 1 at the top, and along from 0 at the left corner to 1 at the
    // right. The lower limit of 1 prevents a division by zero in a tiny area.
    const float up = float(y - left.y) / float(std::max(top.y - left.y, 1)),
                along = float(x - left.x) / float(std::max(right.x - left.x, 1));
    // The weights add up to 1. Halfway up in the middle they are 0.25, 0.25 and 0.5; outside the
    // triangle at least one is negative, which the next test rejects.
    const float weights[] = {1 - along - up / 2, along - up / 2, up};
    if (copies && std::all_of(std::begin(weights), std::end(weights), [](float w) { return w > 0; }))
        *own = blend(cornersOf(left.colour, right.colour, top.colour), weights, own->alpha);
}
