#pragma once

#include <stdint.h>

#include <vector>

#include "core/mrTrans/translation/geometry.h"

class vn_GroupText;

// What the groups of patches and NURBS surfaces share. The tracer cuts both itself, so textures lie over a grid of samples.

// Samples in the order in which a surface's parameters run, U faster
struct vn_TracedGrid {
    std::vector<VN_Vector> points; // at rest; none without textures
    std::vector<double> u, v;      // parameters; of a closed direction one more than samples
    size_t nU, nV;                 // samples
    double startU, endU, startV, endV;
};

class vn_TracedSurface
{
  public:
    vn_TracedSurface(const vn_TracedGroup &group, __VN_Model *model);

    // In this order. Control points come first, and each vector up to the ways has its vertex
    void writeVectors(vn_GroupText &out, const char *beforeTextures, const vn_TracedGrid &grid);
    void writeVertices(vn_GroupText &out) const;
    void writeTextures(vn_GroupText &out, const vn_TracedGrid &grid) const;

    const vn_TracedMaterial &material;
    const vn_TracedProjection projection;
    int64_t nbVertices = 0;
    int64_t nbWays = 0; // of what moves

  private:
    const vn_TracedGroup &group;
    int64_t nbPoints;
};

// What surfaces say of their triangles
struct vn_TracedApproximation {
    int method; // 1 by parameters, 2 by length, 3 by distance and angle
    bool dependsOnView;
    float length, distance, angle;
    bool isLimited;
    int least, most;
    double stepsU, stepsV; // a segment and degree
};
void vn_writeApproximation(const vn_TracedApproximation &approximation, double trimSteps,
                           const char *surface);
