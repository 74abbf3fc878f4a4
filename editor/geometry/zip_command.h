#pragma once

struct VN_Event;

void vn_patchZip(VN_Event *event); // a band between two surfaces, from the points that the user picks
