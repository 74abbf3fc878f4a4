/*
 * Reads and writes vectors, and values that may be animated. A vector is stored bare, while a
 * value or position starts with a 16-bit form that tells whether numbers or curves follow. Readers
 * accept null for a number that the caller doesn't want.
 */
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/records.h"

enum Form : uint16_t { FORM_NUMBERS = 1, FORM_CURVES };

template <class T>
static int readOrDrop(BinaryReader &in, T *value)
{
    // Even an unwanted value has to be read, or the next read would start in the middle of it.
    T dropped;
    in.read(value ? value : &dropped);
    return value != nullptr;
}

template <class T>
static bool writeIfThere(BinaryWriter &out, const T *value)
{
    if (!value)
        return false;
    out.write<T>(*value);
    return true;
}

int vn_vectorBinaryRead(BinaryReader &in, VN_Vector *vector)
{
    return readOrDrop(in, vector);
}

int vn_vectorBinaryWrite(BinaryWriter &out, const VN_Vector *vector)
{
    return writeIfThere(out, vector);
}

int vn_hvectorBinaryRead(BinaryReader &in, VN_Hvector *vector)
{
    return readOrDrop(in, vector);
}

int hvectorBinaryWrite(BinaryWriter &out, const VN_Hvector *vector)
{
    return writeIfThere(out, vector);
}

// True: numbers follow. Forms of later versions are skipped.
static bool numbersFollow(BinaryReader &in)
{
    const uint16_t form = in.next<uint16_t>();
    // The unknown form is passed on to the skipping function, and the caller then leaves its
    // values unchanged.
    if (form != FORM_NUMBERS && form != FORM_CURVES)
        vn_fileSkipField(in.file, form);
    return form == FORM_NUMBERS;
}

int vn_valueBinaryRead(BinaryReader &in, float *value)
{
    // Curves aren't read here: the value keeps what it had, and the stream stands at the first
    // curve.
    if (numbersFollow(in))
        readOrDrop(in, value);
    return 1;
}

int vn_valueBinaryWrite(BinaryWriter &out, float value, fcurve *curve)
{
    // A curve replaces the number, so value isn't stored along with it.
    out.write<uint16_t>(curve ? FORM_CURVES : FORM_NUMBERS);
    if (curve)
        VN_fcurveBinaryWrite(out.file, curve);
    else
        out.write<float>(value);
    return 1;
}

int vn_value3BinaryRead(BinaryReader &in, float *a, float *b, float *c)
{
    if (numbersFollow(in))
        for (float *value : {a, b, c})
            readOrDrop(in, value);
    return 1;
}

int vn_value3BinaryWrite(BinaryWriter &out, float a, float b, float c, fcurve *ca, fcurve *cb, fcurve *cc)
{
    // ca alone chooses the form for all three. Without it the numbers are written, even if cb or
    // cc is given.
    out.write<uint16_t>(ca ? FORM_CURVES : FORM_NUMBERS);
    if (ca)
        for (fcurve *curve : {ca, cb, cc})
            VN_fcurveBinaryWrite(out.file, curve);
    else
        for (const float value : {a, b, c})
            out.write<float>(value);
    return 1;
}

int vn_positionBinaryRead(BinaryReader &in, VN_Vector *position)
{
    if (numbersFollow(in))
        readOrDrop(in, position);
    return 1;
}

int vn_positionBinaryWrite(BinaryWriter &out, const VN_Vector *position)
{
    // Positions are written only as numbers, and position must not be null.
    out.write<uint16_t>(FORM_NUMBERS);
    out.write<VN_Vector>(*position);
    return 1;
}
