#pragma once

struct VN_Face;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct __VN_Model;
struct __VN_NurbsCrv;

// Small records with a value of its own in every field that files have, so that a field that is lost or exchanged
// shows.

VN_Spline *sampleSpline();
VN_Face *sampleFace(bool nurbs); // with one hole
VN_Patch *samplePatch();
__VN_NurbsCrv *sampleCurve(int points = 5);
VN_NurbsSrf *sampleSurface(); // trimmed, with a projected curve
VN_Mesh *sampleMesh();        // a cube without lid, its edges marked

// A null model with one child of each kind of geometry, a chain, and all that models carry beside.
__VN_Model *sampleHierarchy();
