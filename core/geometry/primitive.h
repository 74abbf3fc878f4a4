#pragma once

#include <stdint.h>

enum VN_SplineType : int32_t;
struct __VN_NurbsCrv;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_Vector;

// ---- Meshes: new, linked, the caller's. Y is up. Null beyond VN_nbPolMax polygons and with fewer than 3 steps
// round an axis, 2 bands of a sphere, 1 step along a cone's or cylinder's side or base

// Box between them; looks outwards when the first is the larger one. All others are centred on the origin
VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite);
VN_Mesh *VN_meshSphere(float radius, int latitude, int longitude); // bands from pole to pole first

// Along Y. The base of a cone lies a third of its height below the origin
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

// Curves in the XY plane; radians from +X towards +Y. Splines run that way, NURBS curves back. Orders 2 to 4, no
// bezier arcs and spirals. Null when there are too few points or steps
VN_Spline *VN_splineCircle(VN_SplineType type, float radius, int points);
__VN_NurbsCrv *VN_nurbsCircle(float radius, int order, int points); // the second is the order
VN_Spline *VN_splineSquare(float size);
VN_Spline *VN_splineArc(VN_SplineType type, float radius, float start, float end, int steps);

// says why on the status line when it can't be built
__VN_NurbsCrv *VN_nurbsArc(float radius, float start, float end, int order, int steps);

// rises along +Z
VN_Spline *VN_splineSpiral(VN_SplineType type, float startRadius, float endRadius, float start, float end,
                           float height, int steps);
__VN_NurbsCrv *VN_nurbsSpiral(float startRadius, float endRadius, float start, float end, float height,
                              int order, int steps);

// What the points of a uniform cubic b-spline on a circle are moved out by, so that the curve meets the circle
// at each of them; of the cosine of the angle between two
constexpr double vn_bsplineRadiusFactor(double cosine)
{
    return 3.0 / (cosine + 2.0);
}

// ---- Surfaces

// Round the Y axis, bands of the profile first. Null with too few steps for the type or the order
VN_Patch *VN_patchSphere(float radius, int vSteps, int uSteps, VN_SplineType uType, VN_SplineType vType);
VN_NurbsSrf *VN_nurbsSphere(float radius, int vSteps, int uSteps, int uOrder, int vOrder);
VN_Patch *VN_patchTorus(float section, float ring, int vSteps, int uSteps, VN_SplineType uType,
                        VN_SplineType vType);
VN_NurbsSrf *VN_nurbsTorus(float section, float ring, int vSteps, int uSteps, int uOrder, int vOrder);

// Flat, in the XZ plane; sizes are those of a cell. U runs along X
VN_Patch *VN_patchGrid(int uCells, int vCells, float sizeX, float sizeZ, VN_SplineType uType,
                       VN_SplineType vType);
VN_NurbsSrf *VN_nurbsGrid(int uCells, int vCells, float sizeX, float sizeZ, int uOrder, int vOrder);
