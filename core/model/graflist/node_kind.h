#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;
struct VN_Vector;

// The kind of object that nodes of this type show, by its chapter: all kinds of lights count as lights, and so does the
// interest of a spot light. For code that doesn't need to tell them apart.
constexpr VN_ChapKind VN_NO_KIND = VN_ChapKind(-1); // curves, the line of the current frame, the scene
VN_ChapKind vn_kindOfNode(VN_GrafType type);

// The names of nodes of a type in the interface
struct vn_NodeNames {
    const char *title;   // of a single object, above its values: "SUN"
    const char *several; // in messages: "Suns"
};
vn_NodeNames vn_namesOfNode(VN_GrafType type);

// The position of a camera, a light or an interest, whichever nodes of this type show; null: another kind of object
VN_Vector *vn_placeOfNode(void *object, VN_GrafType type);
