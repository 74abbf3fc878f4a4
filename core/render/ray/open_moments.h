#pragma once

#include <stdint.h>

#include <bit>

#include "core/geometry/render_triangle.h"

// Mirrors show one moment: that of the ghost from which the ray comes, else the middle one.
inline bool vn_isInMirrors(const tn &triangle, const tn *from)
{
    const int moment =
        from && from->nbMoments ? from->firstMoment + from->nbMoments / 2 : vn_shutterMoments / 2;
    return !triangle.nbMoments ||
           (triangle.firstMoment <= moment && moment < triangle.firstMoment + triangle.nbMoments);
}

// The moments of the open shutter in which a ray still goes on. A model that changes its shape is filed several times, and
// each of these ghosts stands there for some of the moments: what it hides then it hides in no other. So a ray that meets
// them one after the other sees the mean of all moments.
class vn_OpenMoments
{
  public:
    // Of a ray that begins on a ghost only its own moments count
    explicit vn_OpenMoments(const tn *from = nullptr)
        : open(from && from->nbMoments ? momentsOf(*from) : ~0ull)
    {
    }

    // Ends the ray in the moments of an opaque ghost: the part of it that ends there
    float close(const tn &ghost)
    {
        const int before = std::popcount(open);
        open &= ~momentsOf(ghost);
        return before > 0 ? 1 - float(std::popcount(open)) / float(before) : 0;
    }

    bool none() const { return open == 0; }

  private:
    static uint64_t momentsOf(const tn &ghost)
    {
        const uint64_t first = ghost.nbMoments < vn_shutterMoments ? (1ull << ghost.nbMoments) - 1 : ~0ull;
        return first << ghost.firstMoment;
    }

    uint64_t open;
};
