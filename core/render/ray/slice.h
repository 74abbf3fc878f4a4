#pragma once

struct tn;

// A triangle that a single sample may hit, as an entry of the sampler's lists.
struct slice {
    float key; // 1 / distance
    tn *triangle;
    slice *nextPixel, *nextDepth; // in the given order, and by distance
};
