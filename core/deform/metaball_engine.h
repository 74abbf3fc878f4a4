#pragma once

#include <stdint.h>

// The metaball engine: primitives with a field round each, and the triangles of the surface on which the sum of the
// fields is 1 (isosurface, by marching cubes). It knows nothing of the scene; metaball/surface.cpp fills it for one
// system at a time. There is one engine, for one thread at a time.
//
// Each primitive is in a group. Groups blend: their fields add up. Where two are linked, they don't: there the strongest
// set of groups without links decides, and their surfaces go through each other.

// What all functions answer, unless they say otherwise
enum VCStatus : int32_t {
    VC_DONE,
    VC_NO_PRIMITIVE,
    VC_BAD_RATIO, // 1 or more
    VC_NO_GROUP,
    VC_GROUPED, // shares a group already
    VC_NOT_IN_GROUP,
    VC_ONLY_MEMBER, // a primitive is always in some group
    VC_NOT_LINKED,
    VC_READ_ONLY,
    VC_LINK_TO_ITSELF,
    VC_LINKED_ALREADY,
    VC_BAD_TYPE = 14,
    VC_BAD_FILE,
    VC_NO_MEMORY, // or a surface of more than about a million triangles
    VC_NO_SURFACE = 20,
};

// of a primitive, with what `value` points to
enum VCParameter : int32_t {
    VC_TRANSFORM, // double[4][4], from the primitive's own space, where its field fills the unit ball
    VC_RATIO,     // double, below 1: how far out a lone primitive has its surface. Sets the weight
    VC_WEIGHT,    // double: the field in the middle. Sets the ratio
    VC_EXPONENTS, // double[3], 2 for a ball: larger ones make it a box, smaller ones pinch it
    VC_SCALAR,    // double, kept for the caller
    VC_COLOUR,    // double[3], blended over the surface
    VC_BOX,       // double[6], lower corner, upper corner: outside there is no field. Read only
};

struct vcVtxDataStruct {
    double position[3];
    double normal[3];  // of unit length, outwards
    double surface[3]; // blended VC_COLOUR
};

// a triangle, clockwise as seen from outside
struct vcPolyDataStruct {
    int32_t nbVertices; // always 3
    // The corners of all triangles of a surface lie in one block, which belongs to the first triangle.
    int32_t *vertices;
    double normal[3]; // outwards, as long as twice the area
};

// Where a surface is looked for: 2^level cubes along each axis, level 2 to 20. Only cubes near the surface cost anything.
struct vcGrid {
    double origin[3];
    double cell; // edge of a cube
    int32_t level;
};

int VCReInit(); // no primitives, no links

int VCCreatePrim(int type, const double transform[4][4], int *id); // type 0; in a group of its own
int VCCopyPrim(int source, int *id);
int VCDeletePrim(int id);
int VCSetPrimParam(int id, int param, const void *value);
int VCGetPrimParam(int id, int param, void *value);
int VCInfoPrim(int id, int *type, int *group);

int VCAddToGroup(int id, int group); // only a primitive that is alone in its group
int VCRemoveFromGroup(int id, int group);
int VCDissolveGroup(int group); // each member has a group of its own again
int VCDeleteGroup(int group);   // with its primitives
int VCUnBlendGroups(int a, int b);
int VCBlendGroups(int a, int b);

// Ids in ascending order. The lists are the engine's, until the next call
int VCListPrims(int *count, const int32_t **ids);
int VCListGroups(int *count, const int32_t **ids);

// Without normals, vertices are only estimated between the corners of their cubes. The arrays become the caller's, who
// frees them by vc_freeSurface. They are the same for any number of cores.
int VCGenPolyData(const vcGrid *grid, int normals, int *nbVertices, vcVtxDataStruct **vertices,
                  int *nbPolygons, vcPolyDataStruct **polygons);
void vc_freeSurface(vcVtxDataStruct *vertices, vcPolyDataStruct *polygons);

// All that the engine holds, as a text: for effects, no program here calls it. Reading adds to what is there
int VCWriteFile(const char *path);
int VCReadFile(const char *path);

double VC_ratioFromWeight(double weight); // 0 up to weight 1: no surface
double VC_weightFromRatio(double ratio);
