/*
 * Adds, removes and counts the shapes of a model, and gives access to the settings and curves that
 * lead from one to the next. The functions refuse null pointers first and then work on the model's
 * record inside qln_withModel(). There `nbdef` is one more than the number of shapes, as geometry
 * 0 counts too, so valid shape numbers run from 1 to nbdef - 1. The settings go through
 * withShapes(), which insists on at least one shape, whereas the curves can be asked for without
 * any. Whatever alters the model also marks its geometry as changed.
 */
#include "sceneapi/shape.h"

#include <algorithm>

#include "core/database/sceneelem.h"
#include "core/deform/key_series.h"
#include "core/deform/shape.h"
#include "core/model/model.h"
#include "sceneapi/key_weights.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/vertices.h"

int QLN_modelGetNbShapes(const QLN_Scene *scene, const QLN_Elem *element, int *count)
{
    if (const int status = qln_refuseNull("QLN_modelGetNbShapes():",
                                          {{scene, "scn:"}, {element, "el:"}, {count, "nb_shapes:"}}))
        return status;

    // With an `nbdef` of 4 the caller gets 3.
    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        *count = model->nbdef - 1;
        return 0;
    });
}

int QLN_modelAddShape(const QLN_Scene *scene, const QLN_Elem *element, float time, int count,
                      const QLN_DVector *vertices, int *shape)
{
    if (const int status =
            qln_refuseNull("QLN_modelAddShape(): ",
                           {{scene, "scn:"}, {element, "el:"}, {vertices, "verts:"}, {shape, "shapeid:"}}))
        return status;
    if (const int status = qln_refuseInfinite("QLN_modelAddShape(): ", 1, &time))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        // This check has to wait until the model is known, since it takes the model's type.
        if (const int status = qln_refuseInfinite("QLN_modelAddShape(): ", count, vertices, model->type))
            return status;
        int nbVertices = 0;
        if (const int status = QLN_modelGetNbVertices(scene, element, &nbVertices))
            return status;
        if (nbVertices < 1)
            return VN_error(VN_ERR_MODEL_TYPE, "QLN_modelAddShape():", model->type);
        // A wrong count is noted but doesn't stop the call: the shape is still added, and the
        // error is returned at the end. With 8 points in the model and 5 given, five are set,
        // `shape` is valid and the status is QLN_ERR_COUNT. So that status doesn't mean that the
        // model is unchanged.
        const int mismatch =
            count == nbVertices
                ? 0
                : VN_error(QLN_ERR_COUNT, "QLN_modelAddShape(): Incorrect vertex count given");

        const int newShape = vn_shapeInsertKey(model, time);
        // -2 must be told apart before the general test for negative results, which would report
        // it as lack of memory.
        if (newShape == -2)
            return VN_error(VN_ERR_ERROR, "QLN_modelAddShape(): Key already exists at given time.  Must "
                                          "first remove existing key");
        if (newShape < 0)
            return VN_error(VN_ERR_MEMORY, "QLN_modelAddShape()");
        *shape = newShape;

        // The smaller number keeps both sides within bounds: no more points are read than were
        // given, and no more are set than the model has.
        const int status =
            qln_modelSetVertices(model, QLN_GEOM_SHAPE, newShape, std::min(count, nbVertices), vertices);
        // Done even if setting the points failed, because the new key is in the model by then.
        // Such a failure takes precedence over the wrong count in the result.
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        return status ? status : mismatch;
    });
}

int QLN_modelRemoveShape(const QLN_Scene *scene, const QLN_Elem *element, int shape)
{
    if (const int status = qln_refuseNull("QLN_modelRemoveShape(): ", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        const int formerCount = model->nbdef;
        // Geometry 0 can't be removed. With an `nbdef` of 4, the numbers 1, 2 and 3 are accepted.
        if (shape < 1 || shape >= formerCount)
            return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_modelRemoveShape(): shapid:");

        // The weight's curve goes while `shape` still is the number of this key. Once the key is
        // removed, that number may belong to the next shape.
        VN_removeShapeWeightFcurve(model, shape);
        VN_shapeRemoveKey(model, shape);
        // No result of the removal is looked at, so an unchanged count is the sign that it failed.
        if (model->nbdef == formerCount)
            return VN_error(VN_ERR_INTERNAL, "build/model", __LINE__);
        // Taking away the only shape brings `nbdef` from 2 to 1. With geometry 0 alone there is
        // nothing left to animate, so the shape animation goes as well.
        if (model->nbdef < 2)
            VN_edDisposeShape(model);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        return 0;
    });
}

// ---- How the model changes from shape to shape

// Calls work(model) for a model that has further shapes.
template <class Work>
static int withShapes(const QLN_Scene *scene, const QLN_Elem *element, Work work)
{
    // work() returns nothing: once the model has a further shape, the status is 0.
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        if (model->nbdef < 2)
            return VN_error(QLN_ERR_NO_SHAPES,
                            "No animation mode nor interpolation if model has no shape animation.");
        work(model);
        return 0;
    });
}

int QLN_modelGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int *interpolation)
{
    if (const int status =
            qln_refuseNull("QLN_modelGetShapeInterpolation():",
                           {{scene, "scene:"}, {element, "model:"}, {interpolation, "interp:"}}))
        return status;
    // The lambda copies the pointer, not the number behind it, so the result still reaches the
    // caller.
    return withShapes(scene, element, [=](const __VN_Model *model) { *interpolation = model->shapeInterp; });
}

int QLN_modelSetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int interpolation)
{
    if (const int status =
            qln_refuseNull("QLN_modelSetShapeInterpolation():", {{scene, "scene:"}, {element, "model:"}}))
        return status;
    return withShapes(scene, element, [=](__VN_Model *model) {
        model->shapeInterp = int16_t(interpolation);
        // No point of a shape moves, but the geometry between the shapes depends on this setting,
        // so it counts as changed.
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    });
}

int QLN_modelGetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int *mode)
{
    if (const int status = qln_refuseNull("QLN_modelGetShapeAnimMode():",
                                          {{scene, "scene:"}, {element, "model:"}, {mode, "animMode:"}}))
        return status;
    // The mode is kept in the field `shapeWeight`, which holds no weight but how weights count.
    return withShapes(scene, element, [=](const __VN_Model *model) { *mode = model->shapeWeight; });
}

int QLN_modelSetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int mode)
{
    if (const int status =
            qln_refuseNull("QLN_modelSetShapeAnimMode():", {{scene, "scene:"}, {element, "model:"}}))
        return status;
    return withShapes(scene, element, [=](__VN_Model *model) {
        model->shapeWeight = int16_t(mode);
        // The same weights can now give a different geometry.
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    });
}

// ---- Curves

int QLN_modelFcurveGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve)
{
    if (const int status = qln_refuseNull("QLN_modelFcurveGetShapeInterpolation(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {fcurve, "shape:"}}))
        return status;

    // Uses qln_withModel() directly, so a model without shapes isn't refused with
    // QLN_ERR_NO_SHAPES.
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        qln_fcurveHandle(scene, vn_seriesCurve(vn_shapeSeries(model)), fcurve);
        return 0;
    });
}

int QLN_modelFcurveGetShapeWeights(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                   QLN_Elem *fcurves)
{
    if (const int status = qln_refuseNull("QLN_modelFcurveGetShapeWeights(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {fcurves, "wshp:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        // One curve for each shape, so geometry 0 is left out. The lower bound turns an `nbdef` of
        // 0 into 0 curves instead of -1. The caller's own count is passed along next to it.
        return qln_weightFcurves("QLN_modelFcurveGetShapeWeights():", scene, vn_shapeSeries(model),
                                 std::max(model->nbdef - 1, 0), count, fcurves);
    });
}
