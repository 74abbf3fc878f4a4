#include "core/deform/lattice.h"

#include <cmath>
#include <stdlib.h>
#include <string.h>

#include "core/system/alloc.h"

// A model without extent along an axis still gets cells of some size there.
static void widenFlatSide(float &lower, float &upper)
{
    if (std::fabs(upper - lower) < 0.0001f) {
        lower -= 0.005f;
        upper += 0.005f;
    }
}

VN_Lattice *VN_latticeInitialize(int nx, int ny, int nz, VN_LatInterp ix, VN_LatInterp iy, VN_LatInterp iz,
                                 VN_Vector lower, VN_Vector upper)
{
    if (nx < 2 || ny < 2 || nz < 2)
        return nullptr;

    VN_Lattice *lattice = static_cast<VN_Lattice *>(VN_calloc(1, sizeof(VN_Lattice)));
    if (!lattice)
        return nullptr;

    lattice->active = 1;
    lattice->nx = nx;
    lattice->ny = ny;
    lattice->nz = nz;
    lattice->interpX = ix;
    lattice->interpY = iy;
    lattice->interpZ = iz;

    widenFlatSide(lower.x, upper.x);
    widenFlatSide(lower.y, upper.y);
    widenFlatSide(lower.z, upper.z);
    lattice->boxMin = lower;
    lattice->boxMax = upper;
    lattice->cell = {(upper.x - lower.x) / (nx - 1), (upper.y - lower.y) / (ny - 1),
                     (upper.z - lower.z) / (nz - 1)};

    const size_t count = size_t(nx) * ny * nz;
    lattice->points = static_cast<VN_Vector *>(VN_calloc(count, sizeof(VN_Vector)));
    lattice->flags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    if (!lattice->points || !lattice->flags) {
        VN_latticeDispose(&lattice);
        return nullptr;
    }

    VN_latticeReset(lattice);
    return lattice;
}

void VN_latticeReset(VN_Lattice *lattice)
{
    VN_Vector *point = lattice->points;

    // Coordinates add up cell by cell: stored lattices were made so, to the last bit.
    float x = lattice->boxMin.x;
    for (int i = 0; i < lattice->nx; ++i, x += lattice->cell.x) {
        float y = lattice->boxMin.y;
        for (int j = 0; j < lattice->ny; ++j, y += lattice->cell.y) {
            float z = lattice->boxMin.z;
            for (int k = 0; k < lattice->nz; ++k, z += lattice->cell.z)
                *point++ = {x, y, z};
        }
    }

    memset(lattice->flags, 0, (point - lattice->points) * sizeof(uint16_t));
}

void VN_latticeDispose(VN_Lattice **lattice)
{
    if (!lattice || !*lattice)
        return;

    free((*lattice)->points);
    free((*lattice)->flags);
    free(*lattice);
    *lattice = nullptr;
}
