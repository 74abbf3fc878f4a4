#pragma once

#include <stdint.h>

// Where an edit has left the points of a geometry. Whoever needs to know lays a table here, with an entry for each old point,
// and the edit writes the new number there, -1 gone. core/deform/point_remap.h does so for what hangs on the points of a model.

// = null: the operations write nothing. The second is the *polygon* table in mesh edits, the *second input's* point
// table in cut, merge and blend. Queries and trims must not write them
extern int32_t *VN_gblIndex, *VN_gblIndex2;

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
