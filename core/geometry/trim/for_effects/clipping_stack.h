#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"

// An entry of a stack, on which an effect keeps (u, v) points and seven values of its own while it clips other points
struct vn_ClippingStack {
    VN_Dpoint2D *points = nullptr; // owned, made with VN_malloc
    double d1, d2, d3, d4;
    int16_t s1, s2, s3;
};

void vn_writeStack(vn_ClippingStack *entry, VN_Dpoint2D *points, double d1, double d2, double d3, double d4,
                   int16_t s1, int16_t s2, int16_t s3); // takes ownership of the points, frees the old ones
void vn_readStack(const vn_ClippingStack *entry, double *d1, double *d2, double *d3, double *d4, int16_t *s1,
                  int16_t *s2, int16_t *s3);
void vn_popStack(vn_ClippingStack *entry); // frees the points
