/*
 * Keeps a set of check bits and one error filter in file-wide variables, and opens the stream that
 * dumps go to. The environment can add bits at the start and callers switch them later, both
 * through the same small helpers.
 */
#include <stdlib.h>

#include "core/system/errors.h"
#include "sceneapi/types.h"

static uint32_t checks;
static QLN_ErrorFilter clientFilter;

// With several bits asked for, one that is set is enough: if checks is 5, bits 6 gives 1 and bits
// 2 gives 0.
int qln_verifyFlagGet(int bits)
{
    return (checks & uint32_t(bits)) != 0;
}

void qln_verifyFlagSet(int bits)
{
    checks |= uint32_t(bits);
}

void qln_verifyFlagClear(int bits)
{
    checks &= ~uint32_t(bits);
}

void QLN_verifyFlagInitialize()
{
    const char *options = getenv("QLN_VERIFY_OPTIONS");
    if (!options)
        return;

    char *end;
    const long bits = strtol(options, &end, 10);
    // strtol leaves `end` at the start only if it finds no number.
    if (end == options)
        VN_error(VN_ERR_ERROR, "Bad value for verification environment variable");
    else
        qln_verifyFlagSet(int(bits));
}

int QLN_verifyFlagGet(int bits, int *val)
{
    if (!val)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_verifyFlagGet(): val:");

    *val = qln_verifyFlagGet(bits);

    return 0;
}

int QLN_verifyFlagSet(int bits, int on)
{
    if (on)
        qln_verifyFlagSet(bits);
    else
        qln_verifyFlagClear(bits);

    return 0;
}

void qln_errorSetFilter(QLN_ErrorFilter filter)
{
    clientFilter = filter;
}

QLN_ErrorFilter qln_errorGetFilter()
{
    return clientFilter;
}

int qln_dumpFileOpen(const char *name, FILE **file)
{
    if (!file)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_openFile():file:");

    *file = name ? fopen(name, "a") : stderr;
    if (!*file)
        return VN_error(VN_ERR_ERROR, "qln_dumpFileOpen(): Can't open file for appending");

    return 0;
}
