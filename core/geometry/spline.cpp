/*
 * Manages a spline's record and its key array, and keeps what depends on the curve in step with
 * edits. Inserting, moving or deleting keys ends in VN_splineTouch, which places the phantom keys,
 * drops the length table and then tells the curve's followers. While `path` is 1, the followers
 * also hear of each key that comes or goes, by its path number. No capacity is stored: allocation
 * and insertion share the rule that the array has room for a multiple of 16 keys.
 */
#include "core/geometry/spline.h"

#include <algorithm>
#include <atomic>
#include <stdlib.h>
#include <string.h>

#include "core/geometry/curve_followers.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/point_numbers.h"
#include "core/system/alloc.h"

// An entry's index is used as its VN_SplineType, so the order here must match that enum.
const char *const VN_splName[4] = {"LINEAR", "BEZIER", "BSPLINE", "CARDINAL"};

VN_SplineType vn_splineGetType(const char *text)
{
    for (int type = VN_SPLINETYPE_LINEAR; type < VN_SPLINETYPE_CARDINAL; ++type)
        if (!strcmp(text, VN_splName[type]))
            return VN_SplineType(type);
    return VN_SPLINETYPE_CARDINAL;
}

// ---- The record

VN_Spline *VN_splineAllocate()
{
    // Atomic, so that threads which make splines at the same time draw different numbers. The
    // first name is "spl1".
    static std::atomic<int16_t> made = 0;

    VN_Spline *spline = static_cast<VN_Spline *>(VN_malloc(sizeof(VN_Spline)));
    if (!spline)
        return nullptr;

    // This overwrites the whole record, pointers included, so the name can only be set afterwards.
    VN_splineInit(spline);

    char name[16];
    snprintf(name, sizeof(name), "spl%d", int(++made));
    spline->name = strdup(name);
    return spline;
}

void VN_splineInit(VN_Spline *spline)
{
    *spline = {};
    spline->flags = VN_SPLINE_CHANGED;
    spline->step = 10;
    spline->defConstraint = VN_HANDLES_SYMMETRIC;
    spline->defSegment = VN_SEGMENT_CURVED;
    for (int i = 0; i < 4; ++i)
        spline->matrix[i][i] = 1.0f;
}

VN_Spline *VN_splineCopy(VN_Spline *spline)
{
    VN_Spline *copy = spline ? VN_splineAllocate() : nullptr;
    if (!copy)
        return nullptr;

    VN_splineTransfer(spline, copy);
    // Without memory for the keys, VN_splineTransfer leaves 0 keys in the copy, so the counts
    // differ. An empty source gives 0 on both sides, and its empty copy is kept.
    if (copy->nbKey != spline->nbKey)
        VN_splineDispose(&copy);
    return copy;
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

    // The followers are told first, while the record and its keys still exist.
    vn_curveFollowers.disposing(*spline);
    vn_splineRelease(*spline);
    free(*spline);
    *spline = nullptr;
}

VN_SplineKey *VN_splineKeyAllocate(int count)
{
    if (count <= 0)
        return nullptr;
    // Rounds up: 16 keys get room for 16, 17 keys for 32. VN_splineAddPoint relies on this, since
    // it asks for more room only at a multiple of 16.
    return static_cast<VN_SplineKey *>(VN_calloc((size_t(count) + 15) / 16 * 16, sizeof(VN_SplineKey)));
}

void VN_splineTransfer(VN_Spline *from, VN_Spline *to)
{
    // `path`, the name, the flags and the defaults for new keys aren't copied, so VN_splineCopy
    // returns a curve whose `path` is 0.
    to->closed = from->closed;
    to->phantom = from->phantom;
    to->step = from->step;
    to->type = from->type;
    to->tension = from->tension;
    memcpy(to->matrix, from->matrix, sizeof(to->matrix));

    to->keys = VN_splineKeyAllocate(from->nbKey);
    to->nbKey = to->keys ? from->nbKey : 0;
    std::copy_n(from->keys, to->nbKey, to->keys);

    // The lengths belong to the former keys.
    free(to->lengths);
    to->lengths = nullptr;
}

void VN_splineTransferPoints(VN_Spline *from, VN_Spline *to)
{
    for (int i = 0; i < from->nbKey; ++i) {
        to->keys[i].inHandle = from->keys[i].inHandle;
        to->keys[i].position = from->keys[i].position;
        to->keys[i].outHandle = from->keys[i].outHandle;
    }
}

// ---- Keys

// Path keys are numbered without the first phantom key.
static int pathPoint(const VN_Spline *spline, int key)
{
    // Counts as 1 in the subtraction: key 3 of a b-spline is path key 2, but key 3 of a linear
    // curve stays 3. Keys 0 and 1 of a b-spline both give 0.
    const bool hasOuterKeys = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    return std::max(key - hasOuterKeys, 0);
}

static void renumber(int key, int newKey)
{
    // The table is indexed by the number a key had before the edit; -1 marks a deleted key.
    if (VN_gblIndex)
        VN_gblIndex[key] = newKey;
}

VN_SplineKey *VN_splineAddPoint(VN_Spline *spline, int index, const VN_Vector *point)
{
    // `point` may lie in the key array itself.
    const VN_Vector position = *point;

    if (!spline->keys)
        spline->nbKey = 0;
    // The array is full, or there is none yet. With 16 keys the room grows to 32; with 17 to 31
    // there is still a free place.
    if (spline->nbKey % 16 == 0) {
        void *keys = VN_realloc(spline->keys, (size_t(spline->nbKey) + 16) * sizeof(VN_SplineKey));
        if (!keys)
            return nullptr;
        spline->keys = static_cast<VN_SplineKey *>(keys);
    }

    index = std::clamp(index, 0, spline->nbKey);
    // Runs from the top down, so that each key is copied before its place is overwritten.
    for (int i = spline->nbKey; i > index; --i) {
        spline->keys[i] = spline->keys[i - 1];
        renumber(i - 1, i);
    }

    spline->keys[index] = {.inHandle = position,
                           .position = position,
                           .outHandle = position,
                           .constraint = int16_t(spline->defConstraint),
                           .segment = int16_t(spline->defSegment),
                           .flags = 0};

    if (spline->path == 1)
        vn_curveFollowers.pointAdded(spline, pathPoint(spline, index));
    ++spline->nbKey;
    VN_splineTouch(spline);
    return &spline->keys[index];
}

void VN_splineChangePoint(VN_Spline *spline, int index, const VN_Vector *point)
{
    if (index < 0 || index >= spline->nbKey)
        return;

    const bool isEnd = index == 0 || index == spline->nbKey - 1;
    // The end keys of an open phantom curve are left alone, and VN_splineTouch places them again.
    if (!(spline->phantom && !spline->closed && isEnd)) {
        VN_SplineKey &key = spline->keys[index];
        key.inHandle = key.position = key.outHandle = *point;
    }
    VN_splineTouch(spline);
}

int VN_splineDeletePoint(VN_Spline *spline, int index)
{
    if (index < 0 || index >= spline->nbKey)
        return 0;

    // Reported while the key is still in the array and counted.
    if (spline->path == 1)
        vn_curveFollowers.pointDeleted(spline, pathPoint(spline, index));

    --spline->nbKey;
    renumber(index, /*newKey=*/-1);
    for (int i = index; i < spline->nbKey; ++i) {
        spline->keys[i] = spline->keys[i + 1];
        renumber(i + 1, i);
    }
    VN_splineTouch(spline);
    return 1;
}

int VN_splineDeleteSelection(VN_Spline *spline)
{
    int kept = 0;
    for (int i = 0; i < spline->nbKey; ++i) {
        if (spline->keys[i].flags & VN_POINT_TAGGED) {
            renumber(i, /*newKey=*/-1);
            // Uses `kept`, not `i`, since the followers have already closed the gaps of earlier
            // deletions. With keys 1 and 3 tagged, a linear curve reports 1 and then 2.
            if (spline->path == 1)
                vn_curveFollowers.pointDeleted(spline, pathPoint(spline, kept));
            continue;
        }
        renumber(i, kept);
        spline->keys[kept++] = spline->keys[i];
    }
    if (kept == spline->nbKey)
        return 0;

    spline->nbKey = kept;
    VN_splineTouch(spline);
    return 1;
}

// ---- What follows an edit

void VN_splineTouch(VN_Spline *spline)
{
    // The phantom keys come first, so that the followers find the final shape of the curve.
    VN_splineSetDummy(spline);
    spline->flags |= VN_SPLINE_CHANGED;
    free(spline->lengths);
    spline->lengths = nullptr;
    vn_curveFollowers.touched(spline);
    if (spline->path == 1)
        vn_curveFollowers.pathChanged(spline, /*curve=*/nullptr);
}
