// Positions in old files of cameras and lights, which may be the name of a model to follow.

#include <stdio.h>
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Head of a linked list with the newest constraint first. Each entry has the name of its target,
// as read from the file.
VN_PositionConstraint *vn_cnstrLst;

int oldpositionBinaryRead(BinaryReader &in, VN_Vector *position, void *owner, VN_PositionOwner kind)
{
    // These numbers are stored in files, so their order must not change.
    enum : uint16_t { FORM_VECTOR = 1, FORM_CURVES, FORM_MODEL, FORM_PATH, FORM_PATH_CURVES };

    const uint16_t form = in.next<uint16_t>();
    if (form == FORM_VECTOR) {
        vn_vectorBinaryRead(in, position);
    } else if (form == FORM_MODEL) {
        // The constraint precedes the name in the file.
        const int constraint = in.next<int16_t>();
        char *target = VN_stringBinaryRead(in.file);
        auto *made = static_cast<VN_PositionConstraint *>(VN_malloc(sizeof(VN_PositionConstraint)));
        // The entry takes over the name. If it can't be allocated, the name is freed and the list
        // stays as it was.
        if (made)
            *made = {owner, kind, target, constraint, vn_cnstrLst};
        else
            free(target);
        vn_cnstrLst = made ? made : vn_cnstrLst;
    } else if (form == FORM_CURVES || form == FORM_PATH || form == FORM_PATH_CURVES) {
        vn_printMessage(VN_SEVERITY_WARNING,
                        "oldpositionBinaryRead - token VN_B_POS_FCV_TOKEN - shouldn't be called anymore");
    }
    return 1;
}
