#pragma once

#include "core/system/vector.h"

// When the settings of two materials or textures count as equal: numbers may differ by less than 0.0001.

inline bool vn_isClose(float a, float b)
{
    const float difference = a - b;
    return difference < 0.0001f && difference > -0.0001f;
}

inline bool vn_isClose(const VN_Vector &a, const VN_Vector &b)
{
    return vn_isClose(a.x, b.x) && vn_isClose(a.y, b.y) && vn_isClose(a.z, b.z);
}

inline bool vn_isClose(const VN_RGBA &a, const VN_RGBA &b)
{
    return vn_isClose(a.red, b.red) && vn_isClose(a.green, b.green) && vn_isClose(a.blue, b.blue) &&
           vn_isClose(a.alpha, b.alpha);
}

// The same for these fields of two records: vn_areClose(a, b, &Record::width, &Record::colour)
template <class Record, class... Fields>
bool vn_areClose(const Record &a, const Record &b, Fields... fields)
{
    return (vn_isClose(a.*fields, b.*fields) && ...);
}

template <class Record, class... Fields>
bool vn_areEqual(const Record &a, const Record &b, Fields... fields)
{
    return ((a.*fields == b.*fields) && ...);
}
