#pragma once

struct __VN_Model;
struct wave_list_struct;

// What the user picks for the commands of waves; null: cancelled

__VN_Model *vn_waveGetMdl();
wave_list_struct *vn_waveGetWave();
__VN_Model *waveGetSpl();                     // a model that shows a spline
wave_list_struct *vn_waveFindFromSelection(); // without a pick; null: none
