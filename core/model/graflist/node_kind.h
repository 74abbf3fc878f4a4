#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;

// The kind of object that nodes of this type show, as its chapter has it: lights of all kinds are lights, and so is what a
// spot is aimed at. For a switch that asks no more than that.
constexpr VN_ChapKind VN_NO_KIND = VN_ChapKind(-1); // curves, the line of the current frame, the scene
VN_ChapKind vn_kindOfNode(VN_GrafType type);
