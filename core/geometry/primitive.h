#pragma once

#include <stdint.h>

enum VN_SplineType : int32_t;
struct VN_Mesh;
struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;

// box between them; all others are centred on the origin; null also beyond VN_nbPolMax
VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite);
VN_Mesh *VN_meshSphere(float radius, int latitude, int longitude); // bands from pole to pole first

// HEIGHT FIRST; along Y
VN_Mesh *VN_meshCylinder(float height, float radius, int longitude, int base, int latitude);
VN_Mesh *VN_meshGrid(int cellsX, int cellsZ, float sizeX, float sizeZ); // size of a cell
VN_Spline *VN_splineCircle(VN_SplineType type, float radius, int points);
__VN_NurbsCrv *VN_nurbsCircle(float radius, int order, int points); // the second is the order
void VN_dialogGetCircle(); // each asks and adds its model; entries 0 to 14 of menu 20 in this order
void VN_dialogGetArc();
void VN_dialogGetSpiral();
void VN_dialogGetSquare();
void VN_dialogGetCube();
void VN_dialogGetSphere();
void VN_dialogGetCylinder();
void VN_dialogGetCone();
void VN_dialogGetTorus();
void VN_dialogGetTetrahedron();
void VN_dialogGetOctahedron();
void VN_dialogGetIcosahedron();
void VN_dialogGetDodecahedron();
void VN_dialogGetRectGrid();
void VN_dialogGetNull(); // asks nothing
void VN_dialogGetText(); // 3D text
