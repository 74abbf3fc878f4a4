/*
 * Moves, turns or scales the selected polygons of a mesh, building one matrix for each entry of
 * the polygon list from that entry's frame and the manipulation mode. New vertex positions are
 * gathered while the list is walked and handed to the mesh in a single call at the end.
 * Translations and rotations also update the frames, so a later call continues from where the
 * polygons are now.
 */
#include <utility>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh_changes.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"

// Moves the selected polygons of a model, each group in its own frame.

// Computes `change` relative to the frame: along its axes and about its centre.
static void changeInFrame(const float frame[4][4], const float change[4][4], float out[4][4])
{
    // Vectors are rows, so the leftmost matrix applies first: into the frame, change, back out.
    // With the centre at x = 10 and a scaling by 2, a point at 12 becomes 2, then 4, then 14.
    float inverse[4][4];
    VN_matrixInverse(frame, inverse);
    VN_matrixMultiply(inverse, change, out);
    VN_matrixMultiply(out, frame, out);
}

static void groupTranslation(const __VN_Model *model, const float frame[4][4], VN_Vector delta,
                             float out[4][4])
{
    float axes[4][4];
    VN_matrixCopy(frame, axes);
    if (VN_glbManip.translateMode != VN_MANIP_LCL) {
        vn_worldToPlacement(model->gmat, axes);
    }
    // The delta is a direction, so the centre must not be added to it. With a centre at x = 5, a
    // delta of 1 would otherwise become 6.
    axes[3][0] = axes[3][1] = axes[3][2] = 0;
    if (VN_glbManip.translateMode == VN_MANIP_LCL)
        VN_vectorMultiplyMatrix(&delta, axes, &delta, /*count=*/1);
    else
        delta = VN_matrixTranslationReferTag(model->father, delta, axes, /*keepTranslation=*/0);
    VN_matrixTranslation(&delta, out);
}

static void groupRotation(const __VN_Model *model, __VN_Grafport *view, const float frame[4][4],
                          const VN_Vector &angles, float out[4][4])
{
    // Outside local mode the frame plays no part; the view and the model's matrix determine the
    // rotation.
    if (VN_glbManip.rotateMode != VN_MANIP_LCL)
        return VN_matrixRotationReferTag(view, &angles, model->gmat, out);
    float rotation[4][4];
    VN_matrixXyzRotation(&angles, rotation);
    changeInFrame(frame, rotation, out);
}

static void groupScaling(const float frame[4][4], const VN_Vector &factors, float out[4][4])
{
    float scaling[4][4];
    VN_matrixScaling(&factors, scaling);
    changeInFrame(frame, scaling, out);
}

void VN_meshTransformSelectedPolygons(VN_Mesh *mesh, __VN_Model *model, int kind, VN_Vector value,
                                      __VN_Grafport *view, const float[4][4])
{
    VN_meshUpdateTagged(mesh);                            // completes pending updates first
    std::vector<char> hasMoved(size_t(mesh->nbVertices)); // by vertex; moved by the first group that has it
    std::vector<int32_t> moved;
    std::vector<VN_Vector> positions;
    for (__VN_MeshListNode *entry = mesh->polygonList; entry; entry = entry->next) {
        float change[4][4];
        if (kind == VN_POLYGON_TRANSLATION)
            groupTranslation(model, entry->frame, value, change);
        else if (kind == VN_POLYGON_ROTATION)
            groupRotation(model, view, entry->frame, value, change);
        else
            groupScaling(entry->frame, value, change);

        const auto *polygon = static_cast<VN_Polygon *>(entry->data);
        for (int i = 0; i < polygon->nbNodes; ++i) {
            const int number = polygon->nodes[i].vertex;
            // The number is checked before it is used as an index into hasMoved. A vertex shared
            // by two entries moves once, with the first of them; otherwise it would be shifted
            // twice.
            if (!vn_meshHasVertex(mesh, number) || std::exchange(hasMoved[size_t(number)], 1))
                continue;
            VN_Vertex &vertex = mesh->vertices[number];
            moved.push_back(number);
            // The result goes to positions, at the same index as its number in moved; the vertex
            // itself keeps its old position until the final call.
            VN_vectorMultiplyMatrix(&vertex.position, change, &positions.emplace_back(), /*count=*/1);
            vertex.flags |= VN_VERTEX_MOVED;
        }
        // After a local rotation the frame and its inverse cancel out, leaving rotation times
        // frame: the axes turn and the centre stays.
        if (kind != VN_POLYGON_SCALING) // a scaling keeps the frame, so that the next one uses the same axes
            VN_matrixMultiply(entry->frame, change, entry->frame);
    }
    vn_meshMoveVertices(mesh, moved, positions);
}
