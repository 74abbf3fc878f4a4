#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

struct VN_Dvector;
struct VN_Fcoor2D;
struct VN_Hvector;
struct VN_Irect;
struct VN_Line;
struct VN_Plane;
struct VN_PlaneCoef;
struct VN_RGB;
struct VN_RGBA;
struct VN_Rect;
struct VN_Vector;

// Value types, copied freely. File order, each big-endian through byteorder.h.
struct VN_Vector {
    float x, y, z;
};
struct VN_Hvector {
    float x, y, z, w;
};
struct VN_Dvector {
    double x, y, z;
};
using VN_DblPnt = VN_Dvector; // 11 and 28 mix the two names
struct VN_RGB {
    float red, green, blue;
};
struct VN_RGBA {
    float red, green, blue, alpha;
}; // 0..1
struct VN_Fcoor2D {
    float x, y;
};
using VN_Coord = VN_Fcoor2D;

// inclusive pixels, in this order, passed by value; not in files; pictures may pass 32767
struct VN_Irect {
    int32_t xmin, xmax, ymin, ymax;
};
struct VN_Rect {
    int16_t x0, y0, x1, y1;
}; // window pixels: another order than VN_Irect
struct VN_Line {
    VN_Vector point, direction;
};
struct VN_Plane {
    VN_Vector point, normal;
};
struct VN_PlaneCoef {
    double a, b, c, d;
}; // ax + by + cz + d = 0
// Matrices float, float, double: row vectors on the left, translation in row 3
extern const float VN_identite[4][4], VN_matrix3ID[3][3], VN_matrix3Null[3][3];
extern const double VN_dblIdentity[4][4];
extern const VN_Vector VN_xAxis, VN_yAxis, VN_zAxis, VN_origin;

float VN_vectorAngle(const VN_Vector *a, const VN_Vector *b);    // radians, 0 to pi; no guard for length 0
float VN_vectorCosAngle(const VN_Vector *a, const VN_Vector *b); // 1 when a length is near 0
float VN_vectorDistance(const VN_Vector *a, const VN_Vector *b);
void VN_vectorNormalize(VN_Vector *v);                                            // in place
float VN_pointsAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // at b; pi when straight

// at b; below 0 when clockwise in XY
float VN_pointsAngleSigned(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// of the TURN at b: 1 when straight, unlike VN_pointsAngle
float VN_pointsCosAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);
int VN_pointsColinear(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);      // strict tolerance
int VN_pointsColinearDelta(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // loose tolerance
int VN_pointInEdge(VN_Vector p, VN_Vector a, VN_Vector b); // 1 = no farther than |ab| from both ends

// unit; 0: out is 0 0 0
int VN_triangleNormal(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c, VN_Vector *out);
float VN_areaTriangle3D(VN_Vector a, VN_Vector b, VN_Vector c);                // TWICE the area
float VN_pointToPlaneDist(VN_Vector p, VN_Vector a, VN_Vector b, VN_Vector c); // never negative

// plane is point, then normal (24 turns them); no guard for parallels
VN_Vector VN_linePlaneIntersection(const VN_Line *line, const VN_Plane *plane);

// in the YZ plane, out.x is a's; 0 parallel
int VN_lineLineIntersection(const VN_Line *a, const VN_Line *b, VN_Vector *out);

// OUT FIRST
void VN_bsplineInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                           const VN_Vector *p2, const VN_Vector *p3);

// likewise
void VN_bsplineTangentInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                                  const VN_Vector *p2, const VN_Vector *p3);
float VN_myfmod(float value, float step); // never negative for step > 0

// rows of [A | B] solved in place, solutions from column `variables` on; 0 singular
int VN_resolveLinearSystem(float *m, int rows, int cols, int variables);
void VN_matrixCopy(const float src[4][4], float dst[4][4]);                        // SOURCE FIRST
int VN_matrixEqual(const float a[4][4], const float b[4][4]);                      // to 0.000001
void VN_matrixMultiply(const float a[4][4], const float b[4][4], float out[4][4]); // a acts first

// rotation parts, rest identity
void VN_matrixMultiplySub3(const float a[4][4], const float b[4][4], float out[4][4]);
void VN_matrixTranspose(const float src[4][4], float dst[4][4]); // dst must be another matrix

// 0 singular, dst untouched: start it as identity where the result isn't tested
int VN_matrixInverse(const float src[4][4], float dst[4][4]);
int VN_matrixInverseDouble(const double src[4][4], double dst[4][4]); // likewise

// for normals; 0 singular: dst is the identity
int VN_matrixTransposeInverse(const float src[4][4], float dst[4][4]);
float VN_matrixDeterminant3(const float m[4][4]); // below 0: mirrors

// as points, translation added; see top
void VN_vectorMultiplyMatrix(const VN_Vector *in, const float m[4][4], VN_Vector *out, int count);

// w takes part, no division; see top
void VN_hvectorMultiplyMatrix(const VN_Hvector *in, const float m[4][4], VN_Hvector *out, int count);

// likewise
void VN_hvectorMultiplyMatrixDouble(const double in[][4], const double m[4][4], double out[][4], int count);

// corners as points
void VN_bboxMultiplyMatrix(const float in[8][3], const float m[4][4], float out[8][3]);
void VN_matrixScaling(const VN_Vector *scaling, float out[4][4]);
void VN_matrixTranslation(const VN_Vector *translation, float out[4][4]);
void VN_matrixXRotation(float angle, float out[4][4]); // radians
void VN_matrixYRotation(float angle, float out[4][4]);
void VN_matrixZRotation(float angle, float out[4][4]);
void VN_matrixAxisRotation(float angle, const VN_Vector *axis, float out[4][4]); // axis of unit length
void VN_matrixXyzRotation(const VN_Vector *angles, float out[4][4]);             // about X, then Y, then Z

// mirror plane through the origin; unit normal
void VN_matrixSymmetry(const VN_Vector *normal, float out[4][4]);
void VN_matrixScalRotTrans(const VN_Vector *scaling, const VN_Vector *angles, const VN_Vector *translation,
                           float out[4][4]);

// angles IN AND OUT: nearest to those passed; no former pose: pass 0 0 0
void VN_matrixExtractXyzRotation(const float m[4][4], VN_Vector *angles);
void VN_matrixExtractYawPitchRoll(const float m[4][4], VN_Vector *out); // x pitch, y yaw, z roll
void VN_matrixExtractScaling(const float m[4][4], VN_Vector *scaling);  // never negative

// angles in and out
void VN_matrixExtractTransformations(const float m[4][4], VN_Vector *scaling, VN_Vector *angles,
                                     VN_Vector *translation);
void VN_matrixExtractTransformations2(const float m[4][4], VN_Vector *scaling, float rotation[4][4],
                                      VN_Vector *translation);
void VN_matrixXAlign(const VN_Vector *v, float out[4][4]); // turns v ONTO +X: v x M = (1 0 0); unit v
void VN_matrixYAlign(const VN_Vector *v, float out[4][4]); // onto +Y

// onto +Z; transpose it to carry Z onto v; pass &polygon->normal, not the polygon
void VN_matrixZAlign(const VN_Vector *v, float out[4][4]);

// X along x, Y as near y as it can; 0: identity
int VN_matrixAlignAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4]);

// Y along y, X near x; 0: untouched
int VN_matrixAlignYAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4]);
void VN_matrix3Copy(const float src[3][3], float dst[3][3]);
void VN_matrix3Scalar(float factor, const float m[3][3], float out[3][3]); // factor first
void VN_matrix3Add(const float a[3][3], const float b[3][3], float out[3][3]);
void VN_matrix3Sub(const float a[3][3], const float b[3][3], float out[3][3]); // a - b
void VN_matrix3Multiply(const float a[3][3], const float b[3][3], float out[3][3]);
void VN_matrix3Transpose(const float src[3][3], float dst[3][3]); // dst must be another matrix
void VN_matrix3Tilde(VN_Vector v, float out[3][3]);               // v by value; out times x = v cross x
void VN_matrix3Put(const float src[3][3], float dst[4][4]);       // the rest of dst becomes identity
void VN_matrix3Get(const float src[4][4], float dst[3][3]);

// singular: a line on standard error, dst = src
void VN_matrix3FastInverse(const float src[3][3], float dst[3][3]);
void VN_matrix3Clean(float m[3][3], float eps); // in place, smaller entries become 0

// only scales the columns; a zero column stays as dst had it
void VN_matrix3Orthonormal(const float src[3][3], float dst[3][3]);

// rigid matrices only; in place allowed
void VN_matrixOrthoNormalInverse(const float in[4][4], float out[4][4]);
