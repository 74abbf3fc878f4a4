/*
 * Turns a hit on a triangle into a vn_Surface, either from weights that already add up to 1 or
 * from a ray, and computes the normal there from the same weights. Point and normal are read from
 * the vertices' camPosition and camNormal, which must be set before.
 */
#include "core/render/shading/surface.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/model/model.h"
#include "core/render/ray.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/shading/light_formulas.h"

// The model is needed only for its textures; everything else is stored in the triangle.
static const __VN_Model *texturedModel(const tn &triangle)
{
    // A null model spares untextured triangles the lookup in the dictionary.
    if (!(triangle.renderFlags & VN_RENDER_TEXTURED))
        return nullptr;
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::models, triangle.elemIndex);
    return vn_modelOf(elem);
}

vn_Surface::vn_Surface(const tn &triangle, const VN_Vector &point, const float (&weights)[3])
    : triangle(&triangle), material(triangle.material), model(texturedModel(triangle)), point(point),
      facing(vn_TrianglePlane(triangle).normal), weights{weights[0], weights[1], weights[2]},
      work(material->work)
{
}

vn_Surface::vn_Surface(const VN_Ray &ray)
    : triangle(ray.triangle), material(triangle->material), model(texturedModel(*triangle)),
      facing(vn_TrianglePlane(*triangle).normal), work(material->work)
{
    // Weights of 2, 1 and 1 have the sum 4, so they become 0.5, 0.25 and 0.25.
    const float scale = 1 / (ray.weights[0] + ray.weights[1] + ray.weights[2]);
    for (int i = 0; i < 3; ++i)
        weights[i] = ray.weights[i] * scale;
    const VN_Vector corners[3] = {triangle->vertex[0]->camPosition, triangle->vertex[1]->camPosition,
                                  triangle->vertex[2]->camPosition};
    // Comes last, since it needs the scaled weights.
    point = vn_onTriangle(ray.origin + ray.t * ray.direction, corners, facing, weights);
}

VN_Vector vn_surfaceNormal(const vn_Surface &surface, bool smooth)
{
    const VN_RVertex *const(&vertex)[3] = surface.triangle->vertex;
    if (!smooth)
        return vertex[0]->camNormal;
    const VN_Vector normals[3] = {vertex[0]->camNormal, vertex[1]->camNormal, vertex[2]->camNormal};
    return vn_smoothNormal(normals, surface.weights);
}
