#pragma once

#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"

struct __VN_Grafport;

// Conversion between distances from a camera and the depth values that are drawn

struct VN_DepthRange {
    float near, far;
    bool valid() const { return near < far; }
};

enum VN_DepthReference { VN_DEPTH_SELECTED, VN_DEPTH_ALL, VN_DEPTH_CAMERA };

// Returns the distances of the nearest and the farthest model, or of the camera's clipping planes.
// reference: a VN_DepthReference
VN_DepthRange vn_depthRange(const VN_Camera &camera, int reference);

// Returns reference if it has a valid range, else the next VN_DepthReference that has one. VN_DEPTH_CAMERA is the last.
int vn_validDepthReference(const VN_Camera &camera, int reference);

// Computes dcNear and dcFar. Call this after the clipping planes moved
void VN_depthcueValidateNearFar(__VN_Grafport *view);

class VN_DepthScale
{
  public:
    explicit VN_DepthScale(const VN_Camera &camera)
        : orthographic(camera.mode == VN_CAMERA_ORTHOGRAPHIC), near(camera.nearPlane),
          steps(FARTHEST / std::max(camera.farPlane - camera.nearPlane, 1e-6f))
    {
    }
    int depthAt(float distance) const
    {
        const float depth = orthographic ? (distance - near) * steps : (1 - near / distance) * FARTHEST;
        return int(std::clamp(std::isfinite(depth) ? depth : 0, 0.0f, FARTHEST));
    }
    float distanceOf(int depth) const
    {
        return orthographic ? near + float(depth) / steps
                            : near / std::max(1 - float(depth) / FARTHEST, 1e-7f);
    }

  private:
    static constexpr float FARTHEST = 8388607;
    bool orthographic;
    float near, steps;
};
