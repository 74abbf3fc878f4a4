#pragma once

#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/system/lane_vectors.h"

struct light;

// A packet of rays to a light from neighbouring pixels, stored in lanes
struct vn_LightRays {
    int count = 0;
    const light *selective = nullptr; // the light if it lights only some models: others are no obstacles
    VN_Vectors origin[vn_mostBundled / 8], direction[vn_mostBundled / 8];
    VN_Floats length[vn_mostBundled / 8];
    const tn *from[vn_mostBundled]; // the triangle that each ray leaves

    void add(const VN_Vector &start, const VN_Vector &towards, float distance, const tn *triangle)
    {
        vn_setLane(origin[count / 8], count % 8, start);
        vn_setLane(direction[count / 8], count % 8, towards);
        length[count / 8][count % 8] = distance;
        from[count++] = triangle;
    }

    void addEight(const VN_Vectors &starts, const VN_Vectors &towards, const VN_Floats &distances,
                  const tn *const (&triangles)[8])
    {
        if (count % 8 != 0) {
            for (int i = 0; i < 8; ++i)
                add(vn_laneOf(starts, i), vn_laneOf(towards, i), distances[i], triangles[i]);
            return;
        }
        origin[count / 8] = starts;
        direction[count / 8] = towards;
        length[count / 8] = distances;
        for (const tn *triangle : triangles)
            from[count++] = triangle;
    }

    VN_Ray ray(int number) const
    {
        VN_Ray ray = {};
        ray.origin = vn_laneOf(origin[number / 8], number % 8);
        ray.direction = vn_laneOf(direction[number / 8], number % 8);
        ray.t = length[number / 8][number % 8];
        return ray;
    }
};
