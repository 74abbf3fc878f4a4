/*
 * Counts down a fixed allowance: the piece that crosses it is passed on in part, and each later
 * piece yields 0.
 */
#include "core/mrTrans/tracer_run/text_limit.h"

#include <algorithm>

#include "core/system/errors.h"
#include "core/system/status.h"

size_t vn_TracerTextLimit::count(size_t size)
{
    const int64_t passed = std::min(int64_t(size), remaining);
    remaining -= passed;
    return size_t(passed);
}

void vn_TracerTextLimit::tell()
{
    VN_statusDisplayMessage("The ray tracer prints too much: the rest isn't shown.", VN_SEVERITY_WARNING);
}
