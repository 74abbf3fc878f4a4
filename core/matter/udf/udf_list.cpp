// Ordered arrays of shader instances, which their owners store.

#include "core/matter/udf.h"

#include <stdlib.h>

#include <algorithm>
#include <utility>

#include "core/system/alloc.h"

// Grows, shrinks and rearranges arrays of instance pointers in place, together with the owner's
// count. The functions return 0 for unusable arguments or if nothing was done. Only
// VN_udflistModify disposes of an instance; the others just move, number or drop pointers.
int VN_udflistAdd(__VN_UDF ***array, int *count, __VN_UDF *instance)
{
    if (!array || !count || !instance)
        return 0;

    const size_t size = sizeof(__VN_UDF *) * (size_t(*count) + 1);
    auto **grown = static_cast<__VN_UDF **>(VN_realloc(*array, size));
    if (!grown)
        return 0;

    grown[(*count)++] = instance;
    *array = grown;
    return 1;
}

int VN_udflistDelete(__VN_UDF ***array, int *count, int index)
{
    if (!array || !*array || !count || index < 0 || index >= *count)
        return 0;

    std::copy(*array + index + 1, *array + *count, *array + index);
    // The last removal frees the array too, and its null pointer is what VN_udflistAdd can grow
    // again.
    if (--*count == 0) {
        free(*array);
        *array = nullptr;
    }
    return 1;
}

int VN_udflistMoveup(__VN_UDF **array, int count, int index)
{
    if (!array || index < 1 || index >= count)
        return 0;

    std::swap(array[index - 1], array[index]);
    return 1;
}

int VN_udflistModify(__VN_UDF **array, int count, int index, __VN_UDF *instance)
{
    if (!array || !instance || index < 0 || index >= count)
        return 0;

    // Storing the same instance again must not dispose of it, or the array would keep a dead
    // pointer.
    if (array[index] != instance)
        VN_udfDispose(array[index]);
    array[index] = instance;
    return 1;
}

int VN_udflistReorder(__VN_UDF **array, int count)
{
    for (int i = 0; i < count; ++i) {
        // A gap ends the numbering, and the instances before it already have their new order.
        if (!array || !array[i])
            return 0;
        array[i]->order = i + 1;
    }
    return 1;
}

int VN_udflistCompact(__VN_UDF ***array, int *count)
{
    if (!array || !*array || !count || *count < 1)
        return 0;

    __VN_UDF **end = *array + *count;
    // Closes the gaps without changing the order of the instances.
    __VN_UDF **rest = std::remove(*array, end, nullptr);
    if (rest == end)
        return 0;

    std::fill(rest, end, nullptr);
    *count = int(rest - *array);
    return 1;
}
