/*
 * Copies, snapshots, pastes, compares and prints curves. A snapshot is owned by its curve through
 * `aux`: VN_fcvSnapshot makes it, VN_fcvSwapWithAux exchanges it with the curve, and
 * VN_fcurveTransfer can restore from it. The last two swap whole structs, so owned pointers have
 * to be cleared or handed back one by one, and the `owner` of each key set again. Displaced keys
 * stay with the curve and don't go into its snapshot.
 */
#include "core/anim/fcurve.h"

#include <algorithm>
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <utility>
#include <vector>

static void exchangeDisplaced(fcurve &a, fcurve &b)
{
    std::swap(a.displaced, b.displaced);
    std::swap(a.nbDisplaced, b.nbDisplaced);
}

void VN_fcurveTransfer(const fcurve *from, fcurve *to)
{
    if (from && from != to) {
        // Makes the copy apart from the destination, which stays as it is if there is no memory for the keys.
        fcurve copy = *from;
        copy.keys = nullptr;
        // Tells whether the destination is already counted as changed, so the value of the source
        // would upset the count.
        copy.changed = to->changed;
        copy.aux = nullptr;
        copy.heldPosition = nullptr;
        copy.displaced = nullptr;
        copy.nbDisplaced = 0;
        if (!vn_fcurveSetKeys(&copy, from->keys, from->nbKeys))
            return;
        if (to->aux == from) { // when a snapshot is restored it is kept, and has no displaced keys
            std::swap(copy.aux, to->aux);
            exchangeDisplaced(copy, *to);
        } else if (!vn_fcurveAddDisplaced(&copy, from->displaced, from->nbDisplaced)) {
            free(copy.keys);
            return;
        }

        std::swap(*to, copy);
        // The keys were set up for the local `copy`, which now holds the former contents of `to`
        // and frees them below.
        for (int i = 0; i < to->nbKeys; ++i)
            to->keys[i].owner = to;
        free(copy.keys);
        free(copy.displaced);
        VN_fcurveDispose(&copy.aux);
        vn_fcurveSetChanged(to);
    }
}

void VN_fcvSnapshot(fcurve *fcv)
{
    if (!fcv)
        return;

    fcurve *copy = VN_fcurveAllocate(fcv->type, fcv->owner);
    if (!copy || !vn_fcurveSetKeys(copy, fcv->keys, fcv->nbKeys)) {
        VN_fcurveDispose(&copy);
        return;
    }

    copy->preExtrap = fcv->preExtrap;
    copy->postExtrap = fcv->postExtrap;
    copy->interp = fcv->interp;
    memcpy(copy->name, fcv->name, sizeof(copy->name));
    // The former snapshot is freed only now, so that it survives a lack of memory.
    VN_fcurveDispose(&fcv->aux);
    fcv->aux = copy;
}

void VN_fcvFreeze(fcurve *fcv)
{
    if (fcv)
        VN_fcurveDispose(&fcv->aux);
}

void VN_fcvSwapWithAux(fcurve *fcv)
{
    if (!fcv || !fcv->aux)
        return;

    fcurve *aux = fcv->aux;
    std::swap(*fcv, *aux);
    // The swap has left `aux->aux` pointing to `aux` itself, so both links are set anew. The
    // displaced keys went along too and are handed back.
    fcv->aux = aux;
    aux->aux = nullptr;
    exchangeDisplaced(*fcv, *aux);
    for (fcurve *curve : {fcv, aux})
        for (int i = 0; i < curve->nbKeys; ++i)
            curve->keys[i].owner = curve;
}

int VN_fcvSimplePasteInsert(const fcurve *from, fcurve *to, float start, float end)
{
    if (!from || !to)
        return 0;

    const float length = from->rangeEnd - from->rangeStart;
    // Copied first because `from` may be `to`, whose keys change below.
    const std::vector<VN_Fcvkey> keys(from->keys, from->keys + from->nbKeys);

    float scale = 1.0f;
    if (end - start < 0.0001) {
        if (const VN_Fcvkey *last = vn_fcurveLastKey(to))
            VN_fcvMoveKeyTime(to, start, last->time, length, VN_ALL_KEYS);
    } else {
        // A source range of 0 to 2 pasted on 10 to 14 gives scale 2, so a key at 1.5 lands at 13.
        // If the source has no length, all keys land on `start` instead of a division by 0.
        scale = length < 0.00001 ? 0.0f : (end - start) / length;
        VN_fcurveRemoveKeyBetweenTimes(to, /*start=*/0, start, end, VN_ALL_KEYS);
    }

    for (const VN_Fcvkey &key : keys) {
        VN_Fcvkey *entered = VN_fkeyCopy(&key);
        if (!entered)
            return 0;
        entered->time = key.time * scale + start;
        VN_fcurveAddKeyAfter(to, entered);
    }
    return 1;
}

int VN_fcvEqual(const fcurve *a, const fcurve *b)
{
    // Null counts as a curve without keys, so it equals an empty one.
    const int count = a ? a->nbKeys : 0;
    if (count != (b ? b->nbKeys : 0))
        return 0;

    const auto near = [](float x, float y) { return fabsf(x - y) <= 0.0001; };
    for (int i = 0; i < count; ++i) {
        const VN_Fcvkey &k = a->keys[i], &l = b->keys[i];
        if (!near(k.time, l.time) || !near(k.value, l.value) || !near(k.leftSlope, l.leftSlope) ||
            !near(k.rightSlope, l.rightSlope))
            return 0;
    }
    return 1;
}

void printKeys(const fcurve *fcv)
{
    // Shows only the low 32 bits of the address. The indexes below count from 0, while
    // VN_fcurveKey counts from 1.
    printf("fcurve ptr %x, size %d\n", unsigned(reinterpret_cast<uintptr_t>(fcv)), fcv->nbKeys);
    for (int i = 0; i < fcv->nbKeys; ++i) {
        const VN_Fcvkey &key = fcv->keys[i];
        printf("  %d - t:%g(%g) val:%g  left:%g  right: %g\n", i, double(key.time),
               double(VN_secAsFrame(key.time)), double(key.value), double(key.leftSlope),
               double(key.rightSlope));
    }
}
