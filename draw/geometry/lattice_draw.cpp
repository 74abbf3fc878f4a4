/*
 * Draws a lattice as lines through its points in three families, along x, y and z.
 */
#include "core/deform/lattice.h"
#include "draw/geometry.h"
#include "platform/gl/gl.h"

static void drawLine(const VN_Vector *point, int count, size_t stride)
{
    gl::bgnline();
    for (int i = 0; i < count; ++i, point += stride)
        gl::v3f(&point->x);
    gl::endline();
}

void VN_latticeDraw(VN_Lattice *lattice)
{
    const int nx = lattice->nx, ny = lattice->ny, nz = lattice->nz;
    // Points are stored with z running fastest, then y, then x. With nx = 2, ny = 3 and nz = 4,
    // neighbours are 12 points apart along x, 4 along y and 1 along z.
    const size_t sheet = size_t(ny) * nz;
    for (size_t i = 0; i < sheet; ++i)
        drawLine(lattice->points + i, nx, sheet);
    for (int i = 0; i < nx; ++i)
        for (int k = 0; k < nz; ++k)
            drawLine(lattice->points + i * sheet + k, ny, nz);
    for (size_t i = 0; i < size_t(nx) * ny; ++i)
        drawLine(lattice->points + i * nz, nz, /*stride=*/1);
}
