#pragma once

#include <stdint.h>

#include <vector>

#include "core/mrTrans/translation/geometry.h"

class vn_GroupText;

// Functions for patches and NURBS surfaces. The tracer divides both into triangles itself, so texture coordinates are
// given for a grid of samples.

// Samples of a surface in the order of its parameters, with U changing fastest
struct vn_TracedGrid {
    std::vector<VN_Vector> points; // on the undeformed surface; empty without textures
    std::vector<double> u, v;      // parameters; a closed direction has one more than samples
    size_t nU, nV;                 // number of samples
    double startU, endU, startV, endV;
};

class vn_TracedSurface
{
  public:
    vn_TracedSurface(const vn_TracedGroup &group, __VN_Model *model);

    // Call these three in this order. Control points come first, and each vector before the motion vectors has a vertex
    void writeVectors(vn_GroupText &out, const char *beforeTextures, const vn_TracedGrid &grid);
    void writeVertices(vn_GroupText &out) const;
    void writeTextures(vn_GroupText &out, const vn_TracedGrid &grid) const;

    const vn_TracedMaterial &material;
    const vn_TracedProjection projection;
    int64_t nbVertices = 0;
    int64_t nbMotions = 0; // number of motion vectors

  private:
    const vn_TracedGroup &group;
    int64_t nbPoints;
};

// How the tracer divides a surface into triangles
struct vn_TracedApproximation {
    enum { NONE, PARAMETRIC, SPATIAL, CURVATURE }; // by parameters, by length, by distance and angle
    int method;
    bool dependsOnView;
    float length, distance, angle;
    bool isLimited;
    int minSubdivisions, maxSubdivisions;
    double stepsU, stepsV; // for each segment and degree
};
void vn_writeApproximation(const vn_TracedApproximation &approximation, double trimSteps,
                           const char *surface);
