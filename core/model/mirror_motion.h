#pragma once

#include <array>
#include <span>

struct __VN_Model;
struct fcurve;
struct VN_Plane;
struct VN_Vector;

// What becomes of a number that depends on no other one
struct vn_MirrorLine {
    float factor = 1, offset = 0;

    bool operator==(const vn_MirrorLine &) const = default;
};
void vn_changeKeys(const std::array<fcurve *, 3> &curves,
                   std::span<const vn_MirrorLine> lines); // null: no curve

// The keys that the image of one model got from its original go behind the plane; plane null: its
// father is mirrored, too
void vn_mirrorMotion(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);

// In: a model's turn in the world, and angles near those of its image, which come out
void vn_mirroredAngles(const float turn[4][4], const VN_Vector &normal, VN_Vector *angles);
