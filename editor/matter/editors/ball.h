#pragma once

#include <stdint.h>
#include <vector>

struct __VN_Dialog;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;

// The small picture in the editors of materials and textures: a ball that wears them, lit from above, before a chequered
// wall. Made anew after each change, in RGB pixels as lrectwrite takes them, rows from below.
using vn_BallPicture = std::vector<uint32_t>; // size x size

vn_BallPicture vn_ballOfMaterial(const __VN_Material &material, int size);
vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_Texture3D &texture, int size);

// A square of 10 x 10 cut out of the pattern, 5 before the origin, seen along 'x' or 'z'
vn_BallPicture vn_sliceOfTexture(const __VN_Texture3D &texture, char axis, int size);

// The picture lies flat before the ball's middle, at half its size; a size of 0 means none
vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_LclMap &texture, int width,
                                int height, const uint32_t *pixels, int size);

// Into an area of an open dialog, one pixel inside its frame; as large as that allows
int vn_ballSize(const __VN_Dialog *dialog, int item);
void vn_ballDraw(__VN_Dialog *dialog, int item, const vn_BallPicture &picture);
void vn_ballHide(__VN_Dialog *dialog, int item);
