#pragma once

#include <math.h>

#include <vector>

#include "core/matter/render/framestate.h"
#include "core/render/sampling/tag_rows.h"
#include "core/system/alloc.h"

// A picture that gathers the samples of several moments (vn_Moment). Each pixel is the mean of the samples around it, as in
// other pictures, whenever they were taken.
class vn_Exposure
{
  public:
    vn_Exposure(); // of the area that is rendered

    // Of a frame that is ready to be sampled, what the moment in VN_database takes
    void add();

    // The same without keeping it: all samples lie where those of the last call lay, and where they differ something moves, be it
    // a shadow
    bool findMovement();
    void setMovement(float left, float right, float low, float high); // within these samples, too

    // From now on only where something moves, and the samples so far differ. False: nowhere
    bool goOnWhereItVaries();

    // A share of the samples has come `first` times everywhere, and `more` times where they differed
    void write(int first, int more);

  private:
    static constexpr int blockSize = 8; // what is sampled more is chosen by blocks

    using Colour = float __attribute__((vector_size(16))); // red, green, blue, alpha

    struct Pixel {
        Colour sum = {};
        float z = vn_noDistance;
        float least = INFINITY, most = -INFINITY; // of brightness and alpha together

        void add(const VN_RGBAZO &sample, float share);
    };
    struct Blocks {
        int left, low, width, height;
        std::vector<char> has;

        explicit Blocks(const vn_PictureArea &area);
        char *rowOf(int line) { return &has[size_t(line / blockSize - low) * width]; }
        const char *rowOf(int line) const { return const_cast<Blocks *>(this)->rowOf(line); }
        void set(int firstColumn, int lastColumn, int firstLine, int lastLine);
    };

    void sample();
    void addTo(int line, const vn_PictureArea &grid);
    bool isWanted(const vn_PictureArea &tile) const;
    Pixel *rowOf(int line) { return &pixels[size_t(line - area.low) * area.width]; }

    const vn_PictureArea area;
    std::vector<Pixel, VN_LargeAllocator<Pixel>> pixels;
    Blocks moving, wanted;
    std::vector<VN_RGBAZO, VN_LargeAllocator<VN_RGBAZO>> taken; // at this moment
    vn_TagRows tags;
};
