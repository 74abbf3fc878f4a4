#pragma once

#include <functional>

#include "core/matter/render/framestate.h"

class vn_Exposure;
class vn_TagRows;
struct slice;
struct VN_Ray;

// Colours a frame that VN_update has prepared, line by line from the top, and passes the lines to VN_Output. VN_sample
// takes a fixed number of samples for each pixel, VN_supersample only a few where the colour changes little. All cores
// work, and the picture is the same for any number of them. Empty lines are written as background. An exposure adds
// motion blur
void VN_sample(vn_Exposure *exposure = nullptr);
void VN_supersample(vn_Exposure *exposure = nullptr);

// Calls write(row, line) for the lines that show something, from the top down and on the caller's thread; `row` holds a
// sample for each column of the picture
void vn_samplePicture(bool adaptive, const std::function<void(VN_RGBAZO *row, int line)> &write);

// Takes the samples of one moment, and passes them on by the rows of its own grid, on any thread. Samples for which
// isWanted returns false have any colour
void vn_sampleMoment(vn_TagRows &tags, const std::function<bool(const vn_PictureArea &tile)> &isWanted,
                     const std::function<void(const VN_RGBAZO *samples, int row)> &take);

// Returns the colour in one direction, which is normalized in place. The candidates are chained by `nextPixel`. With
// reorder 1 the chain is sorted, the farthest first, which speeds up the next call. rays: room for 100 rays, of which
// the first ones get the surfaces that were hit
void VN_Sample(slice *candidates, VN_Vector *direction, int reorder, VN_RGBAZO *result, VN_Ray *rays);
