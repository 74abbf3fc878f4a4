#pragma once

struct VN_Vector;

// 3x3 matrices, float[row][column], with the conventions of matrix.h. Results may be written over an input, unless a
// comment says otherwise.

extern const float VN_matrix3ID[3][3], VN_matrix3Null[3][3];

void VN_matrix3Copy(const float src[3][3], float dst[3][3]);
void VN_matrix3Scalar(float factor, const float m[3][3], float out[3][3]); // factor x m
void VN_matrix3Add(const float a[3][3], const float b[3][3], float out[3][3]);
void VN_matrix3Sub(const float a[3][3], const float b[3][3], float out[3][3]); // a - b
void VN_matrix3Multiply(const float a[3][3], const float b[3][3], float out[3][3]);
void VN_matrix3Transpose(const float src[3][3], float dst[3][3]); // dst must be another matrix

void VN_matrix3Put(const float src[3][3], float dst[4][4]); // the rest of dst becomes identity
void VN_matrix3Get(const float src[4][4], float dst[3][3]);

// Radians
void VN_matrix3XRotation(float angle, float out[3][3]);
void VN_matrix3YRotation(float angle, float out[3][3]);
void VN_matrix3ZRotation(float angle, float out[3][3]);
void VN_matrix3XyzRotation(const VN_Vector *angles, float out[3][3]);
void VN_matrix3Tilde(VN_Vector v, float out[3][3]); // out times a column x = v cross x

// A singular matrix prints a line on standard error. The first function then doesn't change dst, the second copies src
void VN_matrix3Inverse(const float src[3][3], float dst[3][3]);
void VN_matrix3FastInverse(const float src[3][3], float dst[3][3]);

// Remove rounding errors from a rotation
void VN_matrix3Clean(float m[3][3], float eps);               // smaller entries become 0
void VN_matrix3RotClean(float m[3][3], float eps, float lim); // entries beyond lim also become 1 or -1
// Only scales the columns to unit length; columns of length 0 aren't written
void VN_matrix3Orthonormal(const float src[3][3], float dst[3][3]);
// Gives columns 0 and 1, which determine a rotation
void VN_matrix3RotPack(const float m[3][3], VN_Vector *u, VN_Vector *v);
void VN_matrix3RotUnpack(VN_Vector u, VN_Vector v, float out[3][3]);

// Prints on standard output
void VN_matrix3Dump(const float m[3][3], const char *title);
void VN_matrix4Dump(const float m[4][4], const char *title);
