/*
 * Holds one process-wide flag, zero at the start, and its reader.
 */
#include "core/system/process.h"

int32_t vn_emergencySavingNow = 0;

int VN_emergencySaving()
{
    return vn_emergencySavingNow;
}
