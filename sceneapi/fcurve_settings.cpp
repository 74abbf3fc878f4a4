// Interpolation, extrapolation and switches of curves

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"

// Calls work(element, record) for a handle, with the scene made current.
template <class Work>
static int withCurve(const QLN_Scene *scene, const QLN_Elem *handle, Work work)
{
    // The handle must pass qln_fcurveVerify before it is converted, and work is called only if
    // both succeed. The element is passed along as well, because the activation functions need its
    // index.
    return qln_inScene(scene, [&] {
        if (const int status = qln_fcurveVerify(scene, handle))
            return status;

        __VN_Elem *elem;
        fcurve *record;
        if (const int status = fcurveQLN2VN(handle, &elem, &record))
            return status;
        return work(elem, record);
    });
}

// The pointer to a member lets one function serve fields of different integer types; each is
// widened or converted to the caller's int. On failure *value keeps what it held.
template <class Field>
static int getSetting(const char *function, const char *name, const QLN_Scene *scene, const QLN_Elem *handle,
                      int *value, Field fcurve::*field)
{
    // The name is only the label that a null value pointer gets in the message.
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {handle, "element:"}, {value, name}}))
        return status;

    return withCurve(scene, handle, [&](__VN_Elem *, const fcurve *record) {
        *value = record->*field;
        return 0;
    });
}

// The number to pass to QLN_fcurveGetKeys as nbKeys. It holds until keys are created or destroyed.
int QLN_fcurveGetNbKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int *nbKeys)
{
    return getSetting("QLN_fcurveGetNbKeys(): ", "fnkeys:", scene, fcurve, nbKeys, &::fcurve::nbKeys);
}

int QLN_fcurveGetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *interpolation)
{
    return getSetting("QLN_fcurveGetInterpolation(): ", "fcvint:", scene, fcurve, interpolation,
                      &::fcurve::interp);
}

int QLN_fcurveGetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation)
{
    return getSetting("QLN_fcurveGetPreExtrapolation(): ", "fprext:", scene, fcurve, extrapolation,
                      &::fcurve::preExtrap);
}

int QLN_fcurveGetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation)
{
    return getSetting("QLN_fcurveGetPostExtrapolation(): ", "fpstxt:", scene, fcurve, extrapolation,
                      &::fcurve::postExtrap);
}

// Shared course of the setters: set changes the record first, then the remembered value is dropped
// and the change is noted. A setter that wrote to the record without this could leave a later
// evaluation with the old result.
template <class Set>
static int changeSetting(const char *function, const QLN_Scene *scene, const QLN_Elem *handle, Set set)
{
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {handle, "element:"}}))
        return status;

    return withCurve(scene, handle, [&](__VN_Elem *, fcurve *record) {
        set(record);
        record->lastTime = -100000; // forgets the value that was read last
        // Noted even if the new setting equals the old one, since nothing compares them.
        qln_fcurveNoteChange(record);
        return 0;
    });
}

int QLN_fcurveSetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short interpolation)
{
    return changeSetting("QLN_fcurveSetInterpolation(): ", scene, fcurve, [=](::fcurve *record) {
        // With keys, the whole record goes to VN_fcurveSetInterp. An empty curve has only its own
        // setting to change, and QLN_fcurveKeyCreate hands that to the keys it makes later.
        if (record->nbKeys > 0)
            VN_fcurveSetInterp(record, interpolation);
        else
            record->interp = interpolation;
    });
}

int QLN_fcurveSetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation)
{
    // Extrapolation concerns the times outside the keys, so storing the setting is enough and
    // there is no case for curves with keys.
    return changeSetting("QLN_fcurveSetPreExtrapolation(): ", scene, fcurve,
                         [=](::fcurve *record) { record->preExtrap = extrapolation; });
}

int QLN_fcurveSetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation)
{
    return changeSetting("QLN_fcurveSetPostExtrapolation(): ", scene, fcurve,
                         [=](::fcurve *record) { record->postExtrap = extrapolation; });
}

int QLN_fcurveEval(const QLN_Scene *scene, const QLN_Elem *fcurve, float time, float *value)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveEval():", {{scene, "scene:"}, {fcurve, "fcurve:"}, {value, "value:"}}))
        return status;

    // *value is written only after the handle has led to a record, so a bad handle leaves it as it
    // was.
    return withCurve(scene, fcurve, [&](__VN_Elem *, ::fcurve *record) {
        *value = VN_fcurveValue(record, time, VN_READ_ANY_TIME);
        return 0;
    });
}

// --- on and off

// Curves that are no elements have no flag and no relation that could be switched.
static int refuseHeld(const QLN_Elem *fcurve, const char *complaint)
{
    // Returns 0 for curves that are elements, so callers can use the result directly as a status.
    return qln_isHeldFcurve(fcurve) ? VN_error(VN_ERR_NOT_SUPPORTED, complaint) : 0;
}

// The handle is verified first, so refuseHeld is asked only about one that names a curve of this
// scene.
static int verifyElement(const QLN_Scene *scene, const QLN_Elem *fcurve, const char *complaint)
{
    const int status = qln_fcurveVerify(scene, fcurve);
    return status ? status : refuseHeld(fcurve, complaint);
}

int QLN_fcurveGetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short *active)
{
    // Has the two parameters that the attribute call expects of a verifier, and adds the complaint
    // with this function's own name. It captures nothing, so everything it needs comes in as an
    // argument.
    const auto verify = [](const QLN_Scene *curvesScene, const QLN_Elem *curve) {
        return verifyElement(curvesScene, curve,
                             "QLN_fcurveGetActive(): Custom fcurve activation/deactivation");
    };
    return qln_attributesGet<short>({"QLN_fcurveGetActive(): ", verify, scene, fcurve},
                                    {{VN_FCV_FCURVE_ACTIVE, active, "factiv:"}});
}

int QLN_fcurveSetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short active)
{
    const auto verify = [](const QLN_Scene *curvesScene, const QLN_Elem *curve) {
        return verifyElement(curvesScene, curve,
                             "QLN_fcurveSetActive(): Custom fcurve activation/deactivation");
    };
    // Goes through the same attribute, VN_FCV_FCURVE_ACTIVE, that QLN_fcurveGetActive reads, so
    // both must keep using the same one.
    return qln_attributesSet<short>({"QLN_fcurveSetActive(): ", verify, scene, fcurve},
                                    {{VN_FCV_FCURVE_ACTIVE, active}});
}

// --- on and off over time

static int internalError(int line)
{
    // The text is the same for all callers, so the line number is what tells the places apart.
    // Pass __LINE__ at the place that fails.
    return VN_error(VN_ERR_INTERNAL, "build/fcurve", line);
}

// The relation must have no activation curve yet, because fcvElem is overwritten; findActivation
// makes sure of that. The work is done in the current dictionary, so the scene has to be current
// already and its parameter isn't needed.
int qln_activationCreate(const QLN_Scene *, VN_ARelation *relation, int chapter, int index)
{
    // The new curve is 1 at all times: its only key lies long before any frame.
    fcurve *curve = VN_fcurveAllocate(VN_FCV_ACTIVATION_CURVE, nullptr);
    // Without a curve no key is made either, so the test of key below covers both failures.
    VN_Fcvkey *key = curve ? vn_newKey(-1e6f, 1, curve->interp) : nullptr;
    if (!key || VN_fcurveAddKey(curve, key) == -1) {
        if (curve)
            VN_fcurveDispose(&curve);
        return VN_error(VN_ERR_MEMORY, "qln_activationCreate()");
    }

    __VN_Elem *owner = VN_elemdictGetElem(vn_currentDict(), chapter, index);
    // Adds the curve to the dictionary and links it to the relation by index. The owner is given
    // as an element and also by chapter and index.
    relation->fcvElem = VN_edFcvAdd(curve, owner, chapter, index);
    if (relation->fcvElem == -1) {
        // The curve didn't get into the dictionary, so it is disposed of here. The relation then
        // holds -1, which findActivation reads as having no activation curve.
        VN_fcurveDispose(&curve);
        return internalError(__LINE__);
    }
    qln_fcurveNoteChange(curve);

    return 0;
}

// The relation between a curve and the element that it animates
static VN_ARelation *relationOf(const __VN_Elem *curve, __VN_Elem **owner, int *chapter)
{
    // Goes from the curve to its owner, and from there to the one relation of the owner that names
    // this curve's index. If no element owns the curve, both *owner and the result are null, so
    // test the result before using the owner.
    int id = 0;
    *owner = qln_fcurveOwner(curve, chapter, &id);
    return *owner ? VN_elemdictGetRelationFromIds(vn_currentDict(), *owner, id, chapters::animation,
                                                  curve->index, /*serial=*/-1)
                  : nullptr;
}

// Serves both reading and creating; the flag create only adds the step that makes a missing curve.
static int findActivation(const char *unsupported, const QLN_Scene *scene, const QLN_Elem *fcurve,
                          bool create, QLN_Elem *result)
{
    // Stays -1 on every path that fails, and also when the relation has no activation curve.
    int index = -1;
    const int status = withCurve(scene, fcurve, [&](const __VN_Elem *curve, ::fcurve *) {
        if (const int refused = refuseHeld(fcurve, unsupported))
            return refused;

        __VN_Elem *owner;
        int chapter;
        VN_ARelation *relation = relationOf(curve, &owner, &chapter);
        if (!relation)
            return internalError(__LINE__);
        if (create) {
            // A second curve would take the place of the first in the relation, so an existing one
            // is an error here and isn't returned.
            if (relation->fcvElem != -1)
                return VN_error(VN_ERR_FCURVE_EXISTS, "QLN_fcurveCreateActivation()");
            if (const int failed = qln_activationCreate(scene, relation, chapter, owner->index))
                return failed;
        }
        // After a creation this is the index that qln_activationCreate has just stored. When only
        // reading, -1 is passed on with status 0: having no activation curve is no error.
        index = relation->fcvElem;
        return 0;
    });

    // The handle is filled in on failure too, with index -1. Callers should test the status first
    // and then, after QLN_fcurveGetActivation, whether there is a curve at all.
    QLN_elemInit(result, scene->dictIndex, scene->chapIds.id[VN_CHAP_ANIMATION], index, /*groupid=*/-1);
    return status;
}

int QLN_fcurveCreateActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activationCurve)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveCreateActivation():",
                           {{scene, "scene:"}, {fcurve, "fcurve:"}, {activationCurve, "activation:"}}))
        return status;
    return findActivation("QLN_fcurveCreateActivation(): Custom fcurve activation/deactivation", scene,
                          fcurve,
                          /*create=*/true, activationCurve);
}

int QLN_fcurveGetActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activationCurve)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveGetActivation():",
                           {{scene, "scene:"}, {fcurve, "fcurve:"}, {activationCurve, "activation:"}}))
        return status;
    return findActivation("QLN_fcurveGetActivation(): Custom fcurve activation/deactivation", scene, fcurve,
                          /*create=*/false, activationCurve);
}
