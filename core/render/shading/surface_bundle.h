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

// Most samples show an opaque surface. Eight of one material are coloured at once, digit by digit as vn_shade colours them one
// by one: only their textures, fog and fade go point by point. What they mirror is coloured the same way, all at once.
class vn_SurfaceBundle
{
  public:
    explicit vn_SurfaceBundle(int mirrors = 0) : mirrors(mirrors) {}

    static bool isOpaque(uint32_t renderFlags, const __VN_Material &material)
    {
        return !(renderFlags & VN_RENDER_SEE_THROUGH) && vn_isLit(material);
    }
    static bool isOpaque(const tn &triangle) { return isOpaque(triangle.renderFlags, *triangle.material); }

    // Up to vn_mostBundled hits; their colours go there
    void add(const VN_Ray &hit, VN_RGBAZO *colour);
    void add(const VN_Vectors &directions, const VN_Floats &distances, const VN_Floats (&weights)[3],
             const tn *const (&triangles)[8], VN_RGBAZO *colours); // eight of one material, from the eye

    // Or, but not both at once, looks of surfaces that are seen before or behind others
    static bool hasLook(const tn &triangle);
    void add(const VN_Ray &hit, vn_Look *look);

    void colour(); // all of them; the next ones begin

  private:
    struct Eight {
        const __VN_Material *material;
        int count;
        uint32_t flags; // of all triangles together
        const tn *triangles[8];
        VN_RGBAZO *colours[8];
        vn_Look *looks[8]; // of those without a colour

        // The rays with their hits
        VN_Vectors origin, direction;
        VN_Floats distance, weights[3];
        VN_Floats share, pathLength;
        VN_Ints depth;

        VN_Vectors point, normal; // towards the ray
        VN_Ints isBack;           // of the triangle
        VN_Vectors facing;        // its own normal, not unit
        VN_Vectors wayFrom;       // to the lights

        struct {
            vn_LightOf<VN_Vectors> diffuse, specular;
            VN_Floats reflect;
        } terms;                    // of the material and its textures
        vn_LightOf<VN_Vectors> sum; // the colour that came together so far
        VN_Floats opacity, alpha;

        // Of the light in hand
        vn_ShineOf<VN_Vectors> shine;
        VN_Ints isReached;

        // In the mirror, where one would see it
        VN_Ints isMirror;
        VN_Vectors mirrored; // the direction
        VN_RGBAZO seen[8];

        void look(float covered);
        void lookCloser();
        void lookAt(const light &source);
        void addLight();
        void lookIntoMirror();
        void addAir();
        void finish();
    };

    void add(const VN_Ray &hit, VN_RGBAZO *colour, vn_Look *look);
    template <class Visit>
    void forReached(Visit visit);
    void castShadows(const light &source);
    void addLights();
    void addReflections();
    void colourMirrored(VN_Ray *rays, const tn *const *from, int count, VN_RGBAZO *const *colours);

    int nbEights = 0;
    std::vector<Eight> eights{vn_mostBundled};
    vn_LightRays ways; // to the light in hand

    // What is seen in mirrors: opaque surfaces together, the others one by one
    const int mirrors; // in which these are seen one in the other
    std::unique_ptr<vn_SurfaceBundle> next;
    vn_SecondaryRays secondaryRays;
};
