// The polygons of a painted mesh for the 3D view, and writing them back into all shapes of the mesh

#include <stdlib.h>

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <span>

#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "editor/paint/model_view/parts.h"
#include "platform/gl/gl.h"

// Builds an editable copy of the mesh, with positions in the world, and carries changes back into
// the shapes. vn_3Dmodel saves the original colours and shading models, fills vn_viewpolys in the
// mesh's order and reads the texture coordinates; vn_refreshCoordinates repeats the last step when
// the shown mapping changes. Edits go to the copy first, then through the write functions. A
// polygon's position in the list equals its number in the mesh, and much of the code relies on
// that. vn_3Drelease drops all this state.
std::vector<vn_ViewPoly> vn_viewpolys;
// Holds pointers into vn_viewpolys, so it has to be emptied whenever that list is.
vn_TaggedList vn_listTagged;

void vn_eachPaintedMesh(const std::function<void(VN_Mesh *)> &visit)
{
    __VN_Model *model = vn_paintSession ? vn_paintSession->model : nullptr;
    if (!model || model->type != VN_MODELTYPE_MESH)
        return;

    int iterator = 0;
    // The iterator starts at 0 and is advanced by each call, until there is no further shape.
    while (void *shape = VN_modelNextDefGet(model, &iterator))
        visit(static_cast<VN_Mesh *>(shape));
}

// ---- The state before the session

namespace
{
struct ShadingBackup {
    // One flat list per shape, in the order of eachColour and without indexes. It fits only while
    // the shape keeps its polygons and corners.
    std::map<const VN_Mesh *, std::vector<uint32_t>> colours; // of the corners
    std::vector<int> shadingModels;                           // of the materials
};
} // namespace

// Filled by vn_3Dmodel and emptied by vn_3Drelease. keepFormer appends to it, so a release has to
// come between two fillings.
static ShadingBackup former;

// Calls visit(number of the polygon, colour) for each corner.
template <class Visit>
static void eachColour(VN_Mesh *mesh, Visit visit)
{
    // Separators between loops are visited as well, so saving and restoring count the corners
    // alike. The colour is passed by reference, and a visitor can change it.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (VN_Node &corner : std::span(mesh->polygons[i].nodes, size_t(mesh->polygons[i].nbNodes)))
            visit(i, corner.color);
}

static void keepFormer(const __VN_Model &model)
{
    vn_eachPaintedMesh([](VN_Mesh *mesh) {
        std::vector<uint32_t> &colours = former.colours[mesh];
        eachColour(mesh, [&colours](int, uint32_t colour) { colours.push_back(colour); });
    });
    for (int i = 0; i < model.nbMtrl; ++i)
        former.shadingModels.push_back(model.mtrl[i]->shadingModel);
}

static void restoreColours(VN_Mesh *mesh, int material)
{
    const auto entry = former.colours.find(mesh);
    if (entry == former.colours.end())
        return;
    eachColour(mesh, [material, kept = entry->second.data()](int polygon, uint32_t &colour) mutable {
        // Advances for every corner, also in polygons of other materials. If polygon 0 has 4
        // corners, polygon 1 must start at the fifth colour, whether or not polygon 0 was
        // restored.
        const uint32_t before = *kept++;
        if (vn_viewpolys[size_t(polygon)].material == material)
            colour = before;
    });
    vn_meshChangedExceptNormals(mesh);
}

int vn_formerShading(int material)
{
    // A number outside the saved list gives 0.
    const bool isKnown = material >= 0 && size_t(material) < former.shadingModels.size();
    return isKnown ? former.shadingModels[size_t(material)] : 0;
}

// ---- Reading

static uint32_t packed(const VN_RGBA &colour)
{
    // Channels outside 0 to 1 are clamped and fractions cut off: 0.5 becomes 127. Red is the
    // lowest byte, so red 1, green 0.5, blue 0, alpha 1 gives 0xff007fff.
    const auto byte = [](float channel) { return uint32_t(std::clamp(channel * 255, 0.0f, 255.0f)); };
    return byte(colour.red) | byte(colour.green) << 8 | byte(colour.blue) << 16 | byte(colour.alpha) << 24;
}

// The mark of a tagged corner points into the polygon, a part of the way along both edges.
static void setMarkEnds(vn_ViewPoly *polygon)
{
    constexpr float PART = 0.07f;

    std::vector<vn_ViewVertex> &corners = polygon->vertices;
    for (size_t i = 0, first = 0; i < corners.size(); ++i) {
        // Goes on until a corner that ends its loop. The last corner closes a loop even without
        // the flag.
        if (!corners[i].endsLoop && i + 1 < corners.size())
            continue;
        const size_t count = i + 1 - first;
        for (size_t k = 0; k < count; ++k) {
            vn_ViewVertex &corner = corners[first + k];
            // The modulo stays within the loop: with first = 4 and count = 3, the corner before 4
            // is 6.
            const VN_Vector towardsLast = corners[first + (k + count - 1) % count].position - corner.position,
                            towardsNext = corners[first + (k + 1) % count].position - corner.position;
            // At a corner that bends inwards the sum of both edges points out of the polygon, so
            // it is reversed. The cross product is then against the normal, which must be set
            // before this runs.
            const float side = dot(polygon->normal, cross(towardsNext, towardsLast)) < 0 ? -1 : 1;
            // With two edges of length 1 at a right angle, the mark ends 0.07 along each of them.
            corner.markEnd = corner.position + (side * PART) * (towardsLast + towardsNext);
        }
        first = i + 1;
    }
}

static vn_ViewPoly viewOf(const VN_Mesh &mesh, int index, const float (*matrix)[4],
                          const float (*normalMatrix)[4])
{
    const VN_Polygon &polygon = mesh.polygons[index];
    vn_ViewPoly view = {.index = index,
                        .material = std::max<int>(polygon.material, 0),
                        .normal = {},
                        .isSelected = false,
                        .isHighlighted = false,
                        .ownsCoordinates = true,
                        .vertices = {}};
    // The normal needs the inverse transpose to stay perpendicular to the polygon under uneven
    // scaling.
    VN_vectorMultiplyMatrix(&polygon.normal, normalMatrix, &view.normal, /*count=*/1);
    for (int i = 0; i < polygon.nbNodes; ++i) {
        const VN_Node &node = polygon.nodes[i];
        if (!vn_meshHasVertex(&mesh, node.vertex)) { // a separator between loops
            // A separator before the first corner has no loop to end.
            if (!view.vertices.empty())
                view.vertices.back().endsLoop = true;
            continue;
        }
        vn_ViewVertex vertex = {};
        vertex.polygon = index;
        // `index` counts the view's vertices, `corner` the mesh's nodes. After a loop of 4 corners
        // and a separator, the next vertex has index 4 but corner 5.
        vertex.index = int(view.vertices.size());
        vertex.corner = i;
        vertex.u = node.u;
        vertex.v = node.v;
        vertex.colour = node.color;
        VN_vectorMultiplyMatrix(&mesh.vertices[node.vertex].position, matrix, &vertex.position, 1);
        view.vertices.push_back(vertex);
    }
    // Needs the normal, all positions and the ends of the loops.
    setMarkEnds(&view);
    return view;
}

// Until a material shows vertex colours, its diffuse colour stands in for them.
static void useDiffuseColours(const __VN_Model &model)
{
    for (vn_ViewPoly &polygon : vn_viewpolys) {
        const __VN_Material *material =
            polygon.material < model.nbMtrl ? model.mtrl[polygon.material] : nullptr;
        if (!material || material->shadingModel == VN_SHADING_VERTEX_COLOUR)
            continue;
        // Changes only the view. The mesh gets these colours when vn_paintSetShading switches the
        // material to vertex colours.
        for (vn_ViewVertex &vertex : polygon.vertices)
            vertex.colour = packed(material->diffuse);
    }
}

// ---- Texture coordinates

// The texture and mapping for which the coordinates were read
struct ShownMapping {
    // Only compared, never followed.
    const __VN_LclMap *texture;
    int method;

    bool operator==(const ShownMapping &) const = default;
};
// Empty means that the coordinates must be read again, since an empty value equals no mapping.
static std::optional<ShownMapping> shown;

static __VN_LclMap *textureOn(const vn_ViewPoly &polygon)
{
    const __VN_Model &model = *vn_paintSession->model;
    // The current clip comes first, then the material's texture, then that of the whole model. The
    // result can be null.
    if (vn_paintPolygonShowsClip(polygon))
        return vn_paintSession->clip->texture;
    __VN_LclMap *ofMaterial =
        polygon.material < model.nbMtrl ? model.mtrl[polygon.material]->texture2D : nullptr;
    return ofMaterial ? ofMaterial : model.txt;
}

static void readCoordinates(const VN_Mesh &mesh)
{
    // Each texture is projected once for the whole mesh, and the arrays are freed on return. A
    // null result is kept too; it means that the mesh's own coordinates apply.
    std::map<__VN_LclMap *, std::unique_ptr<float, decltype(&free)>> projections;
    size_t first = 0;
    for (vn_ViewPoly &polygon : vn_viewpolys) {
        __VN_LclMap *texture = textureOn(polygon);
        auto known = projections.find(texture);
        if (known == projections.end())
            known = projections
                        .try_emplace(texture,
                                     VN_meshGetUVTextureProjection(vn_paintSession->model, texture,
                                                                   /*ofWorkingCopy=*/0),
                                     &free)
                        .first;
        const float *coordinates = known->second.get();
        const VN_Polygon &corners = mesh.polygons[polygon.index];
        polygon.ownsCoordinates = !coordinates;
        for (vn_ViewVertex &vertex : polygon.vertices) {
            // `first` is the number of nodes in all polygons before this one. With first = 4,
            // corner 2 has its u at 12 and its v at 13.
            const size_t index = 2 * (first + size_t(vertex.corner));
            vertex.u = coordinates ? coordinates[index] : corners.nodes[vertex.corner].u;
            vertex.v = coordinates ? coordinates[index + 1] : corners.nodes[vertex.corner].v;
        }
        // Adds the mesh's nodes, not the view's vertices, because separators take up places in the
        // projection too. No polygon may be skipped in this loop.
        first += size_t(corners.nbNodes);
    }
}

static ShownMapping shownNow()
{
    const __VN_LclMap *texture = vn_paintSession->clip ? vn_paintSession->clip->texture : nullptr;
    return {texture, texture ? int(texture->method) : 0};
}

void vn_refreshCoordinates()
{
    if (vn_viewpolys.empty() || shownNow() == shown)
        return;
    shown = shownNow();
    readCoordinates(*static_cast<const VN_Mesh *>(vn_paintSession->model->definition));
}

void vn_3Dmodel()
{
    vn_viewpolys.clear();
    vn_listTagged = {};
    __VN_Model *model = vn_paintSession->model;
    if (!model)
        return;
    // Comes before the test of the type, so that the shading models are saved for other kinds of
    // model as well.
    keepFormer(*model);
    if (model->type != VN_MODELTYPE_MESH || !model->definition)
        return;

    VN_Mesh *mesh = static_cast<VN_Mesh *>(model->definition);
    // Must come before viewOf, which copies the normals.
    vn_meshRenewPolygonNormals(mesh);
    const float(*matrix)[4] = vn_paintedModelMatrix(model);
    float normalMatrix[4][4];
    VN_matrixTransposeInverse(matrix, normalMatrix);
    std::fill_n(normalMatrix[3], 3, 0.0f); // no translation
    vn_viewpolys.reserve(size_t(mesh->nbPolygons));
    for (int i = 0; i < mesh->nbPolygons; ++i)
        vn_viewpolys.push_back(viewOf(*mesh, i, matrix, normalMatrix));
    useDiffuseColours(*model);
    // Records what is read next, so that vn_refreshCoordinates does nothing until the clip or its
    // method changes.
    shown = shownNow();
    readCoordinates(*mesh);
}

void vn_useOwnCoordinates(vn_ViewPoly *polygon)
{
    const VN_Mesh &mesh = *static_cast<const VN_Mesh *>(vn_paintSession->model->definition);
    // From now on vn_paintWriteVertex writes this polygon's coordinates into the mesh, so the
    // projected ones in the view must be replaced first.
    polygon->ownsCoordinates = true;
    for (vn_ViewVertex &vertex : polygon->vertices) {
        const VN_Node &corner = mesh.polygons[polygon->index].nodes[vertex.corner];
        vertex.u = corner.u;
        vertex.v = corner.v;
    }
}

void vn_paintTaggedBuild()
{
    vn_listTagged = {};
    for (vn_ViewPoly &polygon : vn_viewpolys) {
        // A polygon with both flags is listed once.
        if (polygon.isSelected || polygon.isHighlighted)
            vn_listTagged.polygons.push_back(&polygon);
        for (vn_ViewVertex &vertex : polygon.vertices)
            if (vertex.isTagged)
                vn_listTagged.vertices.push_back(&vertex);
    }
}

// ---- Writing

bool vn_showsVertexColours(int material)
{
    const __VN_Model &model = *vn_paintSession->model;
    // A number above the range gives false. A negative one must be ruled out by the caller.
    return material < model.nbMtrl && model.mtrl[material]->shadingModel == VN_SHADING_VERTEX_COLOUR;
}

void vn_paintWriteVertex(const vn_ViewVertex &vertex)
{
    const vn_ViewPoly &polygon = vn_viewpolys[size_t(vertex.polygon)];
    const bool showsColour = vn_showsVertexColours(polygon.material);
    vn_eachPaintedMesh([&](VN_Mesh *mesh) {
        // A shape with fewer polygons or corners is skipped.
        if (vertex.polygon >= mesh->nbPolygons || vertex.corner >= mesh->polygons[vertex.polygon].nbNodes)
            return;
        VN_Node &node = mesh->polygons[vertex.polygon].nodes[vertex.corner];
        // Projected coordinates stay in the view, as writing them would replace the mesh's own.
        if (polygon.ownsCoordinates) {
            node.u = vertex.u;
            node.v = vertex.v;
        }
        if (showsColour)
            node.color = vertex.colour;
        vn_meshChangedExceptNormals(mesh);
    });
}

void vn_paintWritePolygon(const vn_ViewPoly &polygon)
{
    shown.reset(); // the polygon can have another texture now
    vn_eachPaintedMesh([&polygon](VN_Mesh *mesh) {
        if (polygon.index < mesh->nbPolygons)
            mesh->polygons[polygon.index].material = int16_t(polygon.material);
        vn_meshChangedExceptNormals(mesh);
    });
}

void vn_paintSetShading(int material, int shading)
{
    const __VN_Model *model = vn_paintSession->model;
    if (material < 0 || material >= model->nbMtrl || model->mtrl[material]->shadingModel == shading)
        return;
    // Must be asked before the new model is set, as it tells below whether the mesh holds painted
    // colours.
    const bool shownBefore = vn_showsVertexColours(material);
    model->mtrl[material]->shadingModel = int16_t(shading);
    model->mtrl[material]->dirty = 1;

    // With vertex colours on, the mesh gets those of the view; when they are switched off, its original ones.
    if (vn_showsVertexColours(material)) {
        for (const vn_ViewPoly &polygon : vn_viewpolys)
            for (const vn_ViewVertex &vertex : polygon.vertices)
                if (polygon.material == material)
                    vn_paintWriteVertex(vertex);
    } else if (shownBefore) {
        // Between two models without vertex colours nothing is restored. The view keeps the
        // painted colours, so switching back on shows them again.
        vn_eachPaintedMesh([material](VN_Mesh *mesh) { restoreColours(mesh, material); });
    }
}

// ---- Closing

void vn_3Drelease()
{
    former = {};
    vn_viewpolys.clear();
    vn_listTagged = {};
    // Otherwise a later texture at the same address could pass for one whose coordinates are
    // already read.
    shown.reset();
    vn_forgetCopiedPolygon();
    vn_closeModelView();
}
