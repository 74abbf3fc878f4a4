#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/system/vector.h"

struct __VN_Material;

// What stands in a Wavefront object file, before models are made of it. Vertices and normals count from 1, 0 means none;
// materials are indexes into `materials`, -1 the default one.

enum WavefrontKind { WF_NONE, WF_PATCH, WF_POLYGONS, WF_CURVE, WF_POINTS, WF_POLYLINE };

struct WavefrontCorner {
    int vertex, texture, normal;
};

struct WavefrontFace {
    int first, count; // corners of the element
    int material;
    int smoothing; // index of its group, -1 none
};

struct WavefrontElement {
    WavefrontKind kind = WF_NONE;
    int material = -1;
    int basis = 0; // VN_SplineType
    std::vector<WavefrontCorner> corners;
    std::vector<WavefrontFace> faces;
};

struct WavefrontGroup {
    std::string name;
    std::vector<int> elements;
    bool isObject = false;
};

struct WavefrontMaterial {
    std::string name;
    int shadingModel;
    VN_RGBA ambient, diffuse, specular;
    float exponent, refraction;
    bool isTransparent = false, glows = false; // which is left out
};

struct WavefrontFile {
    std::string object; // that is all of the file; empty: it has no name
    std::vector<VN_Vector> vertices, normals;
    std::vector<VN_Fcoor2D> textures;
    std::vector<WavefrontElement> elements;
    std::vector<WavefrontGroup> groups;
    std::vector<WavefrontMaterial> materials; // used ones, each once, by names that elements can have
};

// False: it can't be read, which has been told.
bool readWavefrontFile(const std::string &path, WavefrontFile *file);
