/*
 * Copies points between a caller's array and the geometry records of a model, reads and sets their
 * tags, and makes handles for them. The public functions go through withVertices, which finds the
 * model, compares the caller's count with the model's and passes on a clamped one. For
 * coordinates, eachPoint then walks the runs of the record and turns each place into a point
 * number, which for patches differs from the record's order. After a write, finishMove updates
 * what depends on the points, and the public setter touches the model.
 */
#include "sceneapi/vertices.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "core/database/settings.h"
#include "core/deform/key_blend.h"
#include "core/deform/move_points.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/model/model.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/subelement.h"

// ---- Points of a geometry

int qln_pointInRecord(const void *geometry, VN_ModelType type, int point)
{
    if (type != VN_MODELTYPE_PATCH)
        return point;
    const auto *patch = static_cast<const VN_Patch *>(geometry);
    // The remainder is the place along U, the quotient the place along V. With 4 points along U
    // and 3 along V, point 5 is at U 1, V 1 and becomes 1 * 3 + 1 = 4.
    return point % patch->uNbPoints * patch->vNbPoints + point / patch->uNbPoints;
}

int qln_pointFromRecord(const void *geometry, VN_ModelType type, int index)
{
    if (type != VN_MODELTYPE_PATCH)
        return index;
    const auto *patch = static_cast<const VN_Patch *>(geometry);
    // The inverse, with V running fastest: in a patch of 4 by 3 points, index 4 is at V 1, U 1 and
    // becomes 1 * 4 + 1 = 5.
    return index % patch->vNbPoints * patch->uNbPoints + index / patch->vNbPoints;
}

// Calls work(row of points, place in it, number) for the points with numbers below `count`.
template <class Work>
static void eachPoint(void *geometry, VN_ModelType type, int count, Work work)
{
    // Only the result of vn_pointRun matters here: it ends the loop after the last run.
    vn_PointRun run;
    // Points in the runs already done. With runs of 4 and 3 points, place 2 of the second run has
    // index 4 + 2 = 6 in the record.
    int before = 0;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i) {
        const vn_BlendPoints points(geometry, type, i);
        for (int index = 0; index < points.count(); ++index) {
            const int number = qln_pointFromRecord(geometry, type, before + index);
            // Skips rather than stops, because the numbers of a patch don't rise with the index:
            // with 4 points along U and 3 along V, indices 0, 1, 2, 3 give 0, 4, 8, 1. The test
            // also keeps `work` within the caller's array.
            if (number < count)
                work(points, index, number);
        }
        before += points.count();
    }
}

static void readPoint(const vn_BlendPoints &points, int index, QLN_DVector *vertex)
{
    double values[vn_BlendPoints::MOST];
    points.read(index, values);
    // Nine values are three triples, and the middle one is the position. Only for NURBS is the
    // fourth value read as w; other points get 1.
    const double *position = points.width() == 9 ? values + 3 : values; // between the handles of a key
    *vertex = {position[0], position[1], position[2], points.isNurbs() ? values[3] : 1.0};
}

// A key keeps no handles of its own after this: (1, 2, 3) is stored three times over, and w is
// dropped. Reading a key and writing it back therefore changes its handles unless they were at the
// point already.
static void writePoint(const vn_BlendPoints &points, int index, const QLN_DVector &v)
{
    const double onePoint[] = {v.x, v.y, v.z, v.w},
                 withHandles[] = {v.x, v.y, v.z, v.x, v.y, v.z, v.x, v.y, v.z};
    points.write(index, points.width() == 9 ? withHandles : onePoint);
}

// Updates what depends on the points. Normals of a mesh are made at once, since shapes are blended with them
static void finishMove(VN_ModelType type, void *geometry)
{
    if (type != VN_MODELTYPE_MESH)
        return vn_finishMove(type, geometry);

    auto *mesh = static_cast<VN_Mesh *>(geometry);
    vn_meshChanged(mesh);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}

// A shape that isn't found is put down to the caller's index, any other missing geometry to an
// internal error.
static int refuseGeometry(const char *function, VN_GeomType which)
{
    return which == QLN_GEOM_SHAPE ? VN_error(VN_ERR_SHAPE_ID, function)
                                   : VN_error(VN_ERR_INTERNAL, "build/model", __LINE__);
}

// `vertices` needs room for `count` points. Points numbered from `count` on are skipped, and if
// the geometry has fewer, the places left over aren't written.
int qln_modelGetVertices(__VN_Model *model, VN_GeomType which, int index, int count, QLN_DVector *vertices)
{
    if (const int status =
            qln_refuseNull("qln_modelGetVertices(): ", {{model, "mdl:"}, {vertices, "vertices:"}}))
        return status;
    void *geometry = QLN_modelGetData(model, which, index);
    if (!geometry)
        return refuseGeometry("qln_modelGetVertices():", which);
    vn_PointRun run;
    // Run 0 is only a probe. Without it, eachPoint would do nothing for a type that has no runs,
    // and the caller would get 0 with an unfilled array.
    if (!vn_pointRun(geometry, model->type, /*runIndex=*/0, &run))
        return VN_error(VN_ERR_MODEL_TYPE, "qln_modelGetVertices():", model->type);

    eachPoint(geometry, model->type, count, [=](const vn_BlendPoints &points, int pointIndex, int number) {
        readPoint(points, pointIndex, &vertices[number]);
    });
    return 0;
}

int qln_modelSetVertices(__VN_Model *model, VN_GeomType which, int index, int count,
                         const QLN_DVector *vertices)
{
    if (const int status =
            qln_refuseNull("qln_modelSetVertices(): ", {{model, "mdl:"}, {vertices, "vertices:"}}))
        return status;
    if (which == QLN_GEOM_SHAPE && index < 1)
        return VN_error(VN_ERR_SHAPE_ID, "qln_modelSetVertices():");
    // Checked before a definition is made or a point written, so a refusal here leaves the model
    // as it was.
    if (const int status = qln_refuseInfinite("qln_modelSetVertices():", count, vertices, model->type))
        return status;

    // The deformed geometry gets a record of its own first, so that the rest geometry stays as it is.
    if (which == QLN_GEOM_CURRENT)
        VN_modelCheckCreateDefinition(model);
    // Fetched only after the call above, which may give the model another record; a pointer taken
    // earlier could lead to the rest geometry.
    void *geometry = QLN_modelGetData(model, which, index);
    if (!geometry)
        return refuseGeometry("qln_modelSetVertices():", which);
    vn_PointRun run;
    if (!vn_pointRun(geometry, model->type, /*runIndex=*/0, &run))
        return VN_error(VN_ERR_MODEL_TYPE, "qln_modelSetVertices():", model->type);

    eachPoint(geometry, model->type, count, [=](const vn_BlendPoints &points, int pointIndex, int number) {
        writePoint(points, pointIndex, vertices[number]);
    });
    // Once, after the last point: for a mesh this goes over all polygons and vertices.
    finishMove(model->type, geometry);
    return 0;
}

// ---- Points of a model

// Calls work(model, number of points to handle) for a caller with room for `count` points. Returns its status, or
// QLN_ERR_COUNT if that is 0 and the model has more or fewer points.
template <class Work>
static int withVertices(const QLN_Scene *scene, const QLN_Elem *element, int count, const char *complaint,
                        Work work)
{
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        int nbVertices = 0;
        if (const int status = QLN_modelGetNbVertices(scene, element, &nbVertices))
            return status;
        // A wrong count is reported at once but doesn't stop the work. With room for 5 of 8
        // points, 5 are handled; with room for 10, all 8 are. Both end in QLN_ERR_COUNT.
        const int mismatch = count == nbVertices ? 0 : VN_error(QLN_ERR_COUNT, complaint);
        // A negative count becomes 0, so `work` can use the number as a loop limit and as a size.
        const int status = work(model, std::clamp(count, 0, nbVertices));
        // A failure of the work itself outranks the wrong count.
        return status ? status : mismatch;
    });
}

int QLN_modelGetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, QLN_DVector *vertices)
{
    if (const int status = qln_refuseNull("QLN_modelGetVertices(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {vertices, "vertices:"}}))
        return status;

    return withVertices(scene, element, count, "Incorrect vertex count", [&](__VN_Model *model, int used) {
        return qln_modelGetVertices(model, which, index, used, vertices);
    });
}

int QLN_modelSetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, const QLN_DVector *vertices)
{
    if (const int status = qln_refuseNull("QLN_modelSetVertices(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {vertices, "vertices:"}}))
        return status;

    return withVertices(scene, element, count, "Incorrect vertex count", [&](__VN_Model *model, int used) {
        // This is the status of the write alone. withVertices adds a count mismatch afterwards, so
        // the model is touched even if only some of its points were given.
        const int status = qln_modelSetVertices(model, which, index, used, vertices);
        // An update would make the deformed geometry anew from the rest geometry and lose these points.
        if (status == 0 && which == QLN_GEOM_CURRENT)
            VN_modelTouchDefinition(model);
        else if (status == 0)
            VN_modelTouchGeometry(model);
        return status;
    });
}

int QLN_modelGetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, int *tagged)
{
    if (const int status = qln_refuseNull("QLN_modelGetVerticesTagged(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {tagged, "tagged:"}}))
        return status;

    return withVertices(scene, element, count, "Incorrect vertex count", [&](__VN_Model *model, int used) {
        for (int i = 0; i < used; ++i) {
            int16_t tag = 0;
            // Tags are kept by the number in the record, while `tagged` is in the order of the
            // scene API. The definition is passed for the size of a patch.
            const int index = qln_pointInRecord(model->definition, model->type, i);
            if (!VN_ctrlVertexGetSetTagged(model, index, /*get=*/1, &tag))
                return VN_error(VN_ERR_ERROR,
                                "QLN_modelGetVerticesTagged(): Could not get tagged information");
            tagged[i] = tag;
        }
        return 0;
    });
}

int QLN_modelSetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *tagged)
{
    if (const int status = qln_refuseNull("QLN_modelSetVerticesTagged():",
                                          {{scene, "scene:"}, {element, "model:"}, {tagged, "tagged:"}}))
        return status;

    return withVertices(scene, element, count, "Incorrect vertex count", [&](__VN_Model *model, int used) {
        for (int i = 0; i < used; ++i) {
            // Any number but 0 tags the point: 7 and -1 are both passed on as 1.
            auto tag = int16_t(tagged[i] != 0);
            const int index = qln_pointInRecord(model->definition, model->type, i);
            if (!VN_ctrlVertexGetSetTagged(model, index, /*get=*/0, &tag))
                return VN_error(VN_ERR_ERROR,
                                "QLN_modelSetVerticesTagged(): Could not set tagged information");
        }
        vn_modelMarkChanged(model, VN_CHANGED_TAGS);
        VN_shwTag = 1; // so that the tagged points are seen
        return 0;
    });
}

// ---- Handles

static int handleKind(VN_ModelType type)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        return QLN_PART_CORNER;
    case VN_MODELTYPE_NURBS_CURVE:
        return QLN_PART_NURBS_CURVE_POINT;
    case VN_MODELTYPE_NURBS_SURFACE:
        return QLN_PART_NURBS_SURFACE_POINT;
    case VN_MODELTYPE_SPLINE:
        return QLN_PART_SPLINE_POINT;
    case VN_MODELTYPE_PATCH:
        return QLN_PART_PATCH_POINT;
    default:
        return QLN_PART_NONE;
    }
}

// `indices` and `ctrlVertices` need `count` places each. The indices are numbers of the scene API,
// not of the record, and for models other than meshes they go into the handles as given.
int qln_modelGetCtrlVerticesByIndices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which,
                                      int index, int count, const int *indices, QLN_SubElem *ctrlVertices)
{
    if (const int status =
            qln_refuseNull("qln_modelGetCtrlVerticesByIndices(): ",
                           {{scene, "scn:"}, {element, "el:"}, {ctrlVertices, "ctrlVertices:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        const int kind = handleKind(model->type);
        // `indices` may be null only for a model whose type has no kind of point. Meshes have one,
        // so this check must stay above their branch.
        if (kind != QLN_PART_NONE && !indices)
            return VN_error(VN_ERR_BAD_ARGUMENT, "qln_modelGetCtrlVerticesByIndices(): indices:");
        if (model->type == VN_MODELTYPE_MESH)
            return qln_meshGetCtrlVertices(scene, element, which, index, count, indices, ctrlVertices);

        // Testing `kind` alone stands for the comparison with QLN_PART_NONE above, so that
        // constant must be 0. Models without points get handles with -1 for the number, and
        // `indices` isn't read.
        for (int i = 0; i < count; ++i)
            ctrlVertices[i] = qln_subElement(element, which, index, kind, kind ? indices[i] : -1);
        return 0;
    });
}

int QLN_modelGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                             int count, QLN_SubElem *ctrlVertices)
{
    if (const int status =
            qln_refuseNull("QLN_modelGetCtrlVertices(): ",
                           {{scene, "scene:"}, {element, "model:"}, {ctrlVertices, "ctrlVertices:"}}))
        return status;

    const char *complaint = "QLN_modelGetCtrlVertices: Incorrect control vertex count";
    return withVertices(scene, element, count, complaint, [&](const __VN_Model *, int used) {
        // Handles for all points are those for the indices 0, 1, 2 and so on, up to the clamped
        // count, so the function by indices does the rest.
        std::vector<int> numbers(used);
        std::iota(numbers.begin(), numbers.end(), 0);
        return qln_modelGetCtrlVerticesByIndices(scene, element, which, index, used, numbers.data(),
                                                 ctrlVertices);
    });
}
