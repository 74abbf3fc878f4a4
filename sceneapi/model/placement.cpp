// Position, rotation and scaling of models

#include <cmath>
#include <initializer_list>

#include "core/database/relation_types.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "sceneapi/model/with_model.h"

// Changes and reads the scaling, rotation and translation of a model, singly or as a 4x4 matrix.
// The setters and adders check their numbers first, then transformIfAllowed finds the model and
// asks whether each kind of change is permitted, and only after that does a core function alter
// it. The getters copy from the model's fields, which hold local and global values side by side.
// Callers use degrees and the model uses radians, so angles are converted on the way in and on the
// way out.
static constexpr double radiansPerDegree = 0.017453292519943295, degreesPerRadian = 57.29577951308232;

// --- changes

namespace
{
// The arguments that all setters and adders share, kept together so that they pass unchanged
// through changeBy or applyMatrix to transformIfAllowed. The pointers are borrowed and may still
// be null here.
struct Call {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *element;
    int withGeometry, branch;
};
} // namespace

// Calls work(model, selection mode, whether only the centre moves) if the model allows all these transformations.
template <class Work>
static int transformIfAllowed(const Call &call, std::initializer_list<int> kinds, Work work)
{
    if (const int status = qln_refuseNull(call.function, {{call.scene, "scene:"}, {call.element, "model:"}}))
        return status;

    const VN_SelectMode mode = call.branch ? VN_WHOLE_BRANCH : VN_ONLY_NODE;
    // The core flag means the opposite of the caller's: any nonzero withGeometry gives 0, and 0
    // gives 1.
    const int centreOnly = call.withGeometry ? 0 : 1;
    return qln_withModel(call.scene, call.element, [&](__VN_Elem *, __VN_Model *model) {
        // Every kind is tested before work runs, so a change is never half done. If a matrix
        // passes for scaling but is refused for rotation, nothing is applied. A nonzero answer is
        // itself the error code to report.
        for (const int kind : kinds)
            if (const int refusal = VN_modelIsTransformable(model, kind, mode, centreOnly))
                return VN_error(refusal);
        // The work reports nothing back, so from here on the call counts as a success.
        work(model, mode, centreOnly);
        return 0;
    });
}

// A factor of 0 can't be undone by scaling, so it becomes a very small one.
static VN_Vector scalingOf(const QLN_Vector &given)
{
    constexpr float least = 0.0001f;
    const auto allowed = [](float factor) {
        // With least at 0.0001, a factor of 2 stays, 0.00005 becomes 0.0001 and -0.00005 becomes
        // -0.0001, which keeps the mirroring. The comparison is negated so that NaN, for which it
        // is false, comes through unchanged and reaches the number check in changeBy instead of
        // turning into a small factor.
        return !(std::fabs(factor) < least) ? factor : factor > 0 ? least : -least;
    };
    return {allowed(given.x), allowed(given.y), allowed(given.z)};
}

// Turns degrees into radians. The product is formed in double and rounded to float once at the
// end: 180 becomes about 3.1415927.
static VN_Vector anglesOf(const QLN_Vector &given)
{
    return {float(given.x * radiansPerDegree), float(given.y * radiansPerDegree),
            float(given.z * radiansPerDegree)};
}

static constexpr int scaling = VN_ATTR_MODEL_SCALING, rotation = VN_ATTR_MODEL_ROTATION,
                     translation = VN_ATTR_MODEL_TRANSLATION;

using Change = void (*)(__VN_Model *, const VN_Vector *, int local, VN_SelectMode, int centreOnly);

// The common path of all setters and adders that take a vector. The kind decides which permission
// is asked for and the function what is done, so the two must belong together. The vector must
// already be in the model's units.
static int changeBy(const Call &call, int kind, Change change, int coordSys, const VN_Vector &given)
{
    // Reads three floats starting at x, so it relies on x, y and z lying next to each other in
    // VN_Vector.
    if (const int status = qln_refuseInfinite(call.function, 3, &given.x))
        return status;
    return transformIfAllowed(call, {kind}, [&](__VN_Model *model, VN_SelectMode mode, int centreOnly) {
        // Only QLN_COORDSYS_LOCAL gives 1. Any other value, even an unknown one, is treated as not
        // local and isn't refused.
        change(model, &given, coordSys == QLN_COORDSYS_LOCAL, mode, centreOnly);
    });
}

int QLN_modelSetScaling(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                        int coordSys, QLN_Vector given)
{
    return changeBy({"QLN_modelSetScaling(): ", scene, element, withGeometry, branch}, scaling,
                    VN_modelSafeSetScaling, coordSys, scalingOf(given));
}

int QLN_modelSetRotation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                         int coordSys, QLN_Vector angles)
{
    return changeBy({"QLN_modelSetRotation(): ", scene, element, withGeometry, branch}, rotation,
                    VN_modelSafeSetRotation, coordSys, anglesOf(angles));
}

int QLN_modelSetTranslation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                            int coordSys, QLN_Vector given)
{
    return changeBy({"QLN_modelSetTranslation(): ", scene, element, withGeometry, branch}, translation,
                    VN_modelSafeSetTranslation, coordSys, {given.x, given.y, given.z});
}

int QLN_modelAddScaling(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                        QLN_Vector given)
{
    // VN_modelSafeAddScaling takes no flag for the coordinate system, so this wrapper drops it to
    // fit the type Change. It must not capture anything, or it would no longer convert to a
    // function pointer.
    const Change multiply = [](__VN_Model *model, const VN_Vector *factors, int, VN_SelectMode mode,
                               int centreOnly) { VN_modelSafeAddScaling(model, factors, mode, centreOnly); };
    // The coordinate system only fills the parameter here, as the wrapper ignores it.
    return changeBy({"QLN_modelAddScaling(): ", scene, element, withGeometry, branch}, scaling, multiply,
                    QLN_COORDSYS_LOCAL, scalingOf(given));
}

int QLN_modelAddRotation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                         int coordSys, QLN_Vector angles)
{
    return changeBy({"QLN_modelAddRotation(): ", scene, element, withGeometry, branch}, rotation,
                    VN_modelSafeAddRotation, coordSys, anglesOf(angles));
}

int QLN_modelAddTranslation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                            int coordSys, QLN_Vector offset)
{
    return changeBy({"QLN_modelAddTranslation(): ", scene, element, withGeometry, branch}, translation,
                    VN_modelSafeAddTranslation, coordSys, {offset.x, offset.y, offset.z});
}

// Serves both matrix functions; relative is the only difference between setting and adding.
static int applyMatrix(const Call &call, int coordSys, const float matrix[4][4], bool relative)
{
    // An array parameter is really a pointer, so it can be null. This has to come before the next
    // check, which reads through it.
    if (const int status = qln_refuseNull(call.function, {{matrix, "matrix:"}}))
        return status;
    // The four rows lie one after another in memory, so all 16 numbers can be checked from the
    // start of the first.
    if (const int status = qln_refuseInfinite(call.function, 16, matrix[0]))
        return status;

    // A matrix can change all three parts at once, so the model must permit each of them, even if
    // the given matrix would only move it.
    return transformIfAllowed(
        call, {scaling, rotation, translation}, [&](__VN_Model *model, VN_SelectMode mode, int centreOnly) {
            VN_modelSafeTransformationMatrix(model, matrix, coordSys == QLN_COORDSYS_LOCAL, mode, centreOnly,
                                             relative);
        });
}

int QLN_modelSetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4])
{
    return applyMatrix({"QLN_modelSetMatrix(): ", scene, element, withGeometry, branch}, coordSys, matrix,
                       /*relative=*/false);
}

int QLN_modelAddMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4])
{
    return applyMatrix({"QLN_modelAddMatrix(): ", scene, element, withGeometry, branch}, coordSys, matrix,
                       /*relative=*/true);
}

// Unlike the other changes, this one doesn't go through transformIfAllowed: no permission is asked
// for, and there is no choice of branch or geometry.
int QLN_modelInvert(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_modelInvert():", {{scene, "scene:"}, {element, "elem:"}}))
        return status;

    return qln_withModel(scene, element, [](__VN_Elem *, __VN_Model *model) {
        VN_modelInverse(model);
        return 0;
    });
}

// --- reading the placement

// Gives the caller the three components of valueOf(model). The tracks of the targets aren't used.
template <class ValueOf>
static int read(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                const qln_AttributeTarget<float> (&targets)[3], ValueOf valueOf)
{
    // Each pointer travels with its name, so that a refusal can say which argument was null. All
    // three are required, even if the caller wants just one component, and nothing is written
    // unless all are there.
    if (const int status = qln_refuseNull(function, {{scene, "scene:"},
                                                     {element, "element:"},
                                                     {targets[0].value, targets[0].name},
                                                     {targets[1].value, targets[1].name},
                                                     {targets[2].value, targets[2].name}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        const VN_Vector value = valueOf(model);
        *targets[0].value = value.x;
        *targets[1].value = value.y;
        *targets[2].value = value.z;
        return 0;
    });
}

int QLN_modelGetScaling(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                        float *z)
{
    // The leading 0 in each target is the unused track. Only QLN_COORDSYS_GLOBAL selects the
    // global factors; any other value reads the local ones.
    return read(
        "QLN_modelGetScaling(): ", scene, element, {{0, x, "scalx:"}, {0, y, "scaly:"}, {0, z, "scalz:"}},
        [&](const __VN_Model *model) { return coordSys == QLN_COORDSYS_GLOBAL ? model->gscl : model->scal; });
}

int QLN_modelGetRotation(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                         float *z)
{
    return read(
        "QLN_modelGetRotation(): ", scene, element, {{0, x, "rotx:"}, {0, y, "roty:"}, {0, z, "rotz:"}},
        [&](const __VN_Model *model) {
            VN_Vector angles = model->vrot; // several angles mean the same rotation; the result is the nearest to these
            // The local angles are returned as stored. For global ones they are only the starting
            // point, which the call replaces with angles taken from the global rotation matrix.
            if (coordSys == QLN_COORDSYS_GLOBAL)
                VN_matrixExtractXyzRotation(model->grot, &angles);
            // Back to degrees, the reverse of anglesOf: about 1.5707964 becomes 90. Rounding to
            // float both ways means that a value read back may differ slightly from the one set.
            return VN_Vector{float(angles.x * degreesPerRadian), float(angles.y * degreesPerRadian),
                             float(angles.z * degreesPerRadian)};
        });
}

int QLN_modelGetTranslation(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                            float *z)
{
    return read("QLN_modelGetTranslation(): ", scene, element,
                {{0, x, "etrnx:"}, {0, y, "etrny:"}, {0, z, "etrnz:"}}, [&](const __VN_Model *model) {
                    return coordSys == QLN_COORDSYS_GLOBAL ? model->gtrs : model->trans;
                });
}

int QLN_modelGetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float matrix[4][4])
{
    if (const int status = qln_refuseNull("QLN_modelGetMatrix(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {matrix, "matrix:"}}))
        return status;
    // Stricter than the getters for single parts: an unknown coordinate system is an error here,
    // not a request for local values.
    if (coordSys != QLN_COORDSYS_LOCAL && coordSys != QLN_COORDSYS_GLOBAL)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_modelGetMatrix(): coordsys:");

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        // The global matrix is stored in the model and merely copied. The local one is put
        // together on each call from the local scaling, the angles in radians and the translation.
        if (coordSys == QLN_COORDSYS_GLOBAL)
            VN_matrixCopy(model->gmat, matrix);
        else
            VN_matrixScalRotTrans(&model->scal, &model->vrot, &model->trans, matrix);
        return 0;
    });
}

int QLN_modelGetDeformationMatrix(const QLN_Scene *scene, const QLN_Elem *element, float matrix[4][4])
{
    if (const int status = qln_refuseNull("QLN_modelGetDeformationMatrix(): ",
                                          {{scene, "scene:"}, {element, "model:"}, {matrix, "matrix:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        // Without a latdep the model's own global matrix is used, so the result equals that of
        // QLN_modelGetMatrix with QLN_COORDSYS_GLOBAL. The same holds if latdep points to the
        // model itself.
        VN_matrixCopy((model->latdep ? model->latdep : model)->gmat, matrix);
        return 0;
    });
}
