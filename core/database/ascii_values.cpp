/*
 * Reads and writes positions and numbers in text files of settings, where a plain number may be
 * replaced by a function curve and a fixed position by a constraint. The readers share the current
 * word, vn_token: each one decides by it which form follows, consumes that form and leaves the
 * word behind it current, so calls can be chained without reading ahead. The writers keep no state
 * and produce the STATIC and CONSTRAINT forms that the position reader recognises.
 */
#include "core/database/ascii_values.h"

#include <initializer_list>
#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

int vn_newpositionAsciiRead(FILE *file, VN_Vector *position, fcurve **, __VN_Model **, void *, VN_GrafType,
                            fcurve **, fcurve **, fcurve **)
{
    if (!vn_inToken(file))
        return 0;

    if (vn_isToken("CONSTRAINT")) {
        // The type and the name are read only to get past them. `position` keeps its old value, so
        // the caller should set a default first.
        vn_inSvalueNa(file);
        free(vn_stringAsciiRead(file));
    } else if (vn_isToken("STATIC")) {
        vn_vectorAsciiRead(file, position);
    } else {
        vn_printMessage(VN_SEVERITY_ERROR, "PositionAsciiRead: error, unknown token '%s'.", vn_token);
    }

    // The result is ignored, because the end of the file behind a complete position is no failure.
    vn_inToken(file);
    return 1;
}

int vn_positionAsciiWrite(FILE *file, const VN_Vector *position, fcurve *, __VN_Model *, void *constraint,
                          VN_GrafType type, fcurve *, fcurve *, fcurve *)
{
    if (constraint) {
        fprintf(file, "CONSTRAINT %d 'NO_NAME' ", static_cast<int>(type));
    } else {
        fputs("STATIC ", file);
        VN_vectorAsciiWrite(file, position);
    }
    return 1;
}

int VN_valueAsciiWrite(FILE *file, float value, const fcurve *curve)
{
    if (!curve)
        vn_writeFloat(file, value);
    return 1;
}

int VN_value3AsciiWrite(FILE *file, float a, float b, float c, const fcurve *, const fcurve *, const fcurve *)
{
    vn_writeFloat(file, a);
    vn_writeFloat(file, b);
    vn_writeFloat(file, c);
    return 1;
}

int vn_valueAsciiRead(FILE *file, float *value, fcurve **slot, void *owner, int readFirst)
{
    // With readFirst 0 the caller has already looked at the word, and reading another would lose
    // the value.
    if (readFirst && !vn_inToken(file))
        return 0;
    if (vn_isToken("CURVE_TYPE"))
        return vn_fcurveAsciiRead(file, slot, owner);

    if (value)
        *value = vn_finite(vn_textToFloat(vn_token));
    vn_inToken(file);
    return 1;
}

int vn_value3AsciiRead(FILE *file, float *a, float *b, float *c, fcurve **slotA, fcurve **slotB,
                       fcurve **slotC, void *owner)
{
    if (!vn_inToken(file))
        return 0;

    if (vn_isToken("CURVE_TYPE")) {
        int isRead = 0;
        for (fcurve **slot : {slotA, slotB, slotC}) {
            // The file has fewer than three curves: the following words belong to the next value.
            if (!vn_isToken("CURVE_TYPE"))
                break;
            // One curve that was read is enough for the result 1, and a failed one does not stop
            // the loop.
            isRead |= vn_fcurveAsciiRead(file, slot, owner);
        }
        return isRead;
    }

    float *const values[3] = {a, b, c};
    float number = vn_finite(vn_textToFloat(vn_token));
    for (int i = 0; i < 3; ++i) {
        // The first number is the current word, and only the second and third are fetched. If one
        // is missing, the components from there on keep their old values and the result is still
        // 1.
        if (i > 0 && !vn_inFvalue(file, &number))
            return 1;
        // A null destination skips its component, but the number has been consumed, so the others
        // stay in step.
        if (values[i])
            *values[i] = number;
    }
    vn_inToken(file);
    return 1;
}
