#pragma once

#include <array>
#include <span>
#include <vector>

struct __VN_Elem;
struct __VN_Model;
struct fcurve;
struct VN_Plane;
struct VN_Vector;

// How a mirror changes a number: each one by itself, as number * factor + offset
struct vn_MirrorRule {
    float factor = 1, offset = 0;

    bool operator==(const vn_MirrorRule &) const = default;
};

// One or three numbers of an element, and how a mirror changes them
struct vn_MirroredValues {
    int attribute;
    float *values;
    std::vector<vn_MirrorRule> lines;
    float unit = 1; // of keys: the number in the record times `unit` is the curve's value

    float imageOf(size_t i) const { return values[i] * lines[i].factor + lines[i].offset / unit; }
    std::array<fcurve *, 3> curvesOf(__VN_Elem *elem) const; // null: no curve
    void mirror(__VN_Elem *elem) const;                      // mirrors the values and their keys
};

// Mirrors the keys that an image got from its original. isRoot false: the father is mirrored too, so keys in its space
// are mirrored along Z
void vn_mirrorMotion(__VN_Model *original, __VN_Model *image, const VN_Plane *plane, bool isRoot);

// `turn` is a model's rotation in the world. `angles` are near those of its mirror image on input, and exact on output
void vn_mirroredAngles(const float turn[4][4], const VN_Vector &normal, VN_Vector *angles);
