#pragma once

#include <stdint.h>

struct vcGroupStruct;
struct vcIndexListStruct;
struct vcMBStruct;
struct vcPolyDataStruct;
struct vcVtxDataStruct;

// The metaball engine: primitives with a field round each, and the triangles of the surface on which the sum of the
// fields is 1 (isosurface). It knows nothing of the scene; metaball.h fills it for one system at a time.

// nine doubles
struct vcVtxDataStruct {
    double position[3];
    double normal[3];
    double surface[3];
};

struct vcPolyDataStruct {
    int32_t nbVertices; // always 3
    int32_t *vertices;  // owned by the record
    double normal[3];
};

// Parameters of VCSetPrimParam and VCGetPrimParam: 0 transform double; 1 ratio, below 1; 2 weight;
// 3 exponents double; 4 scalar; 5 surface data double; 6 box double, read only. Setting 1 changes 2
// and the reverse.

// Status: 0 done, 1 bad primitive, 2 ratio of 1 or more, 3 bad or empty group, 4 already grouped, 5
// not in the group, 6 only member, 7 no link, 8 parameter 6 cannot be set, 9 link to itself, 10
// already linked, 11 zero vector, 12 singular matrix, 13 zero scale, 14 primitive type not 0, 15
// file, 16 memory, 17 zero gradient, 18 more than 99 components, 19 output already there, 20 no
// vertex, 21 triangle reference missing.

// Inside the engine only; growing vectors may hold them:

// a primitive
struct vcMBStruct {
    double halfExtent[3]; // of its box
    double ratio;         // = 0.5
    double weight;        // = 2
    int32_t hasExponents;
    double exponents[3]; // = 2
    double transform[4][4];
    double working[4][4];
    double inverse[4][4];
    double surface[3]; // = 1
    double scalar;     // = 1
    int32_t group;
    int32_t free;
};

struct vcGroupStruct {
    int32_t count; // 0 = free slot
    int32_t capacity;
    int32_t *members; // owned
};

struct vcIndexListStruct {
    int32_t count;
    int32_t capacity;
    int32_t *ids; // owned
};

extern vcMBStruct *vcG_MB;
extern vcGroupStruct *vcG_groupList; // as long as vcG_MB
extern int32_t (*vcG_edgeList)[2];   // pairs of groups that do not blend
extern int32_t vcG_maxMBs;           // slots ever used
extern int32_t vcG_numMBs, vcG_maxEdges, vcG_numEdges, vcG_numGroups;

// Each answers with a status.
int VCCreatePrim(int type, const double transform[4][4], int *id);
int VCDeletePrim(int id);
int VCSetPrimParam(int id, int param, const void *value); // value's type: by the parameter
int VCGetPrimParam(int id, int param, void *value);
double VC_ratioFromWeight(double weight);
double VC_weightFromRatio(double ratio);
