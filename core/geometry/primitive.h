#pragma once

#include <stdint.h>

enum VN_SplineType : int32_t;
struct __VN_NurbsCrv;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_Vector;

// ---- Meshes: new and linked; the caller owns them. Y is up. Null: more than VN_nbPolMax polygons, fewer than 3 steps
// around an axis, fewer than 2 bands of a sphere, or no step along the side or base of a cone or cylinder

// A box between two opposite corners. It looks outwards if `corner` is the larger one. All other meshes are centred on
// the origin
VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite);
VN_Mesh *VN_meshSphere(float radius, int latitude, int longitude); // latitude: bands from pole to pole

// The axis is Y. The base of a cone lies a third of its height below the origin. base: steps from the centre of a
// base to its rim; latitude: steps along the side
VN_Mesh *VN_meshCylinder(float height, float radius, int longitude, int base, int latitude);
VN_Mesh *VN_meshCone(float height, float radius, int longitude, int base, int latitude);
VN_Mesh *VN_meshTorus(float section, float ring, int sectionSteps, int ringSteps); // section, ring: radii

// sizeX and sizeZ are those of one cell; with 0 cells in a direction there are only vertices
VN_Mesh *VN_meshGrid(int cellsX, int cellsZ, float sizeX, float sizeZ);

// `size` is the distance from the centre to each vertex. Its sign counts only for the dodecahedron: a negative size
// gives a mirrored solid that looks inwards
VN_Mesh *VN_meshTetrahedron(float size);
VN_Mesh *VN_meshOctahedron(float size);
VN_Mesh *VN_meshIcosahedron(float size);
VN_Mesh *VN_meshDodecahedron(float size);

// ---- Curves

// Curves in the XY plane; angles are radians from +X towards +Y. Splines run in this direction, NURBS curves in the
// opposite one. Orders are 2 to 4; there are no bezier arcs and spirals. Null: too few points or steps
VN_Spline *VN_splineCircle(VN_SplineType type, float radius, int points);
__VN_NurbsCrv *VN_nurbsCircle(float radius, int order, int points);
VN_Spline *VN_splineSquare(float size);
VN_Spline *VN_splineArc(VN_SplineType type, float radius, float start, float end, int steps);

// If it can't be built, the status line tells why
__VN_NurbsCrv *VN_nurbsArc(float radius, float start, float end, int order, int steps);

// The spiral rises along +Z
VN_Spline *VN_splineSpiral(VN_SplineType type, float startRadius, float endRadius, float start, float end,
                           float height, int steps);
__VN_NurbsCrv *VN_nurbsSpiral(float startRadius, float endRadius, float start, float end, float height,
                              int order, int steps);

// The factor by which to move the points of a uniform cubic b-spline on a circle outwards, so that the curve meets the
// circle at each of them. `cosine` is that of the angle between two points
constexpr double vn_bsplineRadiusFactor(double cosine)
{
    return 3.0 / (cosine + 2.0);
}

// ---- Surfaces

// Around the Y axis; vSteps is the number of bands of the profile. Null: too few steps for the type or the order
VN_Patch *VN_patchSphere(float radius, int vSteps, int uSteps, VN_SplineType uType, VN_SplineType vType);
VN_NurbsSrf *VN_nurbsSphere(float radius, int vSteps, int uSteps, int uOrder, int vOrder);
VN_Patch *VN_patchTorus(float section, float ring, int vSteps, int uSteps, VN_SplineType uType,
                        VN_SplineType vType);
VN_NurbsSrf *VN_nurbsTorus(float section, float ring, int vSteps, int uSteps, int uOrder, int vOrder);

// Flat, in the XZ plane, with U along X; sizeX and sizeZ are those of one cell
VN_Patch *VN_patchGrid(int uCells, int vCells, float sizeX, float sizeZ, VN_SplineType uType,
                       VN_SplineType vType);
VN_NurbsSrf *VN_nurbsGrid(int uCells, int vCells, float sizeX, float sizeZ, int uOrder, int vOrder);
