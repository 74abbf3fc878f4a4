#pragma once

#include "core/deform/wave.h"
#include "core/model/model_types.h"
#include "core/system/vector.h"

// A wave at a time. Computes what all points have in common once, so that each point can then be moved separately.
class vn_Ripple
{
  public:
    vn_Ripple(wave_list_struct *wave, float time, VN_ModelType type); // time in seconds

    bool runs() const { return height != 0; } // false: no point moves
    bool needsNormals() const { return wave.displacement == VN_WAVE_MOVES_OUT; }

    // normal: of the surface at the point, of any length; null: there is no surface
    VN_Vector moved(const VN_Vector &point, const VN_Vector *normal) const;

  private:
    const wave_list_struct &wave;
    const bool isSpline;
    VN_Vector origin = {}, up = {}, direction = {}, scale = {};
    float height = 0; // 0 when the wave isn't running
    float spread = 0;
    float front = 0; // distance that the ripple has travelled
};

void vn_waveMoveGeometry(const vn_Ripple &ripple, VN_ModelType type, void *geometry);
