#pragma once

#include <memory>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/light_rays.h"
#include "core/render/render_flags.h"
#include "core/render/shading/light_formulas.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/shading.h"
#include "core/system/lane_vectors.h"

// Colours opaque surfaces, which most samples show, eight at a time if they have the same material. The results are
// identical to those of vn_shade; only textures, fog and fading are computed one by one. Surfaces in reflections are
// coloured in the same way.
class vn_SurfaceBundle
{
  public:
    explicit vn_SurfaceBundle(int mirrors = 0) : mirrors(mirrors) {}

    static bool isOpaque(uint32_t renderFlags, const __VN_Material &material)
    {
        return !(renderFlags & VN_RENDER_SEE_THROUGH) && vn_isLit(material);
    }
    static bool isOpaque(const tn &triangle) { return isOpaque(triangle.renderFlags, *triangle.material); }

    // Adds a hit; there may be up to vn_mostBundled. *colour gets its colour
    void add(const VN_Ray &hit, VN_RGBAZO *colour);
    void add(const VN_Vectors &directions, const VN_Floats &distances, const VN_Floats (&weights)[3],
             const tn *const (&triangles)[8], VN_RGBAZO *colours); // eight hits of eye rays on one material

    // In place of colours, it can compute the looks of surfaces in front of or behind others; one call of `colour`
    // can't do both
    static bool hasLook(const tn &triangle);
    void add(const VN_Ray &hit, vn_SurfaceLook *look);

    void colour(); // computes the colours of all hits, and removes them

  private:
    struct Eight {
        const __VN_Material *material;
        int count;
        uint32_t flags; // all flags of the triangles
        const tn *triangles[8];
        VN_RGBAZO *colours[8];
        vn_SurfaceLook *looks[8]; // for hits without a colour

        // The rays and their hits
        VN_Vectors origin, direction;
        VN_Floats distance, weights[3];
        VN_Floats share, pathLength;
        VN_Ints depth;

        VN_Vectors point, normal; // faces the ray
        VN_Ints isBack;           // the ray hits the back of the triangle
        VN_Vectors facing;        // the triangle's own normal, not normalized
        VN_Vectors bulge;         // from the triangle to the round surface that it approximates

        struct {
            vn_LightOf<VN_Vectors> diffuse, specular;
            VN_Floats reflect;
        } terms;                    // of the material, changed by textures
        vn_LightOf<VN_Vectors> sum; // sum of the light so far
        VN_Floats opacity, alpha;

        // The current light
        vn_ShineOf<VN_Vectors> shine;
        VN_Ints isReached;
        VN_Ints isGrazing; // vn_grazes
        VN_Vectors shadowRayDirection; // of vn_firstShadowRay
        VN_Floats shadowRayLength;

        // The reflections
        VN_Ints isMirror;
        VN_Vectors mirrored; // direction of the reflected ray
        VN_RGBAZO seen[8];

        vn_ShadowOrigin shadowOrigin(int lane) const;

        void findSurfaces(float covered);
        void applyTextures();
        void findReached(const light &source);
        unsigned aimAtLight();
        void castShadow(const light &source, int lane, vn_Obstacle known, vn_Obstacle obstacle);
        void addLight();
        void lookIntoMirror();
        void addAir();
        void finish();
    };

    void add(const VN_Ray &hit, VN_RGBAZO *colour, vn_SurfaceLook *look);
    template <class Visit>
    void forReached(Visit visit);
    void castShadows(const light &source);
    void addLights();
    void addReflections();
    void colourMirrored(VN_Ray *rays, const tn *const *from, int count, VN_RGBAZO *const *colours);

    int nbEights = 0;
    std::vector<Eight> eights{vn_mostBundled};
    vn_LightRays lightRays; // rays to the current light

    // Surfaces in reflections: opaque ones are coloured together, the others one by one
    const int mirrors; // number of reflections that led here
    std::unique_ptr<vn_SurfaceBundle> next;
    vn_SecondaryRays secondaryRays;
};
