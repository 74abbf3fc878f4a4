/*
 * Gives the two shared table pointers their single definition, initially null.
 */
#include "core/geometry/point_numbers.h"

int32_t *VN_gblIndex = nullptr, *VN_gblIndex2 = nullptr;
