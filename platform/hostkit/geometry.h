#pragma once

// Positions and rectangles in pictures, in pixels; y grows upwards.

struct DK_IVector2 {
    int x = 0, y = 0;

    DK_IVector2() = default;
    DK_IVector2(int x, int y) : x(x), y(y) {}
    bool operator==(const DK_IVector2 &) const = default;
};

struct DK_Vector2 {
    float x = 0, y = 0;
};

// A rectangle that excludes `max`.
struct DK_IRect2 {
    DK_IVector2 min, max;

    DK_IRect2() = default;
    DK_IRect2(const DK_IVector2 &min, const DK_IVector2 &max) : min(min), max(max) {}
    bool operator==(const DK_IRect2 &) const = default;

    int width() const { return max.x > min.x ? max.x - min.x : 0; }
    int height() const { return max.y > min.y ? max.y - min.y : 0; }
};
