#pragma once

#include <math.h>

#include <vector>

#include "core/matter/render/framestate.h"
#include "core/render/sampling/tag_rows.h"
#include "core/system/alloc.h"

// Collects the samples of several moments (vn_Moment). A pixel is the mean of the samples around it, as in other
// pictures, but these belong to different times. The result replaces pixels of the sharp picture only where the two
// differ, so that everything that stands still looks the same as without motion blur.
class vn_Exposure
{
  public:
    // Margin in pixels around a part of the picture, so that its blocks get the same samples as in the whole picture
    static constexpr int margin = 24;

    vn_Exposure(); // for the rendered area

    // Takes the samples of the moment in VN_database; the frame must be ready for sampling
    void add();

    // Call it if the samples so far show the moment at which the shutter opens, one for each place: later samples are
    // compared with them. Otherwise they are compared with the sharp picture, whose samples must lie in the same places
    void beginMovement();

    // Takes samples without adding them, and compares them with those of the last call, which must lie in the same
    // places. Marks differences as movement, which includes moving shadows; returns true if there are any
    bool findMovement();
    void setMovement(float left, float right, float low, float high); // marks these samples as moving

    // Restricts further samples to places where something moves and the samples so far differ; false: there are none.
    // `movement`: the largest movement between two of the moments so far, in pixels
    bool restrictToVaryingPixels(float movement);

    // Call it after the last sample. All places were sampled in `firstRounds`, varying ones in
    // `laterRounds`, too
    void end(int firstRounds, int laterRounds);

    // Call it when the sharp picture is ready for sampling
    void beginPicture();
    bool isSharpWanted(const vn_PictureArea &tile) const; // false: its samples may have any colour
    void addMovement(VN_RGBAZO *samples, int line) const; // replaces pixels from VN_database.colMin on

    bool isEverythingMoving = false; // no sharp picture is needed, and background can take its place
    vn_TagRows tags;

  private:
    static constexpr int blockSize = 8; // blocks are selected for further samples, not single pixels

    using Colour = float __attribute__((vector_size(16))); // red, green, blue, alpha

    struct Pixel {
        Colour sum = {};
        float z = vn_noDistance;
        float least = INFINITY, most = -INFINITY; // of a sum of brightness and alpha
        float blur = 0;                           // sum of the blur that vn_FocusBlur has left to do

        void add(const VN_RGBAZO &sample, float weight);
    };
    struct Blocks {
        int left, low, width, height;
        std::vector<char> has;

        explicit Blocks(const vn_PictureArea &area);
        char *rowOf(int line) { return &has[size_t(line / blockSize - low) * width]; }
        const char *rowOf(int line) const { return const_cast<Blocks *>(this)->rowOf(line); }
        void set(int firstColumn, int lastColumn, int firstLine, int lastLine);
    };

    struct Changes {
        float largest;
        int count; // of pixels
    };

    struct Bounds { // the part that differs from the background, in pixels
        int left = 1 << 24, right = -1, low = 1 << 24, high = -1;

        void add(int left, int right, int low, int high);
    };

    void sample();
    void addSamplesTo(int line, const vn_PictureArea &grid);
    bool isWanted(const vn_PictureArea &tile) const;
    float weightAt(int column, int line) const
    {
        return weights[int(wanted.rowOf(line)[column / blockSize - wanted.left])];
    }
    Colour colourOf(int column, int line) const;
    Colour softColourOf(int column, int line, float &z) const;
    Changes changesAround(int column, int line) const;
    bool isAllWanted() const;                  // whether the whole sharp picture is needed
    bool isKnown(int column, int line) const;  // whether the pixel is known without the sharp picture
    size_t indexOf(int column, int line) const // index in `pixels` and `still`
    {
        return size_t(line - area.low) * area.width + size_t(column - area.left);
    }

    const vn_PictureArea area;
    std::vector<Pixel, VN_LargeAllocator<Pixel>> pixels;
    std::vector<Colour> still; // the pixels when the shutter opens; empty: the sharp picture shows them
    Blocks moving, wanted;
    std::vector<VN_RGBAZO, VN_LargeAllocator<VN_RGBAZO>> momentSamples; // samples of the current moment
    float weights[2];   // sum of the weights in a pixel, without and with further samples
    int apart = 1;      // pixels between two samples of a moment
    Bounds seen, shown; // in the sharp picture, and in all moments together
};
