#pragma once

struct VN_Event;

void vn_patchZip(VN_Event *event); // makes a band between two surfaces, from points that the user picks
