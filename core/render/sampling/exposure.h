#pragma once

#include <math.h>

#include <vector>

#include "core/matter/render/framestate.h"
#include "core/render/sampling/tag_rows.h"
#include "core/system/alloc.h"

// Gathers the samples of several moments (vn_Moment). Each pixel is the mean of the samples around it, as in other pictures,
// whenever they were taken. What comes of it is laid over the sharp picture, and only where the two differ: so all that stands
// still looks as it does without blur.
class vn_Exposure
{
  public:
    // Around a part, so that its blocks get what they get in the whole picture
    static constexpr int margin = 24;

    vn_Exposure(); // of the area that is rendered

    // Of a frame that is ready to be sampled, what the moment in VN_database takes
    void add();

    // The samples so far, one for each place, are of the moment at which the shutter opens: those that come are compared with
    // them. Without them, with the sharp picture, whose samples then have to lie in the same places
    void beginMovement();

    // The same without keeping it: all samples lie where those of the last call lay, and where they differ something moves, be it
    // a shadow
    bool findMovement();
    void setMovement(float left, float right, float low, float high); // within these samples, too

    // From now on only where something moves, and the samples so far differ. False: nowhere. `way`: how far things got between two
    // of these moments, in pixels
    bool goOnWhereItVaries(float way);

    // A share of the samples has come `first` times everywhere, and `more` times where they differed
    void end(int first, int more);

    // When the sharp picture is ready to be sampled
    void beginPicture();
    bool isSharpWanted(const vn_PictureArea &tile) const; // of its samples: the others may have any colour
    void addMovement(VN_RGBAZO *samples, int line) const; // to a line of it, from VN_database.colMin on

    bool isOfAll = false; // nothing stands still: no sharp picture is needed, and background will do
    vn_TagRows tags;

  private:
    static constexpr int blockSize = 8; // what is sampled more is chosen by blocks

    using Colour = float __attribute__((vector_size(16))); // red, green, blue, alpha

    struct Pixel {
        Colour sum = {};
        float z = vn_noDistance;
        float least = INFINITY, most = -INFINITY; // of brightness and alpha together
        float blur = 0;                           // sum of what vn_FocusBlur has left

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

    struct Bounds { // of what differs from the background, in pixels
        int left = 1 << 24, right = -1, low = 1 << 24, high = -1;

        void add(int left, int right, int low, int high);
    };

    void sample();
    void addTo(int line, const vn_PictureArea &grid);
    bool isWanted(const vn_PictureArea &tile) const;
    float weightAt(int column, int line) const
    {
        return weights[int(wanted.rowOf(line)[column / blockSize - wanted.left])];
    }
    Colour colourOf(int column, int line) const;
    Colour softColourOf(int column, int line, float &z) const;
    Changes changesAround(int column, int line) const;
    bool isAllWanted() const;                  // of the sharp picture
    bool isSure(int column, int line) const;   // whatever the sharp picture shows there
    size_t placeOf(int column, int line) const // in `pixels` and `still`
    {
        return size_t(line - area.low) * area.width + size_t(column - area.left);
    }

    const vn_PictureArea area;
    std::vector<Pixel, VN_LargeAllocator<Pixel>> pixels;
    std::vector<Colour> still; // pixels when the shutter opens; empty: as in the sharp picture
    Blocks moving, wanted;
    std::vector<VN_RGBAZO, VN_LargeAllocator<VN_RGBAZO>> taken; // at this moment
    float weights[2];   // in a pixel's sum: without more samples and with them
    int apart = 1;      // pixels from one sample of a moment to the next
    Bounds seen, shown; // of the sharp picture, and with those of all moments
};
