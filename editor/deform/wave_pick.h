#pragma once

struct __VN_Model;
struct wave_list_struct;

// Functions that wait for the user to pick a wave or model; null: cancelled

__VN_Model *vn_waveGetMdl();
wave_list_struct *vn_waveGetWave();
__VN_Model *waveGetSpl();                     // a spline model
wave_list_struct *vn_waveFindFromSelection(); // returns the selected wave without waiting; null: none
