// A record of an animation or structure key file. It contains pairs of a code and a number, followed by a function
// curve or a static value.

#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/database/elementfile.h"
#include "core/database/hieranim.h"
#include "core/system/binary_file.h"
#include "core/system/read_file.h"
#include "core/system/tokens.h"

enum : uint16_t {
    codeEnd = 0,
    codeElement = 1, // number in the file's list of elements
    codeOldName = 2,
    codeOldNumber = 3,
    codeKind = 4,
    codeRelation = 5,
    codeOccurrence = 6, // index among the relations with this id
    codeActive = 7,
    codeEndOfStream = 99 // comes after the last record
};

int VN_elemdictWriteAnimation(FILE *file, void *data, int elem, int kind, int relId, int occurrence,
                              int active)
{
    BinaryWriter out{file, VN_versionOutput};
    auto writePair = [&](uint16_t code, int value) {
        out.write<uint16_t>(code);
        out.write<int16_t>(int16_t(value));
    };

    writePair(codeElement, elem);
    writePair(codeKind, kind);
    if (relId >= 0) {
        writePair(codeRelation, relId);
        writePair(codeOccurrence, occurrence);
    }
    writePair(codeActive, active);
    out.write<uint16_t>(codeEnd);

    return kind == VN_HIERITEM_STATIC_VALUE
               ? VN_staticvalBinaryWrite(file, static_cast<VN_HaStaticVal *>(data))
               : VN_fcurveBinaryWrite(file, static_cast<fcurve *>(data));
}

// The file may end between two records. If it ended within a record, vn_fileWasCut stays set.
static bool isEnd(FILE *file)
{
    if (feof(file))
        return true;
    const int next = getc(file);
    if (next == EOF)
        clearerr(file);
    else
        ungetc(next, file);
    return next == EOF;
}

int VN_elemdictReadAnimation(const char *, FILE *file, void **data, int *kind, int *elem, int *relId,
                             int *occurrence, int toDegrees, int *active)
{
    *data = nullptr;
    *kind = VN_HIERITEM_CURVE;
    *active = 1;
    *relId = -1;
    if (isEnd(file))
        return 0;

    BinaryReader in{file};
    bool hasElement = false;
    uint16_t code;
    while ((code = in.next<uint16_t>()) != codeEnd && code != codeEndOfStream) // 0 also if the file ends
        if (code == codeOldName)
            free(VN_stringBinaryRead(file));
        else if (code == codeOldNumber)
            in.next<int16_t>();
        else if (code == codeElement) {
            *elem = in.next<int16_t>();
            hasElement = true;
        } else if (code == codeKind)
            *kind = in.next<int16_t>();
        else if (code == codeRelation)
            *relId = in.next<int16_t>();
        else if (code == codeOccurrence)
            *occurrence = in.next<int16_t>();
        else if (code == codeActive)
            *active = in.next<int16_t>();
    if (!hasElement || in.ended) {
        vn_fileWasCut |= code != codeEndOfStream;
        return 0;
    }

    if (*kind == VN_HIERITEM_CURVE) {
        fcurve *curve = nullptr;
        const int read = VN_fcurveBinaryRead(file, &curve, nullptr);
        if (curve && toDegrees)
            VN_fcvConvertAngleUnitToDegree(curve);
        *data = curve;
        return read;
    }
    if (*kind == VN_HIERITEM_STATIC_VALUE) {
        VN_HaStaticVal *value = nullptr;
        const int read = VN_staticvalBinaryRead(file, &value);
        *data = value;
        return read;
    }
    return 1;
}
