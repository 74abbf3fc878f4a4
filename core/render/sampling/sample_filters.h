#pragma once

#include <vector>

#include "core/render/sampling/sample_rows.h"

// Filters that turn samples into pixels.

// Computes each pixel as the weighted mean of the samples around it (VN_database.filter)
void vn_joinSamples(const vn_SampleRows &samples, const vn_SampleRows &pixels, int low, int high);

// Depth of field: spreads each sample by its distance from the focus. If samples are taken at several moments, those of
// one moment are farther apart, and the same blur contains fewer of them. A blur that is hardly wider than these gaps
// is applied later, when all moments are together: VN_RGBAZO::o then holds its radius, in gaps
class vn_FocusBlur
{
  public:
    vn_FocusBlur();
    void blur(const vn_SampleRows &samples, const vn_SampleRows &blurred, int low, int high) const;

  private:
    struct Neighbour {
        int column, row;
        float weight;
    };
    struct Run { // samples of a row that have the same blur, from the first column to the last
        int first, last, radius;
    };

    static float radiusForLater(int radius); // the radius to apply later, in gaps; 0: the blur is applied now
    float squaredReach(int radius) const;
    float blurOf(const vn_SampleRows &samples, int column, int row) const;
    int radiusOf(float blur) const;
    std::vector<Run> softRuns(const vn_SampleRows &samples, int row, int left, int right) const;
    void spreadOver(const vn_SampleRows &samples, const std::vector<Run> *soft, int column, int row,
                    VN_RGBAZO &ground) const;
    void blurSample(const vn_SampleRows &samples, int column, int row, int width, VN_RGBAZO &result) const;

    int radius, apart;           // in samples of the sharp picture
    int around;                  // the radius, in samples of this moment
    float rest;                  // the part of a wide blur for later, or fine lines would leave a grid
    std::vector<Neighbour> near; // offsets of samples whose blur may reach a sharp one
};
