#pragma once

struct VN_Picture;
struct VN_RGBAZO;

// Colours as bytes without bands: what rounding takes from a pixel, its neighbours get (Floyd-Steinberg).

// Before each frame that is dithered. noise, if not 0, also breaks the bands of rendered surfaces by so much, alike in
// each frame
void VN_fsDitherInit(float noise, int width);

// One row of samples, from the top of the picture down, into rows of bytes and of depths (null: not wanted)
void VN_fsDitherScan(const VN_RGBAZO *row, unsigned char *r, unsigned char *g, unsigned char *b,
                     unsigned char *a, float *z);

// Fills a picture, whose size is set, between its corners: the top left, top right, bottom left and bottom right
// colour, 0 to 255. The planes are new: VN_pictureDispose; none without memory
void VN_pictureMakeGradation(VN_Picture *picture, float r0, float g0, float b0, float r1, float g1, float b1,
                             float r2, float g2, float b2, float r3, float g3, float b3);
