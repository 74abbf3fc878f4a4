#pragma once

#include <stdio.h>

struct VN_RGBAZO;

// Finished lines become bytes and go to the picture file, the depth file and the screen.

// A line from its samples, of which the first lies in that column. On any thread; with VN_ren.dither from the top down
void vn_finishLine(int line, int column, const VN_RGBAZO *samples, int count);

// Puts it out, from the top down: each call takes VN_database.line for its own and counts it down. `count` columns from
// `start` on belong to the picture (a sub-region has fewer), whose lowest line is fbOffset. depths: null unless VN_ren.zinfo
void VN_Output(int start, int fbOffset, int count, FILE *depths);
