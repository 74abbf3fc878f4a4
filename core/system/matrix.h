#pragma once

#include <stdio.h>

struct VN_Hvector;
struct VN_Vector;

// 4x4 transformations, float[row][column]. Vectors are rows on the left: p' = p M, the translation is row 3,
// and in A x B the transformation A acts first. Results may be written over an input, except where it says
// otherwise.

extern const float VN_identite[4][4];
extern const double VN_dblIdentity[4][4];

void VN_matrixCopy(const float src[4][4], float dst[4][4]);
int VN_matrixEqual(const float a[4][4], const float b[4][4]); // every element to 0.000001

// Products and inverses

void VN_matrixMultiply(const float a[4][4], const float b[4][4], float out[4][4]);     // a acts first
void VN_matrixMultiplySub3(const float a[4][4], const float b[4][4], float out[4][4]); // the rest is identity
void VN_matrixTranspose(const float src[4][4], float dst[4][4]); // dst must be another matrix

// 0: singular, dst untouched; start it as identity where the result isn't tested
int VN_matrixInverse(const float src[4][4], float dst[4][4]);
int VN_matrixInverseDouble(const double src[4][4], double dst[4][4]);
int VN_matrixTransposeInverse(const float src[4][4], float dst[4][4]); // for normals; 0: identity
int vn_matrixDifference(const float a[4][4], const float b[4][4], float out[4][4]); // inverse of b, then a
void VN_matrixOrthoNormalInverse(const float in[4][4], float out[4][4]); // only rotation and translation
float VN_matrixDeterminant3(const float m[4][4]);                        // below 0: mirrors

// Vectors through a matrix. A count below 1 does nothing; nothing is divided by w

void VN_vectorMultiplyMatrix(const VN_Vector *in, const float m[4][4], VN_Vector *out,
                             int count); // as points
void VN_hvectorMultiplyMatrix(const VN_Hvector *in, const float m[4][4], VN_Hvector *out, int count);
void VN_hvectorMultiplyMatrixDouble(const double in[][4], const double m[4][4], double out[][4], int count);
void VN_bboxMultiplyMatrix(const float in[8][3], const float m[4][4], float out[8][3]); // corners as points

// Matrices from what they do. Angles are radians

void VN_matrixScaling(const VN_Vector *scaling, float out[4][4]);
void VN_matrixTranslation(const VN_Vector *translation, float out[4][4]);
void VN_matrixXRotation(float angle, float out[4][4]);
void VN_matrixYRotation(float angle, float out[4][4]);
void VN_matrixZRotation(float angle, float out[4][4]);
void VN_matrixXyzRotation(const VN_Vector *angles, float out[4][4]);             // about X, then Y, then Z
void VN_matrixAxisRotation(float angle, const VN_Vector *axis, float out[4][4]); // axis of unit length
void VN_matrixSymmetry(const VN_Vector *normal, float out[4][4]); // mirror through the origin; unit normal
void VN_matrixScalRotTrans(const VN_Vector *scaling, const VN_Vector *angles, const VN_Vector *translation,
                           float out[4][4]);

// Turn the unit vector v ONTO an axis: v x M = +X, +Y or +Z. Transposed they carry the axis onto v. For a
// polygon pass &polygon->normal, not the polygon
void VN_matrixXAlign(const VN_Vector *v, float out[4][4]);
void VN_matrixYAlign(const VN_Vector *v, float out[4][4]);
void VN_matrixZAlign(const VN_Vector *v, float out[4][4]);

int VN_matrixAlignAxes(const VN_Vector *x, const VN_Vector *y,
                       float out[4][4]); // X along x, Y near y; 0: identity
int VN_matrixAlignYAxes(const VN_Vector *x, const VN_Vector *y,
                        float out[4][4]); // Y along y, X near x; 0: untouched

// What a matrix does. Angles are read and written: of those that fit, the nearest to the ones passed, which are the
// former pose; without one pass 0 0 0

void VN_matrixExtractXyzRotation(const float m[4][4], VN_Vector *angles);
void VN_matrixExtractScaling(const float m[4][4], VN_Vector *scaling); // never negative

// all three scalings are negative when the matrix mirrors
void VN_matrixExtractTransformations(const float m[4][4], VN_Vector *scaling, VN_Vector *angles,
                                     VN_Vector *translation);
void VN_matrixExtractTransformations2(const float m[4][4], VN_Vector *scaling, float rotation[4][4],
                                      VN_Vector *translation);
void VN_matrixExtractYawPitchRoll(const float m[4][4], VN_Vector *out); // only out: x pitch, y yaw, z roll

void VN_matrixDump(FILE *file, const float m[4][4], const char *title);
