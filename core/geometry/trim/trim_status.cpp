/*
 * Makes, refills and frees the record of trim lines, whose table has vn_mostTrimLines places
 * whatever numLines says, null where unused, so that disposal can walk the whole table without the
 * count.
 */
#include "core/geometry/trim/trim_status.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/trim/composite.h"
#include "core/system/alloc.h"

VN_TrimStatus *vn_trimStatAllocate()
{
    auto *status = static_cast<VN_TrimStatus *>(VN_calloc(1, sizeof(VN_TrimStatus)));
    if (status)
        status->numLines = 1;
    return status;
}

static void disposeLines(VN_TrimStatus *status)
{
    for (int i = 0; status->lines && i < vn_mostTrimLines; ++i)
        vn_disposeTrimLine(status->lines[i]);
    free(status->lines);
    status->lines = nullptr;
}

void vn_trimStatDispose(VN_TrimStatus *status)
{
    if (!status)
        return;
    disposeLines(status);
    free(status);
}

void vn_trimLineAllocate(VN_TrimStatus *status)
{
    disposeLines(status);
    const int wanted = std::clamp(status->numLines, 0, vn_mostTrimLines);
    status->lines = static_cast<VN_trimLine **>(VN_calloc(vn_mostTrimLines, sizeof(VN_trimLine *)));
    // numLines goes up after a line exists: with 3 wanted and no memory for the third, it stays at
    // 2, the number of lines made.
    for (status->numLines = 0; status->lines && status->numLines < wanted; ++status->numLines) {
        VN_trimLine *&line = status->lines[status->numLines];
        line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
        if (!line)
            return;
    }
}
