#pragma once

#include <stdio.h>

struct VN_RGBAZO;

// Converts finished lines into bytes, and writes them to the picture file, the depth file and the screen.

// Converts the samples of a line, of which the first lies in `column`. Any thread may call it; with VN_ren.dither,
// lines must come from the top down
void vn_finishLine(int line, int column, const VN_RGBAZO *samples, int count);

// Writes line VN_database.line, and decreases that number: lines go from the top down. The picture has `count` columns
// from `start` on (fewer for a sub-region), and its lowest line is fbOffset. depths: null unless VN_ren.zinfo is set
void VN_Output(int start, int fbOffset, int count, FILE *depths);
