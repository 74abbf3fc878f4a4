/*
 * Reads and writes patches as records of numbered fields. One switch template transfers the plain
 * settings in both directions, while the grid of points and the flags of the points are handled by
 * the reader and writer themselves. The flags have no count of their own: their number follows
 * from the grid, which therefore has to come first. After the last field, the reader raises step
 * counts that are too low and updates the matrix of the patch.
 */
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/geometry/patch.h"

// Any number except 0 means closed.
static bool storedSwitch(RecordReader &in, int16_t &value)
{
    // A stored 5 becomes 1, for example.
    value = in.next<int16_t>() != 0;
    return true;
}

// Overload for writing, which lets settingField use the same call in both directions. The value is
// written as it is.
static bool storedSwitch(RecordWriter &out, int16_t value)
{
    return stored<int16_t>(out, value);
}

template <class Io>
static bool settingField(Io &io, int code, VN_Patch *patch)
{
    // Codes 3 and 25, the points and their flags, are missing here because the callers handle
    // them. For these and unknown codes the result is false.
    switch (code) {
    case 1:
        return stored<int16_t>(io, patch->uType);
    case 2:
        return stored<int16_t>(io, patch->vType);
    case 4:
        return storedSwitch(io, patch->uClosed);
    case 5:
        return storedSwitch(io, patch->vClosed);
    case 6:
        return stored<float>(io, patch->uTension);
    case 7:
        return stored<float>(io, patch->vTension);
    case 8:
        // Steps and curves are 32-bit numbers in memory but have 16 bits in the file.
        return stored<int16_t>(io, patch->uStep);
    case 9:
        return stored<int16_t>(io, patch->vStep);
    case 10:
        return stored<int16_t>(io, patch->uCurve);
    case 11:
        return stored<int16_t>(io, patch->vCurve);
    case 12:
        return stored<int16_t>(io, patch->capUStart);
    case 13:
        return stored<int16_t>(io, patch->capUEnd);
    case 14:
        return stored<int16_t>(io, patch->capVStart);
    case 15:
        return stored<int16_t>(io, patch->capVEnd);
    case 16:
        return stored<int16_t>(io, patch->hiddenLineFlag);
    case 17:
        return stored<int16_t>(io, patch->approxMethod);
    case 18:
        return stored<int16_t>(io, patch->approxView);
    case 19:
        return stored<float>(io, patch->approxLength);
    case 20:
        return stored<float>(io, patch->approxDistance);
    case 21:
        return stored<float>(io, patch->approxAngle);
    case 22:
        return stored<int16_t>(io, patch->approxMin);
    case 23:
        return stored<int16_t>(io, patch->approxMax);
    case 24:
        return stored<int16_t>(io, patch->approxMinMax);
    }
    return false;
}

static constexpr size_t pointBytes = 12; // x, y and z as floats

static int64_t pointCount(const VN_Patch *patch)
{
    // Widened before the multiplication, so that the product is computed in 64 bits.
    return int64_t(patch->uNbPoints) * patch->vNbPoints;
}

static void readPoints(RecordReader &in, VN_Patch *patch)
{
    // Negative counts are taken as 0, which gives an empty patch.
    const int64_t u = std::max<int16_t>(in.next<int16_t>(), 0), v = std::max<int16_t>(in.next<int16_t>(), 0);

    GrowingRow<VN_Hvector> points{u * v};
    eachRow(in, u * v, pointBytes, [&](const unsigned char *cursor, int64_t) {
        if (VN_Hvector *point = points.next()) {
            const float x = readNumber<float>(cursor), y = readNumber<float>(cursor),
                        z = readNumber<float>(cursor);
            *point = {x, y, z, 1.0f};
        }
    });

    // If the file was cut, only complete rows are used.
    const int rows = v > 0 ? int(points.count / v) : 0;
    free(patch->points);
    free(patch->pointFlags);
    patch->points = points.items;
    // Here a row has v points, unlike in NURBS surfaces. If 10 points of a 4 by 4 grid were read,
    // uNbPoints becomes 2 and vNbPoints stays 4.
    patch->uNbPoints = rows;
    patch->vNbPoints = rows > 0 ? int(v) : 0;
    // Must follow the new counts, which pointCount uses. The flags start as 0 and remain so if the
    // record has no field 25.
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(pointCount(patch), sizeof(uint16_t)));
}

VN_Patch *vn_patchBinaryRead(RecordReader &in)
{
    VN_Patch *patch = VN_patchAllocate();
    if (!patch)
        return nullptr;

    // Field 25 fills the array that field 3 has allocated; without an array, no flags are read.
    // Codes that settingField doesn't know are skipped by their length.
    eachField(in, RECORD_PATCH, [&](int code) {
        if (code == 3)
            readPoints(in, patch);
        else if (code == 25)
            in.read(patch->pointFlags, patch->pointFlags ? pointCount(patch) : 0);
        else
            return settingField(in, code, patch) || skipWithLength(in, code);
        return true;
    });

    // Files may contain 0 or negative numbers here; at least 1 is kept.
    for (int32_t *count : {&patch->uStep, &patch->vStep, &patch->uCurve, &patch->vCurve})
        *count = std::max(*count, 1);
    VN_patchUpdateMatrix(patch);
    return patch;
}

int vn_patchBinaryWrite(RecordWriter &out, VN_Patch *patch)
{
    eachField(out, RECORD_PATCH, [&](int code) {
        if (code == 3) {
            stored<int16_t>(out, patch->uNbPoints);
            stored<int16_t>(out, patch->vNbPoints);
            // The fourth coordinate isn't stored, and the reader sets it to 1.
            eachRow(out, pointCount(patch), pointBytes, [&](unsigned char *cursor, int64_t i) {
                writeNumber<float>(cursor, patch->points[i].x);
                writeNumber<float>(cursor, patch->points[i].y);
                writeNumber<float>(cursor, patch->points[i].z);
            });
        } else if (code == 25) {
            out.write(patch->pointFlags, pointCount(patch));
        } else {
            settingField(out, code, patch);
        }
    });
    return 1;
}
