#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_RGBA;
struct VN_Txt3d;

enum VN_SolidPattern : int32_t { VN_SOLID_MARBLE, VN_SOLID_WOOD, VN_SOLID_CLOUD };

// A solid texture, ready for evaluation. It is one block, which its 3D texture releases with `free`. Renders only read
// it
struct VN_Txt3d {
    int32_t type; // VN_SolidPattern
    int32_t tformSet;
    float tform[4][4]; // row vectors, fourth column unused
    float angFreq, slope, turb;
    int32_t nbOctaves; // 0..8
    struct {
        float amp, freq;
    } octaves[8];
    VN_RGBA colorMap[1024];
    int32_t colorPos[3];
};

void VN_ttnInitNoise();                          // fills the table of VN_ttnGetNoise, once in a process
float VN_ttnGetNoise(float x, float y, float z); // callable from any thread

// These make new textures; null without memory. Angles are radians. Call VN_ttSetColorMap afterwards
VN_Txt3d *VN_ttMakeMarble(float frequency, float angle, float turbulence, int nbIter, float decay);
VN_Txt3d *VN_ttMakeWood(float frequency, float angle, float turbulence, float decay);
VN_Txt3d *VN_ttMakeCloud(int nbIter, float decay);

// 0 <= p1 <= p2 <= p3 <= 1
void VN_ttSetColorMap(VN_Txt3d *txt, VN_RGBA c0, VN_RGBA c1, VN_RGBA c2, VN_RGBA c3, VN_RGBA c4, float p1,
                      float p2, float p3);
void VN_ttSetTform(VN_Txt3d *txt, const float matrix[4][4]); // transforms points into the texture's space

// Callable from any thread. Callers with a VN_Vector pass &v.x
void VN_ttApplyTxt3d(VN_Txt3d *txt, const float point[3], VN_RGBA *colour);
