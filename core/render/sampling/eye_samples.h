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

// A rectangle of samples; each row begins `rowStep` samples after the one below it
struct vn_SampleTile {
    int first, width, height, rowStep;
};

// Samples of the picture: the directions of their eye rays, the surfaces that these hit, and the colours. Triangles are
// tested against the samples one after the other, in the order in which they are binned.
class vn_EyeSamples
{
  public:
    // Begins with new samples. Triangles are referred to by their index in `surfaces`, which must stay unchanged until
    // all colours are known. Of coinciding surfaces the uppermost is seen (coinciding_surfaces.h)
    void begin(int count, const std::vector<tn *> &surfaces);
    void aim(int sample, float column, float row);          // sets the position in the frame's grid
    void aimRow(int first, int count, int column, int row); // adjacent samples; rows from the bottom up

    // Tests one triangle against a tile of samples, or many triangles against one row; `which` holds their indexes.
    // Triangles must come in ascending order of their indexes
    void intersect(const vn_EyeTriangle &triangle, int32_t number, const vn_SampleTile &tile);
    void intersect(const vn_EyeTriangle *triangles, const int32_t *which, int32_t count, int first, int last);
    void finish(); // call it after all triangles

    // Computes the colours of up to vn_mostBundled samples, which takes less time than one by one. The colours of each
    // row are stored from `rows` on
    void colour(const vn_SampleTile &tile, VN_RGBAZO *const *rows);

    // Returns the element indexes of the models that a sample shows, from near to far; valid until the next call
    const std::vector<int32_t> &models(int sample);

  private:
    struct Hit {
        float key; // 1 / distance
        float weights[3];
        int32_t triangle; // index in `triangles`
    };
    // Surfaces that others may show through are collected until all are known.
    struct Layer {
        int sample;
        Hit hit;
    };

    bool isOpaque(int sample) const;
    bool addEight(int first, VN_RGBAZO *colours);
    void lookAtLayers(const int *samples, int count);
    void colourOthers(const int *samples, int count, VN_RGBAZO *const *colours);
    VN_RGBAZO colourLayers(int sample, const vn_SurfaceLook *itsLooks);
    bool hasLook(const Hit &hit) const; // whether its own colour can be computed before those behind it

    Hit opaqueHit(int sample) const; // the nearest opaque one
    VN_Vector directionOf(int sample) const
    {
        return {direction[0][sample], direction[1][sample], direction[2][sample]};
    }

    // The state of eight samples
    struct Eight {
        vn_EyeRays rays;
        VN_Floats key, weights[3];
        VN_Ints nearest;

        void intersect(const vn_EyeTriangle &triangle, int32_t number, const VN_Ints &which,
                       tn *const *triangles);
    };
    void readEight(int first, Eight &eight) const;
    void writeEight(int first, const Eight &eight);
    void intersectOpaque(const vn_EyeTriangle &triangle, int32_t number, const vn_SampleTile &tile);
    void intersectOpaque(const vn_EyeTriangle *prepared, const int32_t *which, int32_t count, int first,
                         int last);
    void intersectLayer(const vn_EyeTriangle &triangle, int32_t number, int first, int last);
    bool isBefore(const Hit &hit, const Hit &other, int sample) const;
    bool isJoined(const Hit &hit) const;
    void gather(int sample);
    void measureShares();
    VN_Ray rayTo(const Hit &hit, int sample) const;
    VN_RGBAZO shade(size_t number, int sample, const VN_RGBAZO &behind) const; // one of `hits`

    std::vector<float> direction[3], key, weights[3];
    std::vector<int32_t> nearest; // triangle of each sample, -1: none
    tn *const *triangles;
    std::vector<Layer> layers;
    std::vector<char> isLayered; // for each sample; empty if there are no layers
    std::vector<Hit> hits;       // of the current sample
    std::vector<float> shares;   // of the hits that matter
    struct VisibleSurfaces {
        std::vector<Hit> hits;
        std::vector<float> shares;
    };
    std::vector<VisibleSurfaces> sights{vn_mostBundled}; // of the samples that are coloured together
    std::vector<vn_SurfaceLook> looks;                   // for each share in `sights`
    std::vector<int32_t> seen;

    vn_SurfaceBundle surfaces;
    vn_SecondaryRays secondaryRays;
    const VN_Ray *tracedRay; // to the current sample's opaque surface, if its secondary rays have been traced
};
