#pragma once

#include <stdint.h>

// The metaball engine. Primitives have a field around them; the engine makes triangles of the isosurface where the sum
// of the fields is 1 (marching cubes). It knows nothing of the scene: metaball/surface.cpp fills it for one system at a
// time. There is only one engine, and only one thread may use it at a time.
//
// Each primitive belongs to a group. Groups blend, so their fields add up, except for pairs that were unblended.
// Where such groups meet, the strongest set of groups that blend counts, so that their surfaces intersect.

// Status that all functions return unless noted
enum VCStatus : int32_t {
    VC_DONE,
    VC_NO_PRIMITIVE,
    VC_BAD_RATIO, // the ratio is 1 or more
    VC_NO_GROUP,
    VC_GROUPED, // the primitive already shares a group
    VC_NOT_IN_GROUP,
    VC_ONLY_MEMBER, // a primitive can't leave its own group
    VC_BLENDED_ALREADY,
    VC_READ_ONLY,
    VC_SAME_GROUP,
    VC_UNBLENDED_ALREADY,
    VC_BAD_TYPE = 14,
    VC_BAD_FILE,
    VC_NO_MEMORY, // also for a surface of more than about a million triangles
    VC_NO_SURFACE = 20,
};

// Parameters of a primitive; the comments give the type that `value` points to
enum VCParameter : int32_t {
    VC_TRANSFORM, // double[4][4]; from the primitive's own space, where its field fills the unit ball
    VC_RATIO,     // double, below 1: radius of the surface of a single primitive. Also sets the weight
    VC_WEIGHT,    // double: strength of the field at the centre. Also sets the ratio
    VC_EXPONENTS, // double[3]; 2: a ball, larger values make it more like a box, smaller ones pinch it
    VC_SCALAR,    // double; for the caller, the engine doesn't use it
    VC_COLOUR,    // double[3]; blended over the surface
    VC_BOX,       // double[6]; lower and upper corner of the box that contains the field. Read only
};

struct vcVtxDataStruct {
    double position[3];
    double normal[3];  // unit length, pointing outwards
    double surface[3]; // the blended VC_COLOUR
};

// A triangle, clockwise when seen from outside
struct vcPolyDataStruct {
    int32_t nbVertices; // always 3
    // The indexes of all triangles of a surface are in one block, which belongs to the first triangle.
    int32_t *vertices;
    double normal[3]; // outwards; its length is twice the area
};

// The volume that is searched for a surface: 2^level cubes along each axis, level 2 to 20. Only cubes near the surface
// take time.
struct vcGrid {
    double origin[3];
    double cell; // length of a cube's edge
    int32_t level;
};

int VCReInit(); // removes all primitives and groups

int VCCreatePrim(int type, const double transform[4][4], int *id); // type must be 0; gets a group of its own
int VCCopyPrim(int source, int *id);
int VCDeletePrim(int id);
int VCSetPrimParam(int id, int param, const void *value);
int VCGetPrimParam(int id, int param, void *value);
int VCInfoPrim(int id, int *type, int *group);

int VCAddToGroup(int id, int group); // refused if the primitive shares a group already
int VCRemoveFromGroup(int id, int group);
int VCDissolveGroup(int group); // each member gets a group of its own
int VCDeleteGroup(int group);   // also deletes its primitives
int VCUnBlendGroups(int a, int b);
int VCBlendGroups(int a, int b);

// Return ids in ascending order. The lists belong to the engine, and are valid until the next call
int VCListPrims(int *count, const int32_t **ids);
int VCListGroups(int *count, const int32_t **ids);

// normals 0: leaves out normals, and estimates the vertices between the corners of their cubes, which is faster. The
// caller frees the arrays by vc_freeSurface. The result doesn't depend on the number of cores.
int VCGenPolyData(const vcGrid *grid, int normals, int *nbVertices, vcVtxDataStruct **vertices,
                  int *nbPolygons, vcPolyDataStruct **polygons);
void vc_freeSurface(vcVtxDataStruct *vertices, vcPolyDataStruct *polygons);

// Write and read the content of the engine as a text, for effects only. Reading adds to the present content
int VCWriteFile(const char *path);
int VCReadFile(const char *path);

double VC_ratioFromWeight(double weight); // 0 for weights up to 1, which give no surface
double VC_weightFromRatio(double ratio);
