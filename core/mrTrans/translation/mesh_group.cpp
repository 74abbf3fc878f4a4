// Polygon meshes. Each corner has its own normal and texture coordinates, and perhaps a colour.

#include <algorithm>
#include <map>

#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/mrTrans/translation/camera_space.h"
#include "core/mrTrans/translation/geometry.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

namespace
{

// Data that all polygons with the same material share
struct PolygonLook {
    // Points into the scene's material list, so the scene has to outlive the looks.
    const vn_TracedMaterial *material;
    vn_TracedProjection projection;
    bool hasColours;
    // One normal, one vector for each texture projection, and one each for colour and motion if
    // present. writeCornerVectors must write exactly this many for a corner, otherwise the
    // references of later corners point to the wrong vectors.
    int64_t vectorsPerCorner;
};

// The starting numbers are worked out before anything is written, so a batch can begin at any
// polygon without knowing what the earlier ones wrote.
struct Polygon {
    const VN_Polygon *polygon;
    const PolygonLook *look;
    // Both count only the polygons of the object being written. write() adds the number of
    // positions to firstVector afterwards, because the positions come first in the list of
    // vectors.
    int64_t firstCorner, firstVector;
    int64_t firstPosition; // only used if static blur gives each corner a position of its own
};

class MeshGroup : public vn_TracedGeometry
{
  public:
    explicit MeshGroup(__VN_Model *made)
        : model(made), mesh(static_cast<VN_Mesh *>(made->definition)),
          rest(static_cast<VN_Mesh *>(VN_modelGetData(made, QLN_GEOM_ORIGINAL, /*shape=*/0)))
    {
        // The rest shape is read with the vertex numbers of the current mesh, so it is usable only
        // if both have the same number of vertices. Otherwise the current shape takes its place.
        if (!rest || rest->nbVertices != mesh->nbVertices)
            rest = mesh;
        // Comes before any writing, because both the widened positions and the normal vectors read
        // node.normal.
        vn_meshNeedCornerNormals(mesh);
    }

    std::vector<VN_Vector> positions() const override
    {
        // One position for each mesh vertex, even if static blur gives the corners their own.
        // writeCornerVectors looks up motion by vertex number, so the order must be that of the
        // mesh.
        std::vector<VN_Vector> result(size_t(mesh->nbVertices));
        for (size_t i = 0; i < result.size(); ++i)
            result[i] = mesh->vertices[i].position;
        return result;
    }

    void write(const vn_TracedGroup &group) const override;

  private:
    void writeCornerPositions(const std::vector<Polygon> &polygons, const float toCamera[4][4],
                              float width) const;
    void writeCornerVectors(const vn_TracedGroup &group, const std::vector<Polygon> &polygons) const;

    __VN_Model *model;
    VN_Mesh *mesh, *rest;
};

} // namespace

// Calls apply(corner, its index in the polygon) for all corners, without the separators before holes
template <class Apply>
static void forCorners(const VN_Polygon &polygon, Apply apply)
{
    // Only real corners advance the index. Nodes with the vertices 4, 7, 9, -1, 2, 3, 5 give the
    // indices 0 to 5, and the -1 is passed over.
    int index = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        if (polygon.nodes[i].vertex >= 0)
            apply(polygon.nodes[i], index++);
}

static int countCorners(const VN_Polygon &polygon)
{
    // Corners of outlines that writePolygon leaves out are counted too, because their vectors and
    // vertices are still written and numbered.
    int count = 0;
    forCorners(polygon, [&count](const VN_Node &, int) { ++count; });
    return count;
}

// If static blur widens the surface, each corner has its own position.
void MeshGroup::writeCornerPositions(const std::vector<Polygon> &polygons, const float toCamera[4][4],
                                     float width) const
{
    vn_writeBatches(int64_t(polygons.size()), [&](vn_GroupText &out, int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            forCorners(*polygons[i].polygon, [&](const VN_Node &node, int) {
                // The corner is moved along its own normal, so corners that share a vertex but not
                // a normal end up in different places. That is why they can't share one position
                // here.
                out << vn_transformedPoint(mesh->vertices[node.vertex].position + node.normal * width,
                                           toCamera);
            });
    });
}

void MeshGroup::writeCornerVectors(const vn_TracedGroup &group, const std::vector<Polygon> &polygons) const
{
    float normalMatrix[4][4];
    // Normals need the transposed inverse to stay perpendicular to the surface under uneven
    // scaling.
    VN_matrixTransposeInverse(group.toCamera, normalMatrix);
    const bool isFaceted = mesh->flags & VN_MESH_FACETED;

    vn_writeBatches(int64_t(polygons.size()), [&](vn_GroupText &out, int64_t first, int64_t last) {
        std::vector<vn_TracedProjection::Corner> corners;
        std::vector<VN_Vector> positions;
        for (int64_t i = first; i < last; ++i) {
            const VN_Polygon &polygon = *polygons[i].polygon;
            const PolygonLook &look = *polygons[i].look;
            corners.clear();
            forCorners(polygon, [&](const VN_Node &node, int) {
                // Projections are measured on the rest shape, so the texture keeps its place when
                // the mesh is deformed. The v coordinate is flipped: 0.25 becomes 0.75.
                corners.push_back({rest->vertices[node.vertex].position, node.u, 1 - node.v});
            });
            look.projection.computeVectors(corners, &positions);

            out << "# " << polygons[i].firstVector << '\n';
            forCorners(polygon, [&](const VN_Node &node, int index) {
                // The order from here on is normal, textures, colour, motion. write() hands out
                // references in the same order, so a change in one place needs the same change in
                // the other.
                out << vn_unitVector(
                    vn_transformedPoint(isFaceted ? polygon.normal : node.normal, normalMatrix));
                const size_t count = look.projection.count();
                // The vectors of a corner lie next to each other. With three projections, corner 2
                // reads the entries 6, 7 and 8.
                for (size_t k = 0; k < count; ++k)
                    out << positions[size_t(index) * count + k];
                // The first component is in the lowest byte. The colour 0x0080FF gives 1, about
                // 0.5 and 0.
                if (look.hasColours)
                    out << VN_Vector{float(node.color & 255) / 255, float(node.color >> 8 & 255) / 255,
                                     float(node.color >> 16 & 255) / 255};
                if (group.modelMotion.isWritten())
                    out << group.modelMotion.ofPoint(size_t(node.vertex));
            });
        }
    });
}

// Writes a polygon and its holes, each after its keyword. Outlines with fewer than three corners are left out
static void writePolygon(vn_GroupText &out, const Polygon &polygon, bool isMirrored)
{
    const VN_Node *nodes = polygon.polygon->nodes;
    const int count = polygon.polygon->nbNodes;
    bool isOpen = false;
    int64_t vertex = polygon.firstCorner;
    for (int first = 0; first < count;) {
        int end = first;
        while (end < count && nodes[end].vertex >= 0)
            ++end;
        // A negative vertex ends an outline, and so does the end of the list.
        if (end - first >= 3) {
            out << (isOpen ? std::string_view("\n\t\t\thole\t") : std::string_view());
            if (!isOpen)
                out << "\t\tp \"" << polygon.look->material->name << "\"\t";
            isOpen = true;
            // A mirrored model turns the outlines inside out, so their corners are listed
            // backwards. With firstCorner 10 a triangle is written as 12 11 10 instead of 10 11
            // 12.
            for (int i = 0; i < end - first; ++i)
                out << ' ' << vertex + (isMirrored ? end - first - 1 - i : i);
        }
        // Advances for omitted outlines as well, because their corners have numbers. The separator
        // has none, so only first steps over it.
        vertex += end - first;
        first = end + 1;
    }
    if (isOpen)
        out << '\n';
}

void MeshGroup::write(const vn_TracedGroup &group) const
{
    std::vector<PolygonLook> looks;
    for (const int number : group.traced.materials) {
        const vn_TracedMaterial &material = group.scene.materials[size_t(number)];
        PolygonLook look = {&material, vn_TracedProjection(group.scene, material, model),
                            material.colours >= 0, 0};
        look.vectorsPerCorner =
            1 + int64_t(look.projection.count()) + look.hasColours + group.modelMotion.isWritten();
        // Polygons keep pointers to the elements of looks. The list must therefore be complete
        // before the loop over the polygons and must not grow after it.
        looks.push_back(look);
    }
    // The first material alone decides on static blur and its width for the whole mesh. The list
    // of materials must not be empty.
    const __VN_Material *first = looks[0].material->material();
    const bool hasOwnPositions = first && first->staticBlur;

    std::vector<Polygon> polygons, allPolygons;
    int64_t nbCorners = 0, nbAllCorners = 0, nbVectors = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const int index = polygon.material;
        // Polygons whose material number is negative or too large get the first material.
        const PolygonLook &look = looks[index >= 0 && index < int(looks.size()) ? size_t(index) : 0];
        const __VN_Material *material = look.material->material();
        const int count = countCorners(polygon);
        // Takes the counters as they are before this polygon is added. With two vectors per
        // corner, a quad after a triangle starts at corner 3 and vector 6.
        const Polygon next = {&polygon, &look, nbCorners, nbVectors, nbAllCorners};
        // Positions are written for all polygons, also for those that belong to the other object.
        // firstPosition therefore follows nbAllCorners and not nbCorners.
        if (hasOwnPositions)
            allPolygons.push_back(next);
        nbAllCorners += count;
        // Keeps shadow-only polygons for the shadow object and the others for the normal one. A
        // polygon without a material counts as one of the others.
        if ((material && material->shadingModel == VN_SHADING_SHADOW_ONLY) != group.castsShadowsOnly)
            continue;
        polygons.push_back(next);
        nbCorners += count;
        nbVectors += count * look.vectorsPerCorner;
    }
    const int64_t nbPositions = hasOwnPositions ? nbAllCorners : mesh->nbVertices;
    // Vectors are numbered after all positions. In a mesh with 5 shared vertices, the starts 0 and
    // 6 become 5 and 11.
    for (Polygon &polygon : polygons)
        polygon.firstVector += nbPositions;

    vn_mrpipeWrite("\tgroup _mesh\n");
    if (hasOwnPositions)
        writeCornerPositions(allPolygons, group.toCamera, first->blurWidth);
    else
        vn_writeBatches(nbPositions, [&](vn_GroupText &out, int64_t from, int64_t to) {
            for (int64_t i = from; i < to; ++i)
                out << vn_transformedPoint(mesh->vertices[i].position, group.toCamera);
        });
    writeCornerVectors(group, polygons);

    vn_writeBatches(int64_t(polygons.size()), [&](vn_GroupText &out, int64_t from, int64_t to) {
        for (int64_t i = from; i < to; ++i) {
            const Polygon &polygon = polygons[i];
            // The colour is referenced like one more texture after the projections.
            const auto nbTextures = int64_t(polygon.look->projection.count()) + polygon.look->hasColours;
            int64_t vector = polygon.firstVector;
            out << "# " << polygon.firstCorner << '\n';
            forCorners(*polygon.polygon, [&](const VN_Node &node, int index) {
                // References are given out by counting up from firstVector. The position is the
                // corner's own one if static blur needs it, otherwise the shared mesh vertex.
                out << "\t\tv " << (hasOwnPositions ? polygon.firstPosition + index : node.vertex) << "\tn "
                    << vector++ << ' ';
                for (int64_t k = 0; k < nbTextures; ++k)
                    out << (k ? " t " : "\tt ") << vector++;
                if (group.modelMotion.isWritten())
                    out << "\tm " << vector++ << ' ';
                out << '\n';
            });
        }
    });
    vn_mrpipeWrite("\n");
    vn_writeBatches(int64_t(polygons.size()), [&](vn_GroupText &out, int64_t from, int64_t to) {
        for (int64_t i = from; i < to; ++i)
            writePolygon(out, polygons[i], group.isMirrored);
    });
    vn_mrpipeWrite("\tend group\n");
}

std::unique_ptr<vn_TracedGeometry> vn_tracedMesh(__VN_Model *model)
{
    return std::make_unique<MeshGroup>(model);
}
