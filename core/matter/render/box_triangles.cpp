/*
 * Fills the render arrays of a model with its bounding box as twelve triangles. A constant table
 * gives the normal and the corners of each side, and the function walks it once, writing two
 * triangles and four vertices a side. The arrays are allocated first, as the write pointers are
 * taken from the model afterwards.
 */
#include <initializer_list>

#include "core/geometry/render_arrays.h"
#include "core/geometry/triangles.h"
#include "core/matter/render/rendertri.h"
#include "core/model/model.h"

// A side of the box with its four corners, counterclockwise seen from outside. Each bit of a corner selects the larger
// coordinate: 1 x, 2 y, 4 z.
struct BoxSide {
    VN_Vector normal;
    int corners[4];
};

static const BoxSide sides[] = {
    {{0, 1, 0}, {2, 6, 7, 3}},  {{0, -1, 0}, {0, 1, 5, 4}}, {{0, 0, 1}, {4, 5, 7, 6}},
    {{0, 0, -1}, {0, 2, 3, 1}}, {{-1, 0, 0}, {0, 4, 6, 2}}, {{1, 0, 0}, {1, 3, 7, 5}},
};

void VN_bounding2triangle(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_WRAPPER || model->type == VN_MODELTYPE_NULL ||
        model->type == VN_MODELTYPE_JOINT)
        return;

    const vn_RenderArrays out = {&model->nbRenVrt, &model->renVrt, &model->nbRenTri, &model->renTri};
    __VN_Material *material = model->nbMtrl > 0 ? model->mtrl[0] : nullptr;
    // The sides don't share vertices, because each has its own normal: 6 * 4 vertices and 6 * 2
    // triangles.
    constexpr int nbVertices = 24, nbTriangles = 12;
    out.allocate(nbVertices, nbTriangles, material, model->elem);

    VN_RVertex *vertex = model->renVrt;
    tn *triangle = model->renTri;
    for (const BoxSide &side : sides) {
        // Splits the side into corners 0, 1, 2 and 0, 2, 3, which keeps the counterclockwise
        // order.
        for (const int second : {1, 2}) {
            triangle->vertex[0] = vertex;
            triangle->vertex[1] = vertex + second;
            triangle->vertex[2] = vertex + second + 1;
            ++triangle;
        }
        for (const int corner : side.corners) {
            // Corner 6 is 2 + 4: smallest x, largest y and z.
            vertex->position = {corner & 1 ? model->bmax.x : model->bmin.x,
                                corner & 2 ? model->bmax.y : model->bmin.y,
                                corner & 4 ? model->bmax.z : model->bmin.z};
            vertex->refPosition = vertex->position;
            vertex->normal = side.normal;
            ++vertex;
        }
    }
}
