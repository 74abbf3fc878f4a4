#pragma once

#include <stddef.h>
#include <string.h>

#include "core/system/errors.h"

// Copies a text into a buffer of the caller's; null counts as the empty text. Returns false if the text doesn't fit,
// and leaves the buffer alone
inline bool qln_copyIfItFits(const char *text, int size, char *buffer)
{
    const size_t length = text ? strlen(text) : 0;
    if (size <= 0 || length >= size_t(size))
        return false;

    memcpy(buffer, text ? text : "", length + 1);

    return true;
}

// Like qln_copyIfItFits, but returns VN_ERR_ERROR with the complaint if the text doesn't fit, else 0
inline int qln_copyText(const char *text, int size, char *buffer, const char *complaint)
{
    return qln_copyIfItFits(text, size, buffer) ? 0 : VN_error(VN_ERR_ERROR, complaint);
}

// Like qln_copyText, but a text that doesn't fit leaves an empty text in the buffer.
inline int qln_copyTextOrClear(const char *text, int size, char *buffer, const char *complaint)
{
    if (size > 0)
        buffer[0] = 0;
    return qln_copyText(text, size, buffer, complaint);
}
