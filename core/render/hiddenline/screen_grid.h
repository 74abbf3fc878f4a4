#pragma once

#include <math.h>
#include <stdint.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "core/render/hiddenline/line_scene.h"

// A value that changes linearly over the picture
struct vn_LinearValue {
    double x, y, constant;

    double at(const vn_LinePoint &p) const { return x * p.x + y * p.y + constant; }
};

// The area that a triangle hides
struct vn_Cover {
    vn_LinearValue side[3]; // distance to each side, positive inside the triangle
    vn_LinearValue near;    // `near` on the triangle's plane
    double slope;           // of the plane
    double nearest;         // `near` of its nearest corner
    int32_t corner[3];
    int32_t triangle;
};

// The visible triangles, sorted into the cells of a uniform grid over the picture
class vn_ScreenGrid
{
  public:
    explicit vn_ScreenGrid(const vn_LineScene &scene);

    // Calls visit(cover, from, to) for the triangles in the cells between a and b, which must lie in the picture.
    // `from` and `to` are the part of the line inside the cell: 0 at a, 1 at b
    template <class Visit>
    void walk(const vn_LinePoint &a, const vn_LinePoint &b, Visit visit) const;

    const vn_Cover &coverOf(int32_t triangle) const { return covers[size_t(numbers[size_t(triangle)])]; }

  private:
    template <class Enter>
    void eachCell(const vn_Cover &cover, const vn_LineScene &scene, Enter enter) const;
    void makeCovers(const vn_LineScene &scene);
    void chooseSize(const vn_LineScene &scene);
    void fill(const vn_LineScene &scene);

    int cellAt(double position) const
    {
        return int(std::clamp((position + 1) * perUnit, 0.0, double(size - 1)));
    }
    double borderAt(int cell) const { return cell / perUnit - 1; }

    // An array without initial values, since all cores fill it
    struct Covers {
        std::unique_ptr<vn_Cover[]> items;
        size_t size = 0;

        vn_Cover &operator[](size_t i) const { return items[i]; }
    };
    Covers covers;
    std::vector<int32_t> numbers; // for each triangle the index of its cover, -1: none
    int size = 1;                 // number of cells in each direction
    double perUnit = 0.5;
    std::vector<int32_t> inCells; // indexes of the covers, cell by cell
    std::vector<int64_t> starts;  // where each cell begins in `inCells`, and the end
};

template <class Visit>
void vn_ScreenGrid::walk(const vn_LinePoint &a, const vn_LinePoint &b, Visit visit) const
{
    const int lastColumn = cellAt(b.x), lastRow = cellAt(b.y);
    const int right = b.x > a.x, up = b.y > a.y;
    int column = cellAt(a.x), row = cellAt(a.y);
    for (double from = 0;;) {
        const double nextColumn =
            column == lastColumn ? INFINITY : (borderAt(column + right) - a.x) / (b.x - a.x);
        const double nextRow = row == lastRow ? INFINITY : (borderAt(row + up) - a.y) / (b.y - a.y);
        const double to = std::clamp(std::min(nextColumn, nextRow), from, 1.0);

        const size_t cell = size_t(row) * size_t(size) + size_t(column);
        for (int64_t i = starts[cell]; i < starts[cell + 1]; ++i)
            visit(covers[size_t(inCells[size_t(i)])], from, to);

        if (column == lastColumn && row == lastRow)
            return;
        if (nextColumn <= nextRow)
            column += right ? 1 : -1;
        else
            row += up ? 1 : -1;
        from = to;
    }
}
