#pragma once

#include <stdint.h>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/render/ray.h"
#include "core/render/ray/eye_triangle.h"
#include "core/render/sample.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/surface_bundle.h"

struct __VN_Material;
struct tn;

// Samples in rows, each `rowStep` after the one below it
struct vn_SampleTile {
    int first, width, height, rowStep;
};

// Samples of the picture: where their eye rays go, what these meet, and what colour comes of it. The triangles go over
// the samples one after the other, in the order in which they are filed.
class vn_EyeSamples
{
  public:
    // Each surface goes by its number from now on; they stay until all colours are known. Of those in one place the uppermost is
    // seen (one_place.h)
    void begin(int count, const std::vector<tn *> &surfaces);
    void aim(int sample, float column, float row);          // a place in the frame's grid
    void aimRow(int first, int count, int column, int row); // samples side by side, rows from below in turn

    // One triangle with a tile of samples, or many triangles with one row: those that `which` numbers. They come in the
    // order of their numbers
    void meet(const vn_EyeTriangle &triangle, int32_t number, const vn_SampleTile &tile);
    void meet(const vn_EyeTriangle *triangles, const int32_t *which, int32_t count, int first, int last);
    void finish(); // when all triangles have come

    // Up to vn_mostBundled at once: together they take less time. A row's colours go side by side to where `rows` says
    void colour(const vn_SampleTile &tile, VN_RGBAZO *const *rows);

    // Element indexes of the models that a sample shows, near to far; until the next call
    const std::vector<int32_t> &models(int sample);

  private:
    struct Hit {
        float key; // 1 / distance
        float weights[3];
        int32_t triangle; // number in `triangles`
    };
    // Surfaces that something may show through are kept aside until all are known.
    struct Layer {
        int sample;
        Hit hit;
    };

    bool isOpaque(int sample) const;
    bool addEight(int first, VN_RGBAZO *colours);
    void lookAtLayers(const int *samples, int count);
    void colourOthers(const int *samples, int count, VN_RGBAZO *const *colours);
    VN_RGBAZO colourLayers(int sample, const vn_Look *itsLooks);
    bool hasLook(const Hit &hit) const; // known before what lies behind it

    Hit opaqueHit(int sample) const; // the nearest
    VN_Vector directionOf(int sample) const
    {
        return {direction[0][sample], direction[1][sample], direction[2][sample]};
    }

    // What eight samples have met so far
    struct Eight {
        vn_EyeRays rays;
        VN_Floats key, weights[3];
        VN_Ints nearest;

        void meet(const vn_EyeTriangle &triangle, int32_t number, const VN_Ints &which, tn *const *triangles);
    };
    void readEight(int first, Eight &eight) const;
    void writeEight(int first, const Eight &eight);
    void meetOpaque(const vn_EyeTriangle &triangle, int32_t number, const vn_SampleTile &tile);
    void meetOpaque(const vn_EyeTriangle *prepared, const int32_t *which, int32_t count, int first, int last);
    void meetLayer(const vn_EyeTriangle &triangle, int32_t number, int first, int last);
    bool isBefore(const Hit &hit, const Hit &other, int sample) const;
    bool isJoined(const Hit &hit) const;
    void gather(int sample);
    void measureShares();
    VN_Ray rayTo(const Hit &hit, int sample) const;
    VN_RGBAZO shade(size_t number, int sample, const VN_RGBAZO &behind) const; // one of the hits

    std::vector<float> direction[3], key, weights[3];
    std::vector<int32_t> nearest; // triangle of each sample, -1 none
    tn *const *triangles;
    std::vector<Layer> layers;
    std::vector<char> isLayered; // of each sample; empty without layers
    std::vector<Hit> hits;       // of the sample in hand
    std::vector<float> shares;   // of those that count
    struct Sight {
        std::vector<Hit> hits;
        std::vector<float> shares;
    };
    std::vector<Sight> sights{vn_mostBundled}; // of samples that are coloured together
    std::vector<vn_Look> looks;                // for each share of all of these
    std::vector<int32_t> seen;

    vn_SurfaceBundle surfaces;
    vn_SecondaryRays secondaryRays;
    const VN_Ray *ahead; // to the opaque surface of the sample in hand, when its secondary rays are traced
};
