#pragma once

struct VN_Face;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct __VN_Model;
struct __VN_NurbsCrv;

// Small sample records. Each field that files contain has a value of its own, so that tests notice a field that is lost
// or exchanged.

VN_Spline *sampleSpline();
VN_Face *sampleFace(bool nurbs); // with one hole
VN_Patch *samplePatch();
__VN_NurbsCrv *sampleCurve(int points = 5);
VN_NurbsSrf *sampleSurface(); // trimmed, with a projected curve
VN_Mesh *sampleMesh();        // a cube without lid, with marked edges

// A null model with one child of each type of geometry, a chain, and all other records that models can have.
__VN_Model *sampleHierarchy();
