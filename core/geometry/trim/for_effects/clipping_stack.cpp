/*
 * Saves an effect's points and numbers in an entry, which owns the points.
 */
#include "core/geometry/trim/for_effects/clipping_stack.h"

#include <stdlib.h>

void vn_writeStack(vn_ClippingStack *entry, VN_Dpoint2D *points, double d1, double d2, double d3, double d4,
                   int16_t s1, int16_t s2, int16_t s3)
{
    // Rewriting an entry with its own array must not free it.
    if (entry->points != points)
        free(entry->points);
    *entry = {points, d1, d2, d3, d4, s1, s2, s3};
}

void vn_readStack(const vn_ClippingStack *entry, double *d1, double *d2, double *d3, double *d4, int16_t *s1,
                  int16_t *s2, int16_t *s3)
{
    *d1 = entry->d1;
    *d2 = entry->d2;
    *d3 = entry->d3;
    *d4 = entry->d4;
    *s1 = entry->s1;
    *s2 = entry->s2;
    *s3 = entry->s3;
}

void vn_popStack(vn_ClippingStack *entry)
{
    free(entry->points);
    // A later write or pop then frees null, which does nothing.
    entry->points = nullptr;
}
