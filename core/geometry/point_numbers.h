#pragma once

#include <stdint.h>

// How edits report the new numbers of points. The caller sets VN_gblIndex to a table with an entry for each old point,
// and the edit writes the new number there, or -1 for a deleted point. core/deform/point_remap.h updates by this what
// refers to the points of a model.

// Tables of new numbers, by the old ones. Null by default: nothing is written. VN_gblIndex2 is the table of
// *polygons* in mesh edits, and that of the points of the *second input* in cut, merge and blend. Queries and
// trims must not write into the tables
extern int32_t *VN_gblIndex, *VN_gblIndex2;

// While an object of this class lives, nothing is written into the tables: for edits of temporary geometry, whose
// numbers aren't those of the model. If no tables are set, it changes nothing, so that several threads may convert
// geometry.
class vn_IgnoreIndexTables
{
  public:
    vn_IgnoreIndexTables() { setTables(nullptr, nullptr); }
    ~vn_IgnoreIndexTables() { setTables(points, polygons); }
    vn_IgnoreIndexTables(const vn_IgnoreIndexTables &) = delete;

  private:
    int32_t *const points = VN_gblIndex, *const polygons = VN_gblIndex2;

    void setTables(int32_t *first, int32_t *second)
    {
        if (points)
            VN_gblIndex = first;
        if (polygons)
            VN_gblIndex2 = second;
    }
};
