#pragma once

#include <stdio.h>

struct VN_RGBAZO;

// Finished lines become bytes and go to the picture file, the depth file and the screen. They come from the top down;
// each call takes VN_database.line for its own and counts it down.

// A row of samples by picture column. `count` columns from `start` on belong to the picture (a sub-region has fewer),
// whose lowest line is fbOffset. depths: null unless VN_ren.zinfo
void VN_Output(VN_RGBAZO *row, int start, int fbOffset, int count, FILE *depths);

// A line that shows nothing: VN_ren.bgcolor as it is, and no depth
void vn_outputBackground(int start, int fbOffset, int count, FILE *depths);
