#pragma once

struct VN_Picture;
struct VN_RGBAZO;

// Converts colours to bytes without visible bands: the rounding error of a pixel goes to its neighbours
// (Floyd-Steinberg dithering).

// Called before each frame that is dithered. noise: amplitude of a random grain that also hides bands of rendered
// surfaces, the same in each frame; 0: none
void VN_fsDitherInit(float noise, int width);

// Converts the next row, from the top of the picture down, into bytes and depths. z may be null
void VN_fsDitherScan(const VN_RGBAZO *row, unsigned char *r, unsigned char *g, unsigned char *b,
                     unsigned char *a, float *z);

// Fills a picture with a gradation between four colours, 0 to 255: those of the top left, top right, bottom left and
// bottom right corner. Its size must be set. Allocates new planes (VN_pictureDispose); none if memory runs out
void VN_pictureMakeGradation(VN_Picture *picture, float r0, float g0, float b0, float r1, float g1, float b1,
                             float r2, float g2, float b2, float r3, float g3, float b3);
