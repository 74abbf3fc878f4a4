/*
 * Shows the free space of a disk in a dialog's item.
 */
#include "core/editors/db_dialog.h"

#include <stdio.h>

#include "core/system/process.h"
#include "core/ui/dialog.h"

float vn_dbMShowSpaceLeft(const char *path, __VN_Dialog *dialog, int item)
{
    const int64_t kilobytes = VN_diskSpaceLeft(path);
    if (kilobytes < 0) {
        VN_setItemTitle(dialog, item, "unknown");
        return 0;
    }
    const float megabytes = float(kilobytes) * 0.001f;
    char text[64];
    // From a million on, %g would switch to an exponent, such as "1.5e+06 Meg."
    snprintf(text, sizeof text, megabytes < 1e6f ? "%g Meg." : "%.0f Meg.", double(megabytes));
    VN_setItemTitle(dialog, item, text);
    return megabytes;
}
