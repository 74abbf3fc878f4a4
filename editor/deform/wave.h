#pragma once

struct __VN_Model;
struct wave_list_struct;

// ---- Commands, and what the user picks for them; null: cancelled

wave_list_struct *vn_waveFindFromSelection(); // null: none
__VN_Model *vn_waveGetMdl();
wave_list_struct *vn_waveGetWave();
__VN_Model *waveGetSpl(); // a model that shows a spline
void VN_waveCreateItem();
void VN_waveEditItem();
void VN_waveAttachItem(int branch);
void VN_waveDetachItem();
void VN_waveChangeProfile();
void VN_waveFreeze();
