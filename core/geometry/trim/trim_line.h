#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Dpoint2D;
struct VN_NurbsSrf;
struct VN_TrimStatus;
struct VN_trimData;
struct VN_trimLine;
struct vn_EdgeContext;

// its (u, v) polyline
struct VN_trimLine {
    int32_t numPts;
    int32_t dir;                   // -1 counter-clockwise (boundary), 1 hole, 0 not set
    VN_trimData *first;            // owned chain, the last point repeats the first
    VN_trimData *last;             // insertion cursor: any point of the chain
    double uMin, vMax, uMax, vMin; // list another order: use the names
};

struct VN_trimData {
    double u, v;
    // 0x100, 0x200 first point after, last before a crossing; 0x10000, 0x20000 border path starts,
    // ends
    int32_t flags;
    VN_trimData *next;
};

struct VN_Dpoint2D {
    double u, v;
};

// vn_trimStatAllocate copies the defaults
struct VN_TrimStatus {
    int32_t ptSource; // = 1; ray source mode
    int32_t dir;      // wanted direction of the lines
    float x, y, z;    // source
    float dx, dy, dz; // = 1
    int32_t nbSmp;
    int32_t step;     // = 10
    int32_t numLines; // = 1
    int32_t imageCount[20];
    VN_NurbsSrf *srf;
    VN_trimLine **lines;     // owned, 50 slots
    VN_DblPnt *sourcePoints; // owned
};

extern VN_TrimStatus vn_trimStatusDefaults; // VN_initTrimStatus, vn_updateTrimStatus write it

// written by vn_detectEdgeCross. Edge codes: 0 none, 1 uStart, 2 uEnd, 3 vStart, 4 vEnd
struct vn_EdgeContext {
    double uStart, uEnd, vStart, vEnd;
    int32_t uClosed, vClosed;
    double uStep, vStep, uHalfStep, vHalfStep, uBand, vBand, uSnap, vSnap;
    double *uSmp, *vSmp; // owned
};
extern vn_EdgeContext vn_edgeContext;

extern int32_t vn_replacedTrimIndex; // = -1

void VN_trmCvrRve(VN_trimLine *line);                      // reverses it; the box stays
void vn_trmDataIns(VN_trimLine *line, double u, double v); // new point behind `last`, which moves on to it
