#pragma once

#include <vector>

#include "core/matter/render/rendertri.h"
#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/render_flags.h"
#include "core/render/shading/light_formulas.h"
#include "core/system/lane_vectors.h"

// Most samples show an opaque surface that has no textures and reflects nothing. Eight of one material are coloured at once,
// digit by digit as vn_shade colours them one by one.
class vn_PlainSurfaces
{
  public:
    // Whether the frame has any: fade, fog and lights for a few models take a closer look at each sample
    static bool areThere();
    static bool isPlain(const tn &triangle)
    {
        constexpr uint32_t others = VN_RENDER_TEXTURED | VN_RENDER_MAPPED_REFLECTION |
                                    VN_RENDER_TRACED_REFLECTION | VN_RENDER_SEE_THROUGH;
        return !(triangle.renderFlags & others) && vn_isLit(*triangle.material);
    }

    // Up to vn_mostBundled, each with the hit of a ray from the eye; its colour goes there
    void add(const VN_Vector &direction, float key, const float (&weights)[3], const tn *triangle,
             VN_RGBAZO *colour);
    void add(const VN_Vectors &directions, const VN_Floats &keys, const VN_Floats (&weights)[3],
             const tn *const (&triangles)[8], VN_RGBAZO *colours); // eight of one material
    void colour();                                                 // all of them; the next ones begin

  private:
    struct Eight {
        const __VN_Material *material;
        int count;
        const tn *triangles[8];
        VN_RGBAZO *colours[8];

        VN_Vectors direction;
        VN_Floats key, weights[3];
        VN_Vectors corners[3], normals[3]; // of the triangles
        VN_Vectors point, normal;          // towards the ray
        VN_Vectors wayFrom;                // to the lights
        vn_LightOf<VN_Vectors> sum;        // of the lights
        VN_Floats alpha;

        // Of the light in hand
        vn_ShineOf<VN_Vectors> shine;
        VN_Ints isReached;

        void look(float covered);
        void lookAt(const light &source);
        void addLight();
        void finish();
    };

    template <class Visit>
    void forReached(Visit visit);
    void castShadows(const light &source);

    int nbEights = 0;
    std::vector<Eight> eights{vn_mostBundled};
    VN_Ray ways[vn_mostBundled] = {}; // to a light; only where they lead changes
};
