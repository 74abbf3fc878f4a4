#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Itriangle;
struct VN_NurbsSrf;
struct VN_RVertex;
struct __VN_Material;
struct tn;
struct uvBand;
struct uvChain;
struct uvLoop;
struct uvSample;

struct uvSample {
    uvSample *next, *prev;
    uvSample *partner; // same point in the next band
    double u, v;
    int32_t flags;  // = -1; UVS_ bits
    int32_t vertex; // = -1
};

struct uvLoop {
    uvLoop *next;
    uvSample *first;
};

struct uvChain {
    uvChain *next, *prev;
    uvSample *first, *last;
    int32_t flags; // UVC_ bits
    int32_t count;
};

struct uvBand {
    int32_t nTop, nBottom;
    uvChain *chains;
};

enum : int32_t {
    UVS_UEXT = 0x1,
    UVS_VEXT = 0x2,
    UVS_DOWN = 0x4,
    UVS_UP = 0x8,
    UVS_FLAT = 0x10,
    UVS_TOP = 0x20,
    UVS_BOTTOM = 0x40,
    UVS_VERTICAL = 0x80,
    UVS_FLAT_START = 0x100,
    UVS_FLAT_END = 0x200,
    UVS_KINK = 0x400
};
enum : int32_t {
    UVC_START_BOTTOM = 0x1,
    UVC_START_TOP = 0x2,
    UVC_END_BOTTOM = 0x4,
    UVC_END_TOP = 0x8,
    UVC_CAP = 0x10,
    UVC_CLOSED = 0x20
};

// BOTH COUNTS FIRST, unlike triangles.h
void TriangulateTrimmedNurbsSrf(VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt, int *nbTri,
                                VN_RVertex **vrt, tn **tri, int indexed, VN_Itriangle **indexes);
int VN_noTrimmedTriangles(VN_NurbsSrf *srf); // 0 = failed
