#pragma once

#include <array>
#include <span>
#include <vector>

struct __VN_Elem;
struct __VN_Model;
struct fcurve;
struct VN_Plane;
struct VN_Vector;

// What becomes of a number that depends on no other one
struct vn_MirrorLine {
    float factor = 1, offset = 0;

    bool operator==(const vn_MirrorLine &) const = default;
};

// Such a number of an element, or three
struct vn_MirroredValues {
    int attribute;
    float *values;
    std::vector<vn_MirrorLine> lines;
    float unit = 1; // of keys

    float imageOf(size_t i) const { return values[i] * lines[i].factor + lines[i].offset / unit; }
    std::array<fcurve *, 3> curvesOf(__VN_Elem *elem) const; // null: none
    void mirror(__VN_Elem *elem) const;                      // with their keys
};

// The keys that the image of one model got from its original go behind the plane; plane null: its
// father is mirrored, too
void vn_mirrorMotion(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);

// In: a model's turn in the world, and angles near those of its image, which come out
void vn_mirroredAngles(const float turn[4][4], const VN_Vector &normal, VN_Vector *angles);
