/*
 * Stores function curves, their keys and static values as 16-bit codes, each followed by its data,
 * with code 0 at the end. Keys are nested in a curve: code 7 is followed by as many key records as
 * the last count said, each with a closing 0 of its own. A count therefore has to precede its
 * keys. A curve is read into a new object, which is exchanged with the caller's at the end.
 */
#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/hieranim.h"

// Function curves, their keys and static values always have their codes in the file. These codes contain no sizes, so
// unknown ones are expected to have no data.

// --- keys

int vn_fkeyBinaryWrite(BinaryWriter &out, const VN_Fcvkey *key)
{
    if (!key)
        return 0;

    const auto writeFloat = [&](uint16_t code, float value) {
        out.write<uint16_t>(code);
        out.write<float>(value);
    };
    const auto writeWord = [&](uint16_t code, int16_t value) {
        out.write<uint16_t>(code);
        out.write<int16_t>(value);
    };

    writeFloat(1, key->time);
    writeFloat(2, key->value);
    writeFloat(3, key->leftSlope);
    writeFloat(4, key->rightSlope);
    writeWord(5, key->interp);
    writeWord(6, key->slopeFlags);
    if (key->keyType == VN_KEY_PATH)
        writeWord(8, key->pathPoint);
    writeWord(7, key->keyType);
    // The value -1 is left out, and the reader then keeps what VN_fkeyInitialize has set.
    if (key->spare != -1)
        writeWord(9, key->spare);
    out.write<uint16_t>(0);
    return 1;
}

// Structure keys exist since 2.65. Before, the same mark meant a propagated key.
static void readKeyType(BinaryReader &in, VN_Fcvkey *key)
{
    const int16_t type = in.next<int16_t>();
    // In older files only the mark is taken over and added to the type the key already has; the
    // other bits of the value are dropped. Version 2.65 lies above the limit and takes the value
    // as it is.
    if (double(in.version) <= 2.64918 && type & VN_KEY_STRUCTURE)
        key->keyType |= VN_KEY_PROPAGATED;
    else
        key->keyType = type;
}

int vn_fkeyBinaryRead(BinaryReader &in, VN_Fcvkey *key)
{
    // Without a key the record is read into this one, so that the stream still ends up behind it.
    VN_Fcvkey dropped = {};
    if (!key)
        key = &dropped;
    VN_fkeyInitialize(key);

    while (const uint16_t code = in.next<uint16_t>())
        switch (code) {
        case 1:
            in.read(&key->time);
            break;
        case 2:
            in.read(&key->value);
            break;
        case 3:
            in.read(&key->leftSlope);
            break;
        case 4:
            in.read(&key->rightSlope);
            break;
        case 5:
            in.read(&key->interp);
            break;
        case 6:
            in.read(&key->slopeFlags);
            break;
        case 7:
            readKeyType(in, key);
            break;
        case 8:
            in.read(&key->pathPoint);
            break;
        case 9:
            in.read(&key->spare);
            break;
        }
    return 1;
}

// --- curves

int VN_fcurveBinaryWrite(FILE *file, fcurve *curve, float version)
{
    if (!curve)
        return 0;

    BinaryWriter out{file, version};
    const auto writeWord = [&](uint16_t code, int16_t value) {
        out.write<uint16_t>(code);
        out.write<int16_t>(value);
    };

    // Up to version 2.62 the count has 16 bits and code 2, later 32 bits and code 8. As a float,
    // 2.62 is slightly less than the double 2.62, so that version still gets code 2.
    const auto writeCount = [&](int32_t count) {
        if (double(version) > 2.62) {
            out.write<uint16_t>(8);
            out.write<int32_t>(count);
        } else {
            writeWord(2, int16_t(count));
        }
    };
    const auto writeKeys = [&](const VN_Fcvkey *keys, int32_t count) {
        out.write<uint16_t>(7);
        for (int i = 0; i < count; ++i)
            vn_fkeyBinaryWrite(out, &keys[i]);
    };

    writeWord(1, int16_t(curve->type));
    // Readers that only know one list of keys use the last one.
    if (curve->nbDisplaced > 0) {
        // Each list needs its own count before it, as code 7 uses the latest one. With 5 displaced
        // and 12 other keys the file has the count 5, 5 keys, the count 12 and 12 keys.
        writeCount(curve->nbDisplaced);
        writeKeys(curve->displaced, curve->nbDisplaced);
    }
    writeCount(curve->nbKeys);
    writeWord(3, curve->preExtrap);
    writeWord(4, curve->postExtrap);
    writeWord(5, curve->flags);
    writeWord(6, curve->interp);

    writeKeys(curve->keys, curve->nbKeys);
    out.write<uint16_t>(0);
    return 1;
}

// Reads only the keys that are completely in the file.
static void readKeys(BinaryReader &in, fcurve *curve, int64_t count)
{
    // A second list replaces the first, so the caller has to pass the first one to
    // vn_fcurveAddDisplaced before this.
    free(curve->keys);
    curve->keys = nullptr;
    curve->nbKeys = 0;

    GrowingRow<VN_Fcvkey> keys{count, /*multiple=*/8};
    while (keys.count < count && !in.ended) {
        VN_Fcvkey *key = keys.next();
        if (!key)
            break;
        vn_fkeyBinaryRead(in, key);
        // The keys refer to the curve by its address, which stays the same when
        // VN_fcurveBinaryRead hands the curve over.
        key->owner = curve;
        if (in.ended)
            keys.dropLast();
    }
    curve->keys = keys.items;
    curve->nbKeys = int32_t(keys.count);
}

int VN_fcurveBinaryRead(FILE *file, fcurve **slot, void *owner)
{
    // If the caller doesn't need the curve, it is still read, to reach the next record.
    fcurve *curve = VN_fcurveAllocate(/*type=*/0, owner);
    if (!curve)
        return 1;

    BinaryReader in{file, VN_versionInput};
    // Codes 2 and 8 only note the number of keys until code 7 needs it. If neither came before, it
    // is 0 and no keys are read.
    int32_t count = 0;
    while (const uint16_t code = in.next<uint16_t>())
        switch (code) {
        case 1:
            curve->type = in.next<int16_t>();
            break;
        case 2:
            count = in.next<int16_t>();
            break;
        case 3:
            in.read(&curve->preExtrap);
            break;
        case 4:
            in.read(&curve->postExtrap);
            break;
        case 5:
            in.read(&curve->flags);
            break;
        case 6:
            in.read(&curve->interp);
            break;
        case 7:
            vn_fcurveAddDisplaced(curve, curve->keys, curve->nbKeys); // the first one of two lists
            readKeys(in, curve, count);
            break;
        case 8:
            count = in.next<int32_t>();
            break;
        }

    // Only the pointers are exchanged. Afterwards curve is the one that was in the slot, or the
    // new one if there is no slot, and that one is disposed of.
    if (slot)
        std::swap(*slot, curve);
    VN_fcurveDispose(&curve);
    return 1;
}

// --- static values

int VN_staticvalBinaryWrite(FILE *file, VN_HaStaticVal *value)
{
    BinaryWriter out{file};
    // Without a value only the closing 0 is written. Reading this gives a static value with type 0
    // and value 0, not null.
    if (value) {
        out.write<uint16_t>(1);
        out.write<int16_t>(int16_t(value->type));
        out.write<uint16_t>(2);
        out.write<float>(value->value);
    }
    out.write<uint16_t>(0);
    return 1;
}

int VN_staticvalBinaryRead(FILE *file, VN_HaStaticVal **value)
{
    // Collected in a local variable, so the record is read to its end even if there is no memory
    // for the result. The former pointer in *value is overwritten, not freed.
    VN_HaStaticVal staticValue = {};

    BinaryReader in{file};
    while (const uint16_t code = in.next<uint16_t>())
        if (code == 1)
            staticValue.type = in.next<int16_t>();
        else if (code == 2)
            in.read(&staticValue.value);

    *value = static_cast<VN_HaStaticVal *>(VN_malloc(sizeof(staticValue)));
    if (*value)
        **value = staticValue;
    return 1;
}
