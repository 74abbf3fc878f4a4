#pragma once

#include <functional>

#include "core/matter/render/framestate.h"

class vn_Exposure;
class vn_TagRows;
struct slice;
struct VN_Ray;

// Colours a prepared frame, VN_update's, line by line from the top, and hands the lines to VN_Output: with a fixed
// number of samples a pixel, or with few where the colour changes little. All cores work, and the picture is the same
// for any number of them. Lines that show nothing are written as background. An exposure adds what moves
void VN_sample(vn_Exposure *exposure = nullptr);
void VN_supersample(vn_Exposure *exposure = nullptr);

// The lines that show something, for whoever else wants them: rows of samples by picture column, from the top down, on
// the caller's thread
void vn_samplePicture(int adaptive, const std::function<void(VN_RGBAZO *row, int line)> &write);

// At one moment of several: what is taken then, by the rows of its own grid, on any thread. Samples that aren't wanted have any
// colour
void vn_sampleMoment(vn_TagRows &tags, const std::function<bool(const vn_PictureArea &tile)> &isWanted,
                     const std::function<void(const VN_RGBAZO *samples, int row)> &take);

// The colour along one direction, made unit length in place. The candidates are chained by `nextPixel`; with reorder 1
// they come back farthest first, which makes the next call quick. rays: room for 100, of which the first are the
// surfaces met
void VN_Sample(slice *candidates, VN_Vector *direction, int reorder, VN_RGBAZO *result, VN_Ray *rays);
