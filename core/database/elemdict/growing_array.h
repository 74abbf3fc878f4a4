#pragma once

#include <stddef.h>

#include "core/system/alloc.h"

// Arrays that grow by one entry at a time and store no capacity. The block doubles whenever the count reaches a power
// of two, so its size follows from the count.

// Makes room for one entry after the first `count`. False: out of memory, and the array is unchanged.
template <class T>
bool growArray(T *&array, int count)
{
    if (array && (count & (count - 1)) != 0)
        return true;

    void *block = VN_realloc(array, sizeof(T) * (count > 0 ? 2 * static_cast<size_t>(count) : 1));
    if (!block)
        return false;

    array = static_cast<T *>(block);
    return true;
}

// A zeroed block for `count` entries that growArray can extend later.
template <class T>
T *newArray(int count)
{
    size_t room = 1;
    while (room < static_cast<size_t>(count))
        room *= 2;

    return static_cast<T *>(VN_calloc(room, sizeof(T)));
}
