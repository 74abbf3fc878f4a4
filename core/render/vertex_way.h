#pragma once

#include <stdint.h>

struct VN_RVertex;

// The way of render vertices from their model's own space into that of the camera, and onto the picture

struct vn_VertexWay {
    float points[4][4], normals[4][4];
    bool isSolid; // else the model is pressed flat, and its normals have no way
};

void vn_placeVertices(VN_RVertex *vertices, int64_t count, const vn_VertexWay &way);
