#pragma once

#include <math.h>
#include <stdlib.h>

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"

// VN_OLD_UV_CONVERSION is set: round pictures end at their seam. Once at start
inline bool vn_endsAtSeam = getenv("VN_OLD_UV_CONVERSION") != nullptr;

// A picture that goes round the model ends at the seam, where it begins. As the surface's own coordinates can't jump
// there, they go on in a second copy of the picture beside the first one (VN_picEnlarge). One that covers half a round or
// less needs none.
inline bool vn_textureHasSeam(const __VN_LclMap &texture)
{
    return texture.uScale > 0.5f &&
           (texture.method == VN_T2D_CYLINDRICAL || texture.method == VN_T2D_SPHERICAL) && !vn_endsAtSeam;
}

// A picture that goes once all round the surface has no end there. Bits: 1 across, 2 upwards. Until somebody asks for uWrap,
// only the method tells what is round
inline int vn_textureCloses(const __VN_LclMap &texture)
{
    const bool isRound = texture.uWrap || texture.method >= VN_T2D_CYLINDRICAL;
    return (isRound && fabsf(texture.uScale) == 1) | (texture.vWrap && fabsf(texture.vScale) == 1) << 1;
}
