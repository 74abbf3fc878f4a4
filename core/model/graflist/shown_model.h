#pragma once

struct __VN_Model;

int vn_modelHasSurface(const __VN_Model *model);
int vn_modelShowsLines(const __VN_Model *model); // 0: the show flags hide it
int vn_isControl(const __VN_Model *model); // 1: a bound of an envelope, which only shapes others
