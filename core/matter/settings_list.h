#pragma once

#include <stddef.h>

#include <algorithm>
#include <concepts>
#include <tuple>

#include "core/matter/jitter.h"
#include "core/system/vector.h"

// The settings of a record stand in one list, by which they are copied and compared:
//
//     static constexpr std::tuple settings{&Record::width, &Record::colour, vn_Exact{&Record::exponent}};
//     vn_copySettings(settings, from, to);
//
// Two materials or textures count as equal when their numbers differ by less than 0.0001.
//
// Besides the steps in core/anim/attribute_value/parameter.h, a new parameter of a material needs
// - a member in material.h, inside a range that core/render/still_picture.cpp compares, and its place in the list of
//   settings;
// - a field in core/database/elementfile/material_file.cpp, and its code in records.cpp;
// - an item of the dialog `material_editor`, with its row in editor/matter/editors/material_editor.cpp and its look in
//   ball.cpp;
// - its effect in renders.

inline bool vn_isClose(float a, float b)
{
    const float difference = a - b;
    return difference < 0.0001f && difference > -0.0001f;
}

inline bool vn_isClose(std::integral auto a, std::integral auto b)
{
    return a == b;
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

// The amount alone is a setting of a blur; the other fields belong to the frame.
inline bool vn_isClose(const VN_Jitter &a, const VN_Jitter &b)
{
    return vn_isClose(a.amount, b.amount);
}

template <class Item, size_t count>
bool vn_isClose(const Item (&a)[count], const Item (&b)[count])
{
    return std::equal(a, a + count, b,
                      [](const Item &one, const Item &other) { return vn_isClose(one, other); });
}

template <class Value>
void vn_takeSetting(const Value &from, Value &to)
{
    to = from;
}

inline void vn_takeSetting(const VN_Jitter &from, VN_Jitter &to)
{
    to.amount = from.amount;
}

template <class Item, size_t count>
void vn_takeSetting(const Item (&from)[count], Item (&to)[count])
{
    std::copy_n(from, count, to);
}

// A setting that must be exactly equal
template <class Record>
struct vn_Exact {
    float Record::*member;
};
template <class Record>
vn_Exact(float Record::*) -> vn_Exact<Record>;

template <class Record, class Value>
void vn_copySetting(const Record &from, Record &to, Value Record::*member)
{
    vn_takeSetting(from.*member, to.*member);
}

template <class Record>
void vn_copySetting(const Record &from, Record &to, vn_Exact<Record> exact)
{
    to.*exact.member = from.*exact.member;
}

template <class Record, class Value>
bool vn_equalSetting(const Record &a, const Record &b, Value Record::*member)
{
    return vn_isClose(a.*member, b.*member);
}

template <class Record>
bool vn_equalSetting(const Record &a, const Record &b, vn_Exact<Record> exact)
{
    return a.*exact.member == b.*exact.member;
}

template <class Record, class... Members>
void vn_copySettings(const std::tuple<Members...> &settings, const Record &from, Record &to)
{
    std::apply([&](auto... members) { (vn_copySetting(from, to, members), ...); }, settings);
}

template <class Record, class... Members>
bool vn_equalSettings(const std::tuple<Members...> &settings, const Record &a, const Record &b)
{
    return std::apply([&](auto... members) { return (vn_equalSetting(a, b, members) && ...); }, settings);
}
