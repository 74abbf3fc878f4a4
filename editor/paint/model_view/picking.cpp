// Finds what is below the pointer in the 3D view: the surface, and the pixel of its texture's picture

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist/shown_texture.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/render/sample.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "editor/paint/clips.h"
#include "editor/paint/model_view/parts.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// ---- Clips on polygons

// A material's own texture covers that of the whole model.
static bool hasLocalClip(const vn_ViewPoly &polygon)
{
    // A clip without a texture covers nothing, so the global clip stays visible on that material.
    return std::ranges::any_of(vn_paintSession->clips, [&polygon](const vn_PaintClip &clip) {
        return clip.texture && !clip.isGlobal && clip.material == polygon.material;
    });
}

static bool isOn(const vn_PaintClip &clip, const vn_ViewPoly &polygon)
{
    if (!clip.texture)
        return false;
    // With a global clip and one for material 3, a polygon of material 3 shows only the second,
    // and polygons of other materials show the global one.
    return clip.isGlobal ? !hasLocalClip(polygon) : clip.material == polygon.material;
}

bool vn_paintPolygonShowsClip(const vn_ViewPoly &polygon)
{
    return vn_paintSession->clip && isOn(*vn_paintSession->clip, polygon);
}

__VN_LclMap *vn_paintClipOfPolygon(const vn_ViewPoly &polygon)
{
    // The first match wins. A global and a local clip never match the same polygon, so the order
    // matters only between clips of the same kind.
    for (const vn_PaintClip &clip : vn_paintSession->clips)
        if (isOn(clip, polygon))
            return clip.texture;
    return nullptr;
}

// ---- Rays

namespace
{
struct Ray {
    // Both are in model space. `along` is not normalised: it reaches from the eye to the frustum's
    // plane, so a distance of 1 lies on that plane.
    VN_Vector from, along;
};

// Barycentric coordinates in a triangle; their sum is 1
struct Weights {
    // at[i] belongs to vertex[i] of the triangle. Outside the triangle at least one weight is
    // negative.
    float at[3];
};

// The rays through the pixels of the view, in model space
class PixelRays
{
  public:
    explicit PixelRays(const __VN_Model *model)
    {
        // The origin and size below are those of the current window, so the view's window has to
        // be current while they are read. Later calls use the copies.
        const vn_InModelView current;
        gl::getorigin(&left, &bottom);
        gl::getsize(&width, &height);
        VN_camMat(&vn_modelView.camera, axes);
        std::copy_n(vn_modelView.camera.frustum, 5, frustum);
        vn_worldToPlacement(vn_paintedModelMatrix(model), toModel);
    }

    bool holds(int x, int y) const
    {
        // The right and top limits are exclusive. An empty window holds no pixel, which also keeps
        // `at` from dividing by zero after this test.
        return x >= left && x < left + width && y >= bottom && y < bottom + height;
    }

    Ray at(int x, int y) const
    {
        // Half a pixel is added to aim at the pixel's centre. With left 200 and width 100, x = 200
        // gives 0.005 and x = 299 gives 0.995. Pixels outside the window work too, which stepOf
        // needs at the border.
        const float across = (float(x - left) + 0.5f) / float(width),
                    up = (float(y - bottom) + 0.5f) / float(height);
        // In camera space the eye is the origin and looks along negative z.
        const VN_Vector ends[2] = {world({}),
                                   world({frustum[0] + across * (frustum[1] - frustum[0]),
                                          frustum[2] + up * (frustum[3] - frustum[2]), -frustum[4]})};
        VN_Vector own[2];
        // Both end points are transformed and then subtracted, so the translation cancels out of
        // the direction.
        VN_vectorMultiplyMatrix(ends, toModel, own, 2);
        return {own[0], own[1] - own[0]};
    }

  private:
    VN_Vector world(VN_Vector seen) const
    {
        VN_vectorMultiplyMatrix(&seen, axes, &seen, 1);
        return seen;
    }

    int left = 0, bottom = 0, width = 0, height = 0;
    float axes[4][4], toModel[4][4], frustum[5]; // left, right, bottom, top, distance
};
} // namespace

// Intersects the ray with the triangle's plane (Möller-Trumbore). Returns the distance as a multiple of `along`. 0: no
// intersection in front of the eye
static float intersect(const Ray &ray, const tn &triangle, Weights *weights)
{
    const VN_Vector &a = triangle.vertex[0]->position, ab = triangle.vertex[1]->position - a,
                    ac = triangle.vertex[2]->position - a;
    const VN_Vector across = cross(ray.along, ac);
    // Zero if the ray is parallel to the plane or the triangle has no area. The weights stay unset
    // then, so callers must test the distance first. The sign is not tested, so triangles are hit
    // from both sides.
    const float volume = dot(ab, across);
    if (volume == 0)
        return 0;
    const VN_Vector toEye = ray.from - a, beside = cross(toEye, ab);
    // For corners (0,0,0), (1,0,0), (0,1,0) and a ray from (0.25,0.25,2) along (0,0,-1), the
    // volume is 1, b and c are 0.25, the first weight is 0.5 and the distance is 2.
    const float b = dot(toEye, across) / volume, c = dot(ray.along, beside) / volume;
    *weights = {{1 - b - c, b, c}};
    return std::max(dot(ac, beside) / volume, 0.0f);
}

static bool isInside(const Weights &weights)
{
    constexpr float ROUNDING = -1e-6f; // tolerance, so that there are no gaps at edges
    // No upper limit is needed: the weights add up to 1, so none can clearly exceed 1 while the
    // others are not negative.
    return std::ranges::all_of(weights.at, [](float weight) { return weight >= ROUNDING; });
}

static const tn *nearestTriangle(const __VN_Model &model, const Ray &ray, float *distance, Weights *weights)
{
    const tn *result = nullptr;
    *distance = std::numeric_limits<float>::max();
    for (const tn *triangle = model.renTri; triangle < model.renTri + model.nbRenTri; ++triangle) {
        Weights hitWeights;
        const float hitDistance = intersect(ray, *triangle, &hitWeights);
        // The distance is tested first because hitWeights is unset when it is 0. Of triangles at
        // equal distance, the first one stays.
        if (hitDistance > 0 && hitDistance < *distance && isInside(hitWeights)) {
            result = triangle;
            *distance = hitDistance;
            *weights = hitWeights;
        }
    }
    return result;
}

// ---- The surface that was hit

// pair: which of the texture coordinates that each vertex has
static __VN_Tcoord coordinatesAt(const tn &triangle, int pair, const Weights &weights)
{
    // The weighted mean of the corners: u of 0, 1 and 0 with weights 0.5, 0.25 and 0.25 gives
    // 0.25. Weights from outside the triangle extrapolate, which stepOf relies on.
    __VN_Tcoord result = {0, 0};
    for (int i = 0; i < 3; ++i) {
        const __VN_Tcoord &corner = triangle.vertex[i]->tcoords[pair];
        result.u += weights.at[i] * corner.u;
        result.v += weights.at[i] * corner.v;
    }
    return result;
}

// Returns the largest distance, in pixels of the picture, between this screen pixel and the next one to the right or
// above.
static float stepOf(const PixelRays &rays, int x, int y, const tn &triangle, int pair,
                    const __VN_LclMap &texture, int width, int height, __VN_Tcoord here)
{
    // Picture pixels per unit of the coordinates: a width of 512, repeated 2 times at scale 0.5,
    // gives 2048. The lower limit avoids a division by zero, and the sign of the scale doesn't
    // matter for a length.
    const float columns = float(width * texture.uRepeat) / std::max(std::fabs(texture.uScale), 1e-5f),
                rows = float(height * texture.vRepeat) / std::max(std::fabs(texture.vScale), 1e-5f);
    float step = 0;
    for (const auto &[dx, dy] : {std::pair(1, 0), std::pair(0, 1)}) {
        Weights weights;
        // Only the plane has to be hit, not the triangle, so the step is also found at the
        // triangle's edge. If neither neighbour hits the plane, the result is 0.
        if (intersect(rays.at(x + dx, y + dy), triangle, &weights) <= 0)
            continue;
        const __VN_Tcoord next = coordinatesAt(triangle, pair, weights);
        step = std::max(step, std::hypot((next.u - here.u) * columns, (next.v - here.v) * rows));
    }
    return step;
}

// The position of a reflection depends on the eye, so it can't be painted.
static bool isReflection(const __VN_LclMap &texture)
{
    return texture.method == VN_T2D_TRACED_REFLECTION || texture.method == VN_T2D_REFLECTION;
}

static void findPixel(vn_PaintHit *hit, const PixelRays &rays, int x, int y, const __VN_Model &model,
                      const tn &triangle, const Weights &weights)
{
    const __VN_Material *material = triangle.material ? triangle.material : &VN_defaultMaterial;
    const auto [texture, pair] = vn_shownTexture(&model, *material, vn_modelView.shared);
    const vn_PaintClip *clip = vn_paintClipWith(texture);
    // The hit keeps its point on the surface but gets no texture or pixel.
    if (!clip || !clip->picture || !triangle.vertex[0]->tcoords || isReflection(*texture))
        return;

    const vn_PaintArea cropped = vn_paintCroppedArea(*clip);
    const int width = cropped.width(), height = cropped.height();
    const __VN_Tcoord position = coordinatesAt(triangle, pair, weights);
    int column, row;
    if (!vn_texelAt(*texture, position, width, height, &column, &row))
        return;
    hit->texture = texture;
    hit->x = cropped.x0 + column;
    // Rows count against the direction of y: with y1 = 99, row 0 is at 99 and row 10 at 89.
    hit->y = cropped.y1 - row;
    hit->step = stepOf(rays, x, y, triangle, pair, *texture, width, height, position);
}

// Finds the polygon that contains all three corners of the triangle.
static void findPolygon(vn_PaintHit *hit, const VN_Mesh &mesh, const tn &triangle, const Weights &weights)
{
    const auto cornerAt = [&mesh](const vn_ViewPoly &polygon, const VN_Vector &position) {
        return std::ranges::find_if(polygon.vertices, [&](const vn_ViewVertex &vertex) {
            // Compares with the mesh, not with the view's vertices, whose positions are in the
            // world while the triangle's are in model space. The comparison is exact, so it relies
            // on both holding identical numbers.
            const VN_Vector &corner =
                mesh.vertices[mesh.polygons[polygon.index].nodes[vertex.corner].vertex].position;
            return corner.x == position.x && corner.y == position.y && corner.z == position.z;
        });
    };
    // The corner with the largest weight counts as the nearest: weights 0.2, 0.7 and 0.1 choose
    // corner 1.
    const size_t nearest = size_t(std::ranges::max_element(weights.at) - weights.at);
    for (vn_ViewPoly &polygon : vn_viewpolys) {
        const bool isPolygon = std::ranges::all_of(triangle.vertex, [&](const VN_RVertex *vertex) {
            return cornerAt(polygon, vertex->position) != polygon.vertices.end();
        });
        if (!isPolygon)
            continue;
        hit->polygon = &polygon;
        // cornerAt returns a const iterator, so its index is used to reach the vertex for writing.
        // The pointers in the hit last only until vn_viewpolys is cleared.
        hit->vertex = &polygon.vertices[size_t(cornerAt(polygon, triangle.vertex[nearest]->position) -
                                               polygon.vertices.begin())];
        return;
    }
}

vn_PaintHit vn_polygonRayDetect(int x, int y)
{
    vn_PaintHit hit;
    __VN_Model *model = vn_paintSession->model;
    if (vn_modelView.window < 0 || !model || !model->definition)
        return hit;
    const PixelRays rays(model);
    if (!rays.holds(x, y))
        return hit;

    // Lives until the return, so it covers both VN_collect and the search for the shown texture in
    // findPixel.
    const vn_WithInheritedLook drawn(model);
    VN_collect(model); // makes renTri
    const Ray ray = rays.at(x, y);
    float distance;
    Weights weights;
    const tn *triangle = nearestTriangle(*model, ray, &distance, &weights);
    if (!triangle)
        return hit;

    hit.isHit = true;
    hit.point = ray.from + distance * ray.along;
    // The ray is in model space, but the hit gives its point in the world.
    VN_vectorMultiplyMatrix(&hit.point, vn_paintedModelMatrix(model), &hit.point, 1);
    findPixel(&hit, rays, x, y, *model, *triangle, weights);
    // Polygons exist only for a model of the mesh type, so this test also justifies the cast.
    if (!vn_viewpolys.empty())
        findPolygon(&hit, *static_cast<const VN_Mesh *>(model->definition), *triangle, weights);
    return hit;
}

vn_PointerTrail::vn_PointerTrail() : x(gl::getvaluator(VN_coordx)), y(gl::getvaluator(VN_coordy)) {}

std::vector<vn_PaintHit> vn_PointerTrail::next()
{
    constexpr int GAP = 3; // screen pixels

    const int nowX = gl::getvaluator(VN_coordx), nowY = gl::getvaluator(VN_coordy);
    // Keeps positions at most 3 pixels apart. From (10,10) to (20,14) the count is 10 / 3 + 1 = 4,
    // with x at 12, 15, 17 and 20. A pointer at rest still gives one position.
    const int count = std::max(std::abs(nowX - x), std::abs(nowY - y)) / GAP + 1;
    std::vector<vn_PaintHit> hits;
    // Starts at 1 because position 0 is where the previous call ended; i = count is exactly the
    // present position.
    for (int i = 1; i <= count; ++i)
        if (const vn_PaintHit hit =
                vn_polygonRayDetect(x + (nowX - x) * i / count, y + (nowY - y) * i / count))
            hits.push_back(hit);
    x = nowX;
    y = nowY;
    return hits;
}
