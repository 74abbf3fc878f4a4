#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum QLN_AntiAliasType : int32_t;
enum QLN_MRAntiAliasFilterType : int32_t;
struct QLN_DVector;
struct QLN_Vector;

struct QLN_DVector {
    double x, y, z, w;
}; // w is the weight, else 1
struct QLN_Vector {
    float x, y, z, w;
}; // w is not read

// Codes passed as int
enum QLN_AntiAliasType : int32_t {
    QLN_ANTIALIAS_OFF = -1,
    QLN_ANTIALIAS_BARTLETT,
    QLN_ANTIALIAS_ADAPTIVE,
    QLN_ANTIALIAS_HARDWARE
};
enum QLN_MRAntiAliasFilterType : int32_t {
    QLN_MRFILTER_NONE = 1,
    QLN_MRFILTER_GAUSS,
    QLN_MRFILTER_BOX = 4,
    QLN_MRFILTER_TRIANGLE = 8
};
// Sets of surface curves: 1 projected, 2 trim, 3 both
// Database handle: position from 1 in VN_dbdir, 0 none
// Graphic properties handle: a VN_GraphicProps*, no int

// Verification

// start value from QLN_VERIFY_OPTIONS: 0x1 models and geometry, 0x2 materials, 0x4 lights, 0x8 2D
// textures, 0x10 3D textures, 0x20 element handles, 0x40 f-curves, 0x80 databases, 0x100 cameras,
// 0x400 shaders, 0x800 expressions
extern uint32_t qln_verifyFlagWord;
extern uint32_t QLN_ErrorFilter; // one word kept for clients

void QLN_verifyFlagInitialize();           // from QLN_VERIFY_OPTIONS, decimal
int QLN_verifyFlagGet(int bits, int *val); // *val 1: any is set
int QLN_verifyFlagSet(int bits, int on);   // always 0
int qln_verifyFlagGet(int bits);           // 1 any is set
void qln_verifyFlagSet(int bits);
void qln_verifyFlagClear(int bits);
