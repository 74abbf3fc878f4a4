#pragma once

#include <math.h>
#include <stdlib.h>

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"

// Whether VN_OLD_UV_CONVERSION is set, read at start: then pictures that go round the model end at their seam
inline bool vn_endsAtSeam = getenv("VN_OLD_UV_CONVERSION") != nullptr;

// Whether a picture that goes round the model needs a second copy beside the first one (VN_picEnlarge). It ends at the
// seam where it begins, and since texture coordinates can't jump there, they run on into the second copy. A picture
// that covers half a round or less needs none.
inline bool vn_textureHasSeam(const __VN_LclMap &texture)
{
    return texture.uScale > 0.5f &&
           (texture.method == VN_T2D_CYLINDRICAL || texture.method == VN_T2D_SPHERICAL) && !vn_endsAtSeam;
}

// In which directions a picture goes exactly once round the surface, and so has no end there. Bits: 1 horizontally,
// 2 vertically. uWrap isn't set before it is first needed; until then the method says whether the picture is round
inline int vn_textureCloses(const __VN_LclMap &texture)
{
    const bool isRound = texture.uWrap || texture.method >= VN_T2D_CYLINDRICAL;
    return (isRound && fabsf(texture.uScale) == 1) | (texture.vWrap && fabsf(texture.vScale) == 1) << 1;
}
