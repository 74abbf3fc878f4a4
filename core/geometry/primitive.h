#pragma once

#include <stdint.h>

enum VN_SplineType : int32_t;
struct VN_Mesh;
struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;

// ---- Meshes: new, linked, the caller's. Y is up. Null beyond VN_nbPolMax polygons and with fewer than 3 steps
// round an axis, 2 bands of a sphere, 1 step along a cone's or cylinder's side or base

// Box between them; looks outwards when the first is the larger one. All others are centred on the origin
VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite);
VN_Mesh *VN_meshSphere(float radius, int latitude, int longitude); // bands from pole to pole first

// HEIGHT FIRST; along Y. The base of a cone lies a third of its height below the origin
VN_Mesh *VN_meshCylinder(float height, float radius, int longitude, int base, int latitude);
VN_Mesh *VN_meshCone(float height, float radius, int longitude, int base, int latitude);
VN_Mesh *VN_meshTorus(float section, float ring, int sectionSteps, int ringSteps); // radii first

// size of a cell; 0 cells leave only vertices
VN_Mesh *VN_meshGrid(int cellsX, int cellsZ, float sizeX, float sizeZ);

// The size is the distance from the centre to each vertex, its sign counts only for the last: a mirrored solid
// that looks inwards
VN_Mesh *VN_meshTetrahedron(float size);
VN_Mesh *VN_meshOctahedron(float size);
VN_Mesh *VN_meshIcosahedron(float size);
VN_Mesh *VN_meshDodecahedron(float size);

// ---- Curves

VN_Spline *VN_splineCircle(VN_SplineType type, float radius, int points);
__VN_NurbsCrv *VN_nurbsCircle(float radius, int order, int points); // the second is the order

// ---- Commands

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
