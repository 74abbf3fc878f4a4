// Geometry that the tracer doesn't support is written as triangles: faces, metaballs, and models that are displayed as
// their bounding box.

#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/model/model.h"
#include "core/mrTrans/translation/camera_space.h"
#include "core/mrTrans/translation/geometry.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

namespace
{

// Takes the triangles from the model's render arrays, which it refers to but doesn't copy. They
// must stay unchanged until write() is done.
class TriangleGroup : public vn_TracedGeometry
{
  public:
    explicit TriangleGroup(__VN_Model *made) : model(made)
    {
        // Discards existing arrays and builds new ones, so that positions() and write() see the
        // same vertices.
        vn_freeRenderArrays(model);
        VN_makeVertices(model, /*detail=*/-1);
    }

    // Keeps the order of renVrt, because writeVectors looks up the motion of a vertex by its index
    // in that array.
    std::vector<VN_Vector> positions() const override
    {
        std::vector<VN_Vector> result(size_t(model->nbRenVrt));
        for (size_t i = 0; i < result.size(); ++i)
            result[i] = model->renVrt[i].position;
        return result;
    }

    void write(const vn_TracedGroup &group) const override;

  private:
    __VN_Model *model;
};

// The text of one group: vectors, vertices that refer to them, and triangles that refer to the vertices. Faces are
// flat, so most of their corners share the normal of the first corner, which is vector 0.
class TriangleText
{
  public:
    TriangleText(const vn_TracedGroup &group, __VN_Model *model);
    void writeVectors() const;
    void writeVertices() const;
    void writeTriangles() const;

  private:
    // Compares exactly. Counting, writing vectors and writing vertices all ask this, and a
    // different answer in one of them would shift every later index.
    bool hasOwnNormal(const VN_RVertex &vertex) const
    {
        const VN_Vector &normal = vertex.normal;
        return normal.x != sharedNormal.x || normal.y != sharedNormal.y || normal.z != sharedNormal.z;
    }

    const vn_TracedGroup &group;
    const __VN_Model *model;
    const vn_TracedMaterial &traced;
    const vn_TracedProjection projection;
    const bool hasMotion, isColoured;
    const VN_Vector sharedNormal;
    // Starts at 1, because vector 0 is the shared normal.
    std::vector<int64_t> firstVector = {1}; // for each triangle, and after the last one the end
};

} // namespace

TriangleText::TriangleText(const vn_TracedGroup &group, __VN_Model *model)
    : group(group), model(model), traced(group.scene.materials[size_t(group.traced.materials[0])]),
      projection(group.scene, traced, model), hasMotion(group.modelMotion.isWritten()),
      isColoured(traced.colours >= 0),
      sharedNormal(model->nbRenTri > 0 ? model->renTri[0].vertex[0]->normal : VN_Vector{0, 0, 1})
{
    // Adds up the vectors of each triangle, so that a batch can start anywhere without knowing the
    // text before it. With one picture and no motion, a flat first triangle takes 3 * 2 = 6
    // vectors and the next one starts at 7; one corner with its own normal makes that 8.
    for (int64_t i = 0; i < model->nbRenTri; ++i) {
        int64_t next = firstVector.back() + 3 * (1 + int64_t(projection.count()) + hasMotion);
        for (const VN_RVertex *vertex : model->renTri[i].vertex)
            next += hasOwnNormal(*vertex);
        firstVector.push_back(next);
    }
}

void TriangleText::writeVectors() const
{
    const __VN_Material *material = traced.material();
    // Static blur moves each vertex outwards along its normal by this width. The material is null
    // for models without one.
    const float width = material && material->staticBlur ? material->blurWidth : 0;
    float normalMatrix[4][4];
    // Normals need the transposed inverse to stay perpendicular to the surface when the matrix
    // scales unevenly.
    VN_matrixTransposeInverse(group.toCamera, normalMatrix);

    vn_GroupText start;
    // Must be sent before the batches to become vector 0. Without triangles it is the normal 0 0 1
    // chosen by the constructor.
    start << vn_unitVector(vn_transformedPoint(sharedNormal, normalMatrix)) << "# 1\n";
    start.send();
    vn_writeBatches(model->nbRenTri, [&](vn_GroupText &out, int64_t first, int64_t last) {
        // These buffers are local to the batch, so batches share no changing state.
        std::vector<vn_TracedProjection::Corner> corners(3);
        std::vector<VN_Vector> positions;
        for (int64_t i = first; i < last; ++i) {
            const tn &triangle = model->renTri[i];
            for (size_t k = 0; k < 3; ++k) {
                const VN_RVertex &vertex = *triangle.vertex[k];
                corners[k] = {vertex.refPosition, 1 - vertex.u, 1 - vertex.v};
            }
            projection.computeVectors(corners, &positions);
            for (size_t k = 0; k < 3; ++k) {
                const VN_RVertex &vertex = *triangle.vertex[k];
                out << vn_transformedPoint(vertex.position + vertex.normal * width, group.toCamera);
                if (hasOwnNormal(vertex))
                    out << vn_unitVector(vn_transformedPoint(vertex.normal, normalMatrix));
                // The coordinates of a corner lie side by side: with two textures, corner 1 has
                // entries 2 and 3.
                for (size_t t = 0; t < projection.count(); ++t)
                    out << positions[k * projection.count() + t];
                // The distance from the start of renVrt is the index of the vertex, and so of its
                // motion.
                if (hasMotion)
                    out << group.modelMotion.ofPoint(size_t(&vertex - model->renVrt));
            }
        }
    });

    // Comes after all batches, so its index is the end stored last in firstVector, whatever the
    // number of triangles.
    if (isColoured) {
        vn_GroupText grey;
        grey << VN_Vector{0.7f, 0.7f, 0.7f};
        grey.send();
    }
}

// Counts through the vectors in the order in which writeVectors wrote them: position, own normal,
// textures, motion. With one picture and no motion, a flat first triangle gives "v 1 n 0 t 2", "v
// 3 n 0 t 4" and "v 5 n 0 t 6".
void TriangleText::writeVertices() const
{
    vn_writeBatches(model->nbRenTri, [&](vn_GroupText &out, int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            int64_t vector = firstVector[size_t(i)];
            // Corners aren't shared between triangles, so triangle i has the vertices 3 * i to 3 *
            // i + 2.
            out << "# " << 3 * i << '\n';
            for (const VN_RVertex *vertex : model->renTri[i].vertex) {
                out << "\t\tv " << vector++;
                out << "\tn " << (hasOwnNormal(*vertex) ? vector++ : 0);
                for (size_t t = 0; t < projection.count(); ++t)
                    out << (t ? " t " : "\tt ") << vector++;
                if (isColoured)
                    out << "\tt " << firstVector.back();
                if (hasMotion)
                    out << "\tm " << vector++;
                out << '\n';
            }
        }
    });
}

void TriangleText::writeTriangles() const
{
    vn_writeBatches(model->nbRenTri, [&](vn_GroupText &out, int64_t first, int64_t last) {
        // Mirroring reverses the direction of the corners, so the first and third are swapped to
        // restore it: triangle 1 is written as 5 4 3 instead of 3 4 5.
        const int start = group.isMirrored ? 2 : 0;
        for (int64_t i = first; i < last; ++i)
            out << "\t\tcp \"" << traced.name << "\"\t" << 3 * i + start << ' ' << 3 * i + 1 << ' '
                << 3 * i + 2 - start << '\n';
    });
}

void TriangleGroup::write(const vn_TracedGroup &group) const
{
    // Computes all indexes before any text is written; the three parts below depend on them.
    const TriangleText text(group, model);
    vn_mrpipeWrite("\tgroup _mesh\n");
    text.writeVectors();
    vn_mrpipeWrite("\n");
    text.writeVertices();
    vn_mrpipeWrite("\n");
    text.writeTriangles();
    vn_mrpipeWrite("\tend group\n");
}

std::unique_ptr<vn_TracedGeometry> vn_tracedTriangles(__VN_Model *model)
{
    return std::make_unique<TriangleGroup>(model);
}
