#include "core/geometry/spline.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>

#include "core/system/alloc.h"

VN_Spline *VN_splineAllocate()
{
    static int16_t made = 0;

    VN_Spline *spline = static_cast<VN_Spline *>(VN_malloc(sizeof(VN_Spline)));
    if (!spline)
        return nullptr;

    VN_splineInit(spline);

    char name[16];
    snprintf(name, sizeof(name), "spl%d", ++made);
    spline->name = strdup(name);
    return spline;
}

void VN_splineInit(VN_Spline *spline)
{
    *spline = {};
    spline->flags = 0x10;
    spline->step = 10;
    spline->defConstraint = 2;
    spline->defSegment = 1;
    for (int i = 0; i < 4; ++i)
        spline->matrix[i][i] = 1.0f;
}

void vn_splineRelease(VN_Spline *spline)
{
    free(spline->keys);
    free(spline->lengths);
    free(spline->name);
    spline->keys = nullptr;
    spline->lengths = nullptr;
    spline->name = nullptr;
    spline->nbKey = 0;
}

void VN_splineDispose(VN_Spline **spline)
{
    if (!spline || !*spline)
        return;

    vn_splineRelease(*spline);
    free(*spline);
    *spline = nullptr;
}

VN_SplineKey *VN_splineKeyAllocate(int count)
{
    if (count <= 0)
        return nullptr;
    return static_cast<VN_SplineKey *>(VN_calloc((size_t(count) + 15) / 16 * 16, sizeof(VN_SplineKey)));
}

void VN_splineTransfer(VN_Spline *from, VN_Spline *to)
{
    to->closed = from->closed;
    to->phantom = from->phantom;
    to->step = from->step;
    to->type = from->type;
    to->tension = from->tension;
    memcpy(to->matrix, from->matrix, sizeof(to->matrix));

    to->keys = VN_splineKeyAllocate(from->nbKey);
    to->nbKey = to->keys ? from->nbKey : 0;
    std::copy_n(from->keys, to->nbKey, to->keys);
}
