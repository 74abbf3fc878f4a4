#pragma once

#include <vector>

#include "core/render/sampling/sample_rows.h"

// From samples to the picture.

// Each pixel is the weighted mean of the samples around it (VN_database.filter)
void vn_joinSamples(const vn_SampleRows &samples, const vn_SampleRows &pixels, int low, int high);

// Depth of field: each sample spreads as far as its distance from the focus says. At one moment of several they lie farther apart,
// and the same blur takes fewer of them. One that is hardly wider than these gaps waits until all moments are together:
// VN_RGBAZO::o has its radius then, in gaps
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

    static float leftOf(int radius); // 0: it is blurred at once
    float reach(int radius) const;
    float blurOf(const vn_SampleRows &samples, int column, int row) const;
    int radiusOf(float blur) const;
    void spreadOver(const vn_SampleRows &samples, int column, int row, VN_RGBAZO &ground) const;

    int radius, apart;           // in samples of the sharp picture
    int around;                  // the radius, in samples that are taken
    float rest;                  // of a wide blur that waits, too: else fine lines would leave a grid
    std::vector<Neighbour> near; // those whose blur may reach a sharp sample
};
