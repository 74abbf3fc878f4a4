#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_IModifType : int32_t;
struct __VN_Model;

// all entries i, all -1, reversed
enum VN_IModifType : int32_t { VN_IMODIF_IDENTITY, VN_IMODIF_REMOVED, VN_IMODIF_REVERSED };

// = null: old index to new, -1 = removed. A command sets them (VN_indexModifAllocate,
// VN_indexPolygonAllocate), the geometry operations of subsystems 9, 10, 11 and 30 write entries,
// the command applies and frees them (VN_indexModifPropagate, VN_indexPolygonPropagate,
// VN_indexModifFree). The second is the *polygon* table in mesh edits, the *second input's* point
// table in cut, merge and blend. Null = write nothing. Queries and trims must not write them
extern int32_t *VN_gblIndex, *VN_gblIndex2;

// new table, one entry a point; null: nothing hangs on the points
int *VN_indexModifAllocate(__VN_Model *model, VN_IModifType type);

// full 1: clusters left empty lose element and animation too; frees and clears the table
void VN_indexModifPropagate(__VN_Model *model, int **table, int full);
void VN_indexModifFree(int **table);                           // clears
int *VN_indexPolygonAllocate(__VN_Model *model);               // identity; null: no user data on polygons
void VN_indexPolygonPropagate(__VN_Model *model, int **table); // frees and clears the table

// While one lives, nothing writes into the tables: for edits of helper geometry, whose numbers are not the model's.
// Without tables it writes nothing either, so that several threads may convert geometry.
class vn_IndexTablesAside
{
  public:
    vn_IndexTablesAside() { put(nullptr, nullptr); }
    ~vn_IndexTablesAside() { put(points, polygons); }
    vn_IndexTablesAside(const vn_IndexTablesAside &) = delete;

  private:
    int32_t *const points = VN_gblIndex, *const polygons = VN_gblIndex2;

    void put(int32_t *first, int32_t *second)
    {
        if (points)
            VN_gblIndex = first;
        if (polygons)
            VN_gblIndex2 = second;
    }
};
