#pragma once

struct __VN_Model;
struct VN_Plane;
struct VN_Vector;

// The keys that the image of one model got from its original go behind the plane; plane null: its
// father is mirrored, too
void vn_mirrorMotion(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);

// In: a model's turn in the world, and angles near those of its image, which come out
void vn_mirroredAngles(const float turn[4][4], const VN_Vector &normal, VN_Vector *angles);
