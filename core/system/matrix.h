#pragma once

#include <stdio.h>

struct VN_Hvector;
struct VN_Vector;

// 4x4 transformations, float[row][column]. Vectors are rows on the left: p' = p M, and the translation is row 3. In A x
// B the transformation A acts first. Results may be written over an input, unless a comment says otherwise.

extern const float VN_identite[4][4];
extern const double VN_dblIdentity[4][4];

void VN_matrixCopy(const float src[4][4], float dst[4][4]);
int VN_matrixEqual(const float a[4][4], const float b[4][4]); // every element to 0.000001

// Products and inverses

void VN_matrixMultiply(const float a[4][4], const float b[4][4], float out[4][4]); // a acts first
// Multiplies only the 3x3 parts; the rest is identity
void VN_matrixMultiplySub3(const float a[4][4], const float b[4][4], float out[4][4]);
void VN_matrixTranspose(const float src[4][4], float dst[4][4]); // dst must be another matrix

// 0: singular, and dst stays as it was. Callers that don't test the result should set dst to identity before
int VN_matrixInverse(const float src[4][4], float dst[4][4]);
int VN_matrixInverseDouble(const double src[4][4], double dst[4][4]);
// For normals. 0: singular, and dst is identity
int VN_matrixTransposeInverse(const float src[4][4], float dst[4][4]);
int vn_matrixDifference(const float a[4][4], const float b[4][4], float out[4][4]); // inverse of b, times a
void VN_matrixOrthoNormalInverse(const float in[4][4], float out[4][4]); // only for rotation and translation
float VN_matrixDeterminant3(const float m[4][4]);  // below 0: the matrix mirrors

// Transform vectors. A count below 1 does nothing; results aren't divided by w

// Transforms points, with the translation
void VN_vectorMultiplyMatrix(const VN_Vector *in, const float m[4][4], VN_Vector *out, int count);
void VN_hvectorMultiplyMatrix(const VN_Hvector *in, const float m[4][4], VN_Hvector *out, int count);
void VN_hvectorMultiplyMatrixDouble(const double in[][4], const double m[4][4], double out[][4], int count);
void VN_bboxMultiplyMatrix(const float in[8][3], const float m[4][4], float out[8][3]); // its corners

// Make matrices for given transformations. Angles are radians

void VN_matrixScaling(const VN_Vector *scaling, float out[4][4]);
void VN_matrixTranslation(const VN_Vector *translation, float out[4][4]);
void VN_matrixXRotation(float angle, float out[4][4]);
void VN_matrixYRotation(float angle, float out[4][4]);
void VN_matrixZRotation(float angle, float out[4][4]);
void VN_matrixXyzRotation(const VN_Vector *angles, float out[4][4]);             // about X, then Y, then Z
void VN_matrixAxisRotation(float angle, const VN_Vector *axis, float out[4][4]); // axis of unit length
// Mirrors at a plane through the origin, with a normal of unit length
void VN_matrixSymmetry(const VN_Vector *normal, float out[4][4]);
void VN_matrixScalRotTrans(const VN_Vector *scaling, const VN_Vector *angles, const VN_Vector *translation,
                           float out[4][4]);

// Rotations that turn the unit vector v onto an axis: v x M = +X, +Y or +Z. Transposed they turn the axis onto v. For a
// polygon pass &polygon->normal, not the polygon
void VN_matrixXAlign(const VN_Vector *v, float out[4][4]);
void VN_matrixYAlign(const VN_Vector *v, float out[4][4]);
void VN_matrixZAlign(const VN_Vector *v, float out[4][4]);

// Makes X point along x, and Y near y; 0: impossible, out is identity
int VN_matrixAlignAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4]);
// Makes Y point along y, and X near x; 0: impossible, out stays as it was
int VN_matrixAlignYAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4]);

// Find the transformations of a matrix. `angles` is read and written: several triples of angles give the same rotation,
// and the result is the one nearest to the angles passed. Pass the object's former angles, or 0 0 0

void VN_matrixExtractXyzRotation(const float m[4][4], VN_Vector *angles);
void VN_matrixExtractScaling(const float m[4][4], VN_Vector *scaling); // never negative

// All three scalings are negative if the matrix mirrors
void VN_matrixExtractTransformations(const float m[4][4], VN_Vector *scaling, VN_Vector *angles,
                                     VN_Vector *translation);
void VN_matrixExtractTransformations2(const float m[4][4], VN_Vector *scaling, float rotation[4][4],
                                      VN_Vector *translation);
// Gives pitch, yaw and roll as x, y and z; *out isn't read
void VN_matrixExtractYawPitchRoll(const float m[4][4], VN_Vector *out);

void VN_matrixDump(FILE *file, const float m[4][4], const char *title);
