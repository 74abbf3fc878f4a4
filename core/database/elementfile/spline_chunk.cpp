/*
 * Reads and writes splines as records whose field 7 contains the keys, each a record of its own
 * kind. keyField and settingField describe the fields for both directions, while the keys need
 * separate code, since reading has to build their array. After reading, the spline is brought into
 * a usable state: old bezier points are converted, then the step is corrected, and only then are
 * matrix and phantom keys updated.
 */
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/geometry/spline.h"

template <class Io>
static bool keyField(Io &io, int code, VN_SplineKey &key)
{
    switch (code) {
    case 1:
        return stored<VN_Vector>(io, key.inHandle);
    case 2:
        return stored<VN_Vector>(io, key.position);
    case 3:
        return stored<VN_Vector>(io, key.outHandle);
    case 4:
        return stored<int16_t>(io, key.constraint);
    case 5:
        return stored<int16_t>(io, key.segment);
    case 6:
        return stored<uint16_t>(io, key.flags);
    }
    return false;
}

template <class Io>
static bool settingField(Io &io, int code, VN_Spline *spline)
{
    switch (code) {
    case 1:
        return stored<int16_t>(io, spline->type);
    case 3:
        return stored<int16_t>(io, spline->closed);
    case 4:
        return stored<float>(io, spline->tension);
    case 5:
        return stored<int16_t>(io, spline->step);
    case 6:
        return stored<int16_t>(io, spline->phantom);
    case 8:
        return storedText(io, spline->name);
    }
    return false;
}

template <class ReadKey>
static void readKeys(RecordReader &in, VN_Spline *spline, ReadKey readKey)
{
    // A negative count gives no keys, because the loop doesn't start.
    const int count = in.next<int16_t>();

    GrowingRow<VN_SplineKey> keys{count, /*multiple=*/16}; // as VN_splineKeyAllocate does
    while (keys.count < count) {
        VN_SplineKey *key = keys.next();
        if (!key)
            break;
        if (!readKey(*key)) {
            // The file ended within this key, so only complete keys remain.
            keys.dropLast();
            break;
        }
    }

    // The spline may already have keys, for example if the field occurs twice in a record.
    free(spline->keys);
    spline->keys = keys.items;
    spline->nbKey = int32_t(keys.count);
}

VN_Spline *vn_splineBinaryRead(RecordReader &in)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    bool positionsOnly = false;
    eachField(in, RECORD_SPLINE, [&](int code) {
        if (code == 7) {
            readKeys(in, spline, [&](VN_SplineKey &key) {
                return eachField(in, RECORD_SPLINE_KEY, [&](int field) { return keyField(in, field, key); });
            });
        } else if (code == 2) {
            // Field 2 occurs only in reading: splineFields doesn't list it. Its keys are bare
            // positions without codes or handles.
            positionsOnly = true;
            readKeys(in, spline, [&](VN_SplineKey &key) { return in.read(&key.position); });
        } else {
            return settingField(in, code, spline);
        }
        return true;
    });

    // Old files contain the handles of a bezier curve as points between its keys.
    if (positionsOnly && spline->type == VN_SPLINETYPE_BEZIER)
        if (VN_Spline *shrunk = VN_bezierShrink(spline)) {
            // The new spline takes over the name; what it had before goes away with the old
            // spline.
            std::swap(shrunk->name, spline->name);
            VN_splineDispose(&spline);
            spline = shrunk;
        }

    if (spline->step < 1)
        spline->step = 1;
    VN_splineUpdateMatrix(spline);
    if (spline->phantom)
        VN_allDummy(spline);
    return spline;
}

int vn_splineBinaryWrite(RecordWriter &out, VN_Spline *spline)
{
    eachField(out, RECORD_SPLINE, [&](int code) {
        if (code != 7)
            return settingField(out, code, spline);

        // More than 32767 keys don't fit: 40000 would become -25536, which sets out.refused, so
        // that the file isn't kept.
        stored<int16_t>(out, spline->nbKey);
        for (int i = 0; i < spline->nbKey; ++i)
            eachField(out, RECORD_SPLINE_KEY,
                      [&](int field) { return keyField(out, field, spline->keys[i]); });
        return true;
    });
    return 1;
}
