/*
 * Manages the memory of the polylines that trim a surface: it makes a status from global defaults,
 * gives it lines, takes lines and points out again, prints it and frees it. Before
 * vn_trimLineAllocate, numLines is the number wanted; afterwards it is the number that exist,
 * packed at the front of an array with vn_mostTrimLines slots. Unused slots must be null, because
 * disposal walks the whole array and doesn't rely on numLines.
 */
#include "core/geometry/trim/for_effects/trim_status.h"

#include <algorithm>
#include <iterator>
#include <stdio.h>
#include <stdlib.h>

#include "core/geometry/trim/composite.h"
#include "core/system/alloc.h"

static constexpr VN_TrimStatus newDefaults()
{
    VN_TrimStatus status = {};
    status.ptSource = 1;
    status.dx = status.dy = status.dz = 1;
    status.step = 10;
    status.numLines = 1;
    return status;
}

VN_TrimStatus vn_trimStatusDefaults = newDefaults();

void VN_initTrimStatus()
{
    vn_trimStatusDefaults = newDefaults();
}

// Leaves out the surface, which may no longer exist when the next status is made.
void vn_updateTrimStatus(const VN_TrimStatus *status)
{
    // Fields are copied one by one because `lines` and `sourcePoints` are owned: a status made
    // from defaults with these pointers would free them a second time. nbSmp isn't taken over
    // either.
    VN_TrimStatus &defaults = vn_trimStatusDefaults;
    defaults.ptSource = status->ptSource;
    defaults.x = status->x;
    defaults.y = status->y;
    defaults.z = status->z;
    defaults.dx = status->dx;
    defaults.dy = status->dy;
    defaults.dz = status->dz;
    defaults.step = status->step;
    defaults.dir = status->dir;
    defaults.numLines = status->numLines;
}

VN_TrimStatus *vn_trimStatAllocate()
{
    auto *status = static_cast<VN_TrimStatus *>(VN_calloc(1, sizeof(VN_TrimStatus)));
    if (status)
        *status = vn_trimStatusDefaults;
    return status;
}

static void disposeLines(VN_TrimStatus *status)
{
    for (int i = 0; status->lines && i < vn_mostTrimLines; ++i)
        vn_delTrimLine(status->lines[i]);
    free(status->lines);
    status->lines = nullptr;
}

void vn_trimStatDispose(VN_TrimStatus *status)
{
    if (!status)
        return;
    disposeLines(status);
    free(status->sourcePoints);
    free(status);
}

void vn_trimLineAllocate(VN_TrimStatus *status)
{
    disposeLines(status);
    std::fill(std::begin(status->imageCount), std::end(status->imageCount), 0);
    const int wanted = std::clamp(status->numLines, 0, vn_mostTrimLines);
    status->lines = static_cast<VN_trimLine **>(VN_calloc(vn_mostTrimLines, sizeof(VN_trimLine *)));
    // numLines grows with each line made, so it is right at every exit: if the third line gets no
    // memory, it is 2; without the array, it is 0.
    for (status->numLines = 0; status->lines && status->numLines < wanted; ++status->numLines) {
        VN_trimLine *&line = status->lines[status->numLines];
        line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
        if (!line)
            return;
    }
}

// --- removing

static void removeLines(VN_TrimStatus *status, int fewestPoints)
{
    const int count = status->lines ? std::clamp(status->numLines, 0, vn_mostTrimLines) : 0;
    int kept = 0;
    for (int i = 0; i < count; ++i) {
        if (!status->lines[i] || status->lines[i]->numPts < fewestPoints) {
            vn_delTrimLine(status->lines[i]);
            continue;
        }
        status->lines[kept] = status->lines[i];
        status->imageCount[kept++] = status->imageCount[i];
    }
    // Lines that moved are still in their old slots too; left there, disposeLines would delete
    // them twice.
    for (int i = kept; i < count; ++i) {
        status->lines[i] = nullptr;
        status->imageCount[i] = 0;
    }
    status->numLines = kept;
}

void vn_countNumLines(VN_TrimStatus *status)
{
    removeLines(status, /*fewestPoints=*/1);
}

void vn_removeShortLines(VN_TrimStatus *status)
{
    removeLines(status, /*fewestPoints=*/3);
}

void vn_trmDataRem(VN_TrimStatus *status, int index, VN_trimData *before)
{
    VN_trimLine *line = status->lines[index];
    // `link` is the pointer that leads to the removed point, so one assignment unlinks it in the
    // middle as well as at the start.
    VN_trimData *&link = before ? before->next : line->first, *removed = link;
    if (!removed)
        return;

    link = removed->next;
    // `link` has already changed here: if the only point goes, line->first is null by now, and
    // `last` becomes null with it.
    if (line->last == removed)
        line->last = before ? before : line->first;
    free(removed);
    --line->numPts;
}

// --- printing

void vn_printTrimLine(const VN_trimLine *line, int index)
{
    if (!line)
        return;
    fprintf(stderr, "\nind: %d; num pts: %d, dir: %d box:%7.3f %7.3f %7.3f %7.3f", index, line->numPts,
            line->dir, line->uMin, line->uMax, line->vMin, line->vMax);
    int i = 0;
    for (const VN_trimData *point = line->first; point; point = point->next)
        fprintf(stderr, "\n%d: %7.4f  %7.4f  %d", i++, point->u, point->v, point->flags);
}

void vn_printTrimStatus(const VN_TrimStatus *status)
{
    fprintf(stderr, "\nTrimStatus: ptSource=%d, nbSmp=%d, step=%d", status->ptSource, status->nbSmp,
            status->step);
    fprintf(stderr, "\nx=%6.3f, y=%6.3f, z=%6.3f", status->x, status->y, status->z);
    fprintf(stderr, "\ndx=%6.3f, dy=%6.3f, dz=%6.3f", status->dx, status->dy, status->dz);
}

void vn_nurbsPrintTrimLine(const VN_TrimStatus *status)
{
    fprintf(stderr, "\nnumber of trim curves: %d; dir: %d; ray: %d, step: %d; nSmp: %d", status->numLines,
            status->dir, status->ptSource, status->step, status->nbSmp);
    for (int i = 0; status->lines && i < status->numLines; ++i)
        vn_printTrimLine(status->lines[i], i);
}
