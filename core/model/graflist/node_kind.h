#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;
struct VN_Vector;

// The kind of object that nodes of this type show, as its chapter has it: lights of all kinds are lights, and so is what a
// spot is aimed at. For a switch that asks no more than that.
constexpr VN_ChapKind VN_NO_KIND = VN_ChapKind(-1); // curves, the line of the current frame, the scene
VN_ChapKind vn_kindOfNode(VN_GrafType type);

// What nodes of a type are called
struct vn_NodeNames {
    const char *title;   // of one, above its values: "SUN"
    const char *several; // in messages: "Suns"
};
vn_NodeNames vn_namesOfNode(VN_GrafType type);

// Where a camera or a light stands, or what it is aimed at, as nodes of this type show it; null: another kind of object
const VN_Vector *vn_placeOfNode(const void *data, VN_GrafType type);
