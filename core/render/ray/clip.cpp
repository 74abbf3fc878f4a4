#include "core/render/ray/clip.h"

#include <vector>

#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/ray/scanlines.h"
#include "core/render/render_flags.h"
#include "core/system/vector_operators.h"

static float blend(float a, float b, float t)
{
    return a + (b - a) * t;
}

static VN_Vector blend(const VN_Vector &a, const VN_Vector &b, float t)
{
    return a + (b - a) * t;
}

static uint32_t blendColour(uint32_t a, uint32_t b, float t)
{
    uint32_t colour = 0;
    for (int shift = 0; shift < 32; shift += 8)
        colour |= uint32_t(blend(float(a >> shift & 255), float(b >> shift & 255), t) + 0.5f) << shift;
    return colour;
}

// Cuts one triangle, and keeps its new vertices in the frame's memory.
class Cutter
{
  public:
    Cutter(const tn &triangle, const __VN_Model *model)
        : polygon(triangle.vertex, triangle.vertex + 3),
          nbPairs(triangle.material->nbTexture2D + model->nbTxt)
    {
    }

    // Keeps what is farther (side 1) or nearer (side -1) than the plane at z.
    void cut(float z, float side)
    {
        std::vector<VN_RVertex *> kept;
        for (size_t i = 0; i < polygon.size(); ++i) {
            VN_RVertex *from = polygon[i], *to = polygon[(i + 1) % polygon.size()];
            const float a = (z - from->camPosition.z) * side, b = (z - to->camPosition.z) * side;
            if (a >= 0)
                kept.push_back(from);
            if ((a < 0 && b > 0) || (a > 0 && b < 0))
                kept.push_back(between(*from, *to, a / (a - b)));
        }
        polygon = kept;
    }

    std::vector<VN_RVertex *> polygon;

  private:
    VN_RVertex *between(const VN_RVertex &a, const VN_RVertex &b, float t)
    {
        auto *vertex = vn_fromArena<VN_RVertex>(1);
        *vertex = a;
        vertex->position = blend(a.position, b.position, t);
        vertex->normal = blend(a.normal, b.normal, t);
        vertex->camPosition = blend(a.camPosition, b.camPosition, t);
        vertex->camNormal = blend(a.camNormal, b.camNormal, t);
        if (const float size = length(vertex->camNormal); size != 0)
            vertex->camNormal *= 1 / size;
        vertex->color = blendColour(a.color, b.color, t);
        VN_worldToPrsp2(&vertex->camPosition, &vertex->screen);

        if (a.tcoords && b.tcoords && nbPairs > 0) {
            vertex->tcoords = vn_fromArena<__VN_Tcoord>(nbPairs);
            for (int i = 0; i < nbPairs; ++i)
                vertex->tcoords[i] = {blend(a.tcoords[i].u, b.tcoords[i].u, t),
                                      blend(a.tcoords[i].v, b.tcoords[i].v, t)};
            VN_stats.tcoords += nbPairs;
        }
        ++VN_stats.vertices;
        return vertex;
    }

    const int nbPairs;
};

void vn_fileClipped(const tn &triangle, const __VN_Model *model)
{
    Cutter cutter(triangle, model);
    cutter.cut(VN_database.nearZ, 1);
    cutter.cut(VN_database.farZ, -1);

    const std::vector<VN_RVertex *> &polygon = cutter.polygon;
    for (size_t i = 2; i < polygon.size(); ++i) {
        tn *part = vn_fromArena<tn>(1);
        *part = triangle;
        part->vertex[0] = polygon[0];
        part->vertex[1] = polygon[i - 1];
        part->vertex[2] = polygon[i];
        part->renderFlags &= ~uint32_t{VN_RENDER_HIDDEN_FROM_EYE};
        vn_trianglePlane(part);
        vn_fileByScanline(part, 1);
        ++VN_stats.triangles;
    }
}
