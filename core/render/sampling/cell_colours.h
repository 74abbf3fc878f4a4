#pragma once

#include <math.h>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/eight_colours.h"

// Cells of the picture, which are pixels or parts of them, given by the samples on their corners: lower left, lower
// right, upper left and upper right. The same functions work on one cell or on eight.

// The blur of the corner that is farther behind the focus. The background has no distance, and no blur
template <class Number>
VN_LANES_INLINE Number vn_commonBlur(const Number &a, const Number &b)
{
    return a == vn_noDistance ? b : b == vn_noDistance ? a : vn_smaller(a, b);
}

template <class Colour>
VN_LANES_INLINE Colour vn_meanColour(const Colour (&c)[4])
{
    return {(c[0].r + c[1].r + c[2].r + c[3].r) / 4,
            (c[0].g + c[1].g + c[2].g + c[3].g) / 4,
            (c[0].b + c[1].b + c[2].b + c[3].b) / 4,
            (c[0].a + c[1].a + c[2].a + c[3].a) / 4,
            vn_larger(vn_larger(c[0].z, c[1].z), vn_larger(c[2].z, c[3].z)),
            vn_commonBlur(vn_commonBlur(c[0].o, c[1].o), vn_commonBlur(c[2].o, c[3].o))};
}

// Whether a colour is sharp: blurred cells needn't be divided.
template <class Colour>
VN_LANES_INLINE auto vn_isSharp(const Colour &colour)
{
    const float most = VN_database.camera.dofType == VN_DOF_NONE ? INFINITY : VN_database.dofStep;
    return (colour.o == vn_noDistance) | ((colour.o < most) & (-colour.o < most));
}

// Whether a corner differs from the mean in luminance or alpha. Alpha matters since the edge of a dark object shows
// when the picture is laid over another one.
template <class Colour>
VN_LANES_INLINE auto vn_differs(const Colour &corner, const Colour &mean)
{
    const auto luminance =
        0.299f * (corner.r - mean.r) + 0.587f * (corner.g - mean.g) + 0.114f * (corner.b - mean.b);
    const auto alpha = corner.a - mean.a;
    const float most = VN_ren.divthres;
    return ((luminance > most) | (-luminance > most) | (alpha > most) | (-alpha > most)) & vn_isSharp(corner);
}
