#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/system/vector.h"

struct __VN_Material;

// The contents of a Wavefront object file, before models are made from them. Vertices and normals count from 1; 0:
// none. Materials are indexes into `materials`; -1: the default material.

enum WavefrontKind { WF_NONE, WF_PATCH, WF_POLYGONS, WF_CURVE, WF_POINTS, WF_POLYLINE };

struct WavefrontCorner {
    int vertex, texture, normal;
};

struct WavefrontFace {
    int first, count; // the element's corners
    int material;
    int smoothing; // index of the smoothing group; -1: none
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
    bool isTransparent = false, glows = false; // neither is supported
};

struct WavefrontFile {
    std::string object; // the object that contains the whole file; empty: it has no name
    std::vector<VN_Vector> vertices, normals;
    std::vector<VN_Fcoor2D> textures;
    std::vector<WavefrontElement> elements;
    std::vector<WavefrontGroup> groups;
    std::vector<WavefrontMaterial> materials; // only used ones, each once; names are suitable for elements
};

// False: the file can't be read, and the user was told.
bool readWavefrontFile(const std::string &path, WavefrontFile *file);
