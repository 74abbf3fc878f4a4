// Geometry that the tracer doesn't know goes to it as triangles: faces, metaballs, and models that are shown as their box.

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

class TriangleGroup : public vn_TracedGeometry
{
  public:
    explicit TriangleGroup(__VN_Model *made) : model(made)
    {
        vn_freeRenderArrays(model);
        VN_makeVertices(model, -1);
    }

    std::vector<VN_Vector> positions() const override
    {
        std::vector<VN_Vector> found(size_t(model->nbRenVrt));
        for (size_t i = 0; i < found.size(); ++i)
            found[i] = model->renVrt[i].position;
        return found;
    }

    void write(const vn_TracedGroup &group) const override;

  private:
    __VN_Model *model;
};

} // namespace

// Faces are flat: most of their corners share the first one's normal, which is vector 0.
void TriangleGroup::write(const vn_TracedGroup &group) const
{
    const vn_TracedMaterial &traced = group.scene.materials[size_t(group.traced.materials[0])];
    const __VN_Material *material = traced.material();
    const vn_TracedProjection projection(group.scene, traced, model);
    const float width = material && material->staticBlur ? material->blurWidth : 0;
    const bool moves = group.way.isWritten();
    const auto nbTextures = int64_t(projection.count());
    const int64_t nbTriangles = model->nbRenTri;
    float normalMatrix[4][4];
    VN_matrixTransposeInverse(group.toCamera, normalMatrix);

    const VN_Vector shared = nbTriangles > 0 ? model->renTri[0].vertex[0]->normal : VN_Vector{0, 0, 1};
    const auto hasOwnNormal = [shared](const VN_RVertex &vertex) {
        const VN_Vector &normal = vertex.normal;
        return normal.x != shared.x || normal.y != shared.y || normal.z != shared.z;
    };
    std::vector<int64_t> firstVector = {1}; // of each triangle
    for (int64_t i = 0; i < nbTriangles; ++i) {
        int64_t next = firstVector.back() + 3 * (1 + nbTextures + moves);
        for (const VN_RVertex *vertex : model->renTri[i].vertex)
            next += hasOwnNormal(*vertex);
        firstVector.push_back(next);
    }

    vn_GroupText start;
    start << "\tgroup _mesh\n" << vn_unit(vn_point(shared, normalMatrix)) << "# 1\n";
    start.send();
    vn_writePieces(nbTriangles, [&](vn_GroupText &out, int64_t first, int64_t last) {
        std::vector<vn_TracedProjection::Corner> corners(3);
        std::vector<VN_Vector> places;
        for (int64_t i = first; i < last; ++i) {
            const tn &triangle = model->renTri[i];
            for (size_t k = 0; k < 3; ++k) {
                const VN_RVertex &vertex = *triangle.vertex[k];
                corners[k] = {vertex.refPosition, 1 - vertex.u, 1 - vertex.v};
            }
            projection.place(corners, &places);
            for (size_t k = 0; k < 3; ++k) {
                const VN_RVertex &vertex = *triangle.vertex[k];
                out << vn_point(vertex.position + vertex.normal * width, group.toCamera);
                if (hasOwnNormal(vertex))
                    out << vn_unit(vn_point(vertex.normal, normalMatrix));
                for (size_t t = 0; t < projection.count(); ++t)
                    out << places[k * projection.count() + t];
                if (moves)
                    out << group.way.of(size_t(&vertex - model->renVrt));
            }
        }
    });
    const int64_t colour = traced.colours >= 0 ? firstVector.back() : -1;
    if (colour >= 0) {
        vn_GroupText grey;
        grey << VN_Vector{0.7f, 0.7f, 0.7f};
        grey.send();
    }

    vn_mrpipeWrite("\n");
    vn_writePieces(nbTriangles, [&](vn_GroupText &out, int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            int64_t vector = firstVector[size_t(i)];
            out << "# " << 3 * i << '\n';
            for (const VN_RVertex *vertex : model->renTri[i].vertex) {
                out << "\t\tv " << vector++;
                out << "\tn " << (hasOwnNormal(*vertex) ? vector++ : 0);
                for (int64_t k = 0; k < nbTextures; ++k)
                    out << (k ? " t " : "\tt ") << vector++;
                if (colour >= 0)
                    out << "\tt " << colour;
                if (moves)
                    out << "\tm " << vector++;
                out << '\n';
            }
        }
    });

    vn_mrpipeWrite("\n");
    vn_writePieces(nbTriangles, [&](vn_GroupText &out, int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            out << "\t\tcp \"" << traced.name << "\"\t" << 3 * i << ' ' << 3 * i + 1 << ' ' << 3 * i + 2
                << '\n';
    });
    vn_mrpipeWrite("\tend group\n");
}

std::unique_ptr<vn_TracedGeometry> vn_tracedTriangles(__VN_Model *model)
{
    return std::make_unique<TriangleGroup>(model);
}
