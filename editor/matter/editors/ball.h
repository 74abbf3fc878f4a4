#pragma once

#include <stdint.h>
#include <vector>

struct __VN_Dialog;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;

// The preview in the editors of materials and textures: a ball with the material, lit from above, in front of a wall
// with a grid of lines. It is rendered again after each change. The pixels are RGB as for lrectwrite(), with the lowest
// row first.
using vn_BallPicture = std::vector<uint32_t>; // size x size

vn_BallPicture vn_ballOfMaterial(const __VN_Material &material, int size);
vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_Texture3D &texture, int size);

// Returns a section of the pattern, 10 x 10 large and 5 units in front of the origin, seen along 'x' or 'z'
vn_BallPicture vn_sliceOfTexture(const __VN_Texture3D &texture, char axis, int size);

// The picture is flat in front of the ball's centre, with half the size of the ball. width or height 0: there is no
// picture
vn_BallPicture vn_ballOfTexture(const __VN_Material &material, const __VN_LclMap &texture, int width,
                                int height, const uint32_t *pixels, int size);

// Draw into an area of an open dialog, one pixel inside its frame. vn_ballSize() returns the largest size that fits
int vn_ballSize(const __VN_Dialog *dialog, int item);
void vn_ballDraw(__VN_Dialog *dialog, int item, const vn_BallPicture &picture);
void vn_ballHide(__VN_Dialog *dialog, int item);
