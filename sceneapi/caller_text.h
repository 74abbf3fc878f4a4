#pragma once

#include <stddef.h>
#include <string.h>

#include "core/system/errors.h"

// Copies a text, null as the empty one, into a buffer of the caller's. false: it doesn't fit, and the buffer is left
// alone
inline bool qln_copyIfItFits(const char *text, int size, char *buffer)
{
    const size_t length = text ? strlen(text) : 0;
    if (size <= 0 || length >= size_t(size))
        return false;

    memcpy(buffer, text ? text : "", length + 1);

    return true;
}

// The same with a status, 4 and the complaint
inline int qln_copyText(const char *text, int size, char *buffer, const char *complaint)
{
    return qln_copyIfItFits(text, size, buffer) ? 0 : VN_error(VN_ERR_ERROR, complaint);
}

// And what doesn't fit leaves an empty text.
inline int qln_giveText(const char *text, int size, char *buffer, const char *complaint)
{
    if (size > 0)
        buffer[0] = 0;
    return qln_copyText(text, size, buffer, complaint);
}
