#pragma once

#include "core/deform/wave.h"
#include "core/model/model_types.h"
#include "core/system/vector.h"

// A wave at one time: what is the same for all points is found once, then each is moved by itself.
class vn_Ripple
{
  public:
    vn_Ripple(wave_list_struct *wave, float time, VN_ModelType type); // time in seconds

    bool runs() const { return height != 0; } // else no point moves
    bool needsNormals() const { return wave.displacement == VN_WAVE_MOVES_OUT; }

    // normal: of the surface there, of any length; null: it has none
    VN_Vector moved(const VN_Vector &point, const VN_Vector *normal) const;

  private:
    const wave_list_struct &wave;
    const bool isSpline;
    VN_Vector origin = {}, up = {}, on = {}, scale = {};
    float height = 0; // 0 outside its time
    float spread = 0;
    float front = 0; // how far the ripple has come
};

void vn_waveMoveGeometry(const vn_Ripple &ripple, VN_ModelType type, void *geometry);
