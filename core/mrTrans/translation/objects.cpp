// Writes objects: all models that have a surface, in the space of the camera.

#include <algorithm>
#include <utility>

#include "core/database/elemdict.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/scene_text.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/mrTrans/translation/camera_space.h"
#include "core/mrTrans/translation/geometry.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"

namespace
{
// Frees the triangles that were created to measure textures, when the statement of the model is complete.
struct TemporaryArrays {
    explicit TemporaryArrays(__VN_Model *made) : model(made) {}
    // Also runs when the caller returns early or goes on to the next model.
    ~TemporaryArrays() { vn_freeRenderArrays(model); }
    TemporaryArrays(const TemporaryArrays &) = delete;

    __VN_Model *model;
};
} // namespace

static std::unique_ptr<vn_TracedGeometry> geometryOf(__VN_Model *model)
{
    // Null means that the model has nothing to write. Both callers test for it and skip the model.
    if (VN_modelNbTriangles(model) <= 0 || !model->definition)
        return nullptr;
    // A model displayed as its bounding box is written from its triangles, whatever its type.
    if (model->bboxDisp)
        return vn_tracedTriangles(model);
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return vn_tracedMesh(model);
    case VN_MODELTYPE_PATCH:
        return vn_tracedPatch(model);
    case VN_MODELTYPE_NURBS_SURFACE:
        return vn_tracedNurbs(model);
    default:
        return vn_tracedTriangles(model);
    }
}

static vn_Motion::ModelMotion motionOf(const vn_TracedModel &traced, const vn_TracedGeometry &geometry,
                                       const float toCamera[4][4], const vn_Motion &motion)
{
    // Brings bmin and bmax up to date, because their middle is passed on as the centre of the
    // model.
    VN_modelComputeBounding(traced.model);
    std::vector<VN_Vector> positions = geometry.positions();
    // Transformed in place, so that the points and the centre are both in camera space.
    VN_vectorMultiplyMatrix(positions.data(), toCamera, positions.data(), int(positions.size()));
    return motion.motionOf(traced,
                           vn_transformedPoint((traced.model->bmin + traced.model->bmax) * 0.5f, toCamera),
                           std::move(positions));
}

// Whether the model has shadow-only materials, or others. Shadow-only materials need an object of their own.
static bool hasMaterialFor(const vn_TracedScene &scene, const vn_TracedModel &traced, bool shadowsOnly)
{
    return std::any_of(traced.materials.begin(), traced.materials.end(), [&](int number) {
        // A missing material counts as one that is not shadow-only. MeshGroup::write sorts its
        // polygons by the same test.
        const __VN_Material *material = scene.materials[size_t(number)].material();
        return (material && material->shadingModel == VN_SHADING_SHADOW_ONLY) == shadowsOnly;
    });
}

// Points that are deformed by a lattice or wave of an ancestor are in the space of this ancestor.
static void makePointMatrix(const __VN_Model *model, const float world[4][4], float toCamera[4][4])
{
    VN_matrixMultiply((model->latdep ? model->latdep : model)->gmat, world, toCamera);
}

static void writeObject(const vn_TracedScene &scene, const vn_TracedModel &traced, const float world[4][4],
                        vn_Motion *motion)
{
    const TemporaryValue shownInMessages(vn_miText.model_name, traced.model->name);
    // Declared before the geometry and therefore destroyed after it, so the arrays last as long as
    // the geometry that may use them.
    const TemporaryArrays arrays(traced.model);
    const std::unique_ptr<vn_TracedGeometry> geometry = geometryOf(traced.model);
    if (!geometry)
        return;

    float toCamera[4][4], transform[4][4];
    makePointMatrix(traced.model, world, toCamera);
    // The geometry is written in camera space already, and the object statement carries the
    // inverse of that matrix.
    vn_inverseTransform(toCamera, transform);
    // Worked out once, before remember() is called for this frame, and shared by both objects of
    // the model.
    vn_Motion::ModelMotion modelMotion = motionOf(traced, *geometry, toCamera, *motion);

    const int flags = traced.model->renderFlags;
    // A model with both kinds of material gives two objects from the same geometry. The suffix
    // _shadow keeps their names apart.
    for (const bool shadowsOnly : {false, true}) {
        if (!hasMaterialFor(scene, traced, shadowsOnly))
            continue;
        // The shadow object always gets the shadow flag and never visible or trace, whatever the
        // model's own flags say. The tag is the element's index plus one, so index 0 becomes tag
        // 1.
        VN_mrpipeFPRINTF("object \"%s%s\"%s%s%s tag %d", traced.name.c_str(), shadowsOnly ? "_shadow" : "",
                         !shadowsOnly && flags & VN_SEEN_BY_EYE ? " visible" : "",
                         shadowsOnly || flags & VN_CASTS_SHADOWS ? " shadow" : "",
                         !shadowsOnly && flags & VN_SEEN_BY_RAYS ? " trace" : "", traced.elem->index + 1);
        // Four rows of three values are written, and the last column is fixed as 0 0 0 1.
        for (int i = 0; i < 4; ++i)
            VN_mrpipeFPRINTF("%s%e %e %e %s\n", i == 0 ? "\n\ttransform\t" : "\t\t\t", transform[i][0],
                             transform[i][1], transform[i][2], i == 3 ? "1.0" : "0.0");
        geometry->write(
            {scene, traced, toCamera, modelMotion, shadowsOnly, vn_isShownMirrored(traced.model)});
        VN_mrpipeFPRINTF("end object\n\n");
    }
    // The motion is moved away here, so this must stay after the loop, where both passes still
    // read it.
    motion->remember(traced, std::move(modelMotion));
}

void vn_writeObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion)
{
    for (const vn_TracedModel &traced : scene.models)
        writeObject(scene, traced, toCamera, motion);
}

void vn_rememberObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion)
{
    for (const vn_TracedModel &traced : scene.models) {
        const TemporaryArrays arrays(traced.model);
        // Records the motion of models without writing them. Unlike in writeObject, models without
        // a render mode are skipped.
        const std::unique_ptr<vn_TracedGeometry> geometry =
            traced.model->renderMode ? geometryOf(traced.model) : nullptr;
        if (!geometry)
            continue;
        float matrix[4][4];
        makePointMatrix(traced.model, toCamera, matrix);
        // Uses the same matrix and motion steps as writeObject, so that what is remembered is
        // comparable with what is written.
        motion->remember(traced, motionOf(traced, *geometry, matrix, *motion));
    }
}
