#pragma once

struct tn;

// A triangle that a single sample may meet, and its place in the sampler's lists.
struct slice {
    float key; // 1 / distance
    tn *triangle;
    slice *nextPixel, *nextDepth; // as it was given, and by distance
};
