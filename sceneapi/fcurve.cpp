// Creates and destroys the curves of attributes, and finds what their handles stand for

#include "sceneapi/fcurve.h"

#include "core/anim/access_info.h"
#include "core/anim/custom_value.h"
#include "core/anim/dopesheet.h"
#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "sceneapi/accessor.h"
#include "sceneapi/context.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/relation.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

// By the rule of + 180, the handle chapters 201 to 209 stand for shaders in the chapters 21 to 29.
// The value for effects must stay right below firstShader, because qln_isHeldFcurve() tests 200 to
// 209 as one range.
static constexpr int effectValue = 200, firstShader = 201, lastShader = 209; // chapters of handles

static bool isOfShader(const QLN_Elem *curve)
{
    return curve->chapid >= firstShader && curve->chapid <= lastShader;
}

bool qln_isHeldFcurve(const QLN_Elem *fcurve)
{
    return fcurve->chapid >= effectValue && fcurve->chapid <= lastShader;
}

// Callers pass __LINE__ themselves, so that the message tells which check failed; taken in here it
// would be the same for all.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/fcurve", line);
}

// --- handles

// The icon of the effect that the animated value belongs to
static QLN_Elem iconOf(const QLN_Elem *curve)
{
    QLN_Elem icon = *curve;
    // The handle already has the icon's `elemid`, so changing the chapter is enough. `groupid`
    // still holds the attribute's index and not a group.
    icon.chapid = chapters::models;
    return icon;
}

// Checks that the handle could stand for an effect's value: the icon exists, its model is a custom
// icon, and the attribute is in the table. Whether the value has a curve shows only in
// fcurveQLN2VN().
static int verifyEffectValue(const QLN_Scene *scene, const QLN_Elem *curve)
{
    const QLN_Elem icon = iconOf(curve);
    if (const int status = qln_elementCheck(scene, &icon))
        return status;

    int algorithm = 0;
    // If the algorithm can't be read, the element counts as no icon.
    const bool isIcon = QLN_modelGetAlgorithm(scene, &icon, &algorithm) == 0 && algorithm == VN_ALGO_CUS_ICON;
    const bool isAttribute = curve->groupid >= 0 && curve->groupid < VN_ATD.nbAttribs;
    return isIcon && isAttribute
               ? 0
               : VN_error(QLN_ERR_ELEMENT_KIND, "qln_fcurveVerify(): Element is not an Fcurve");
}

// Sends each sort of handle to its own check. Success is no proof of a curve, since with the flag
// off nothing but null pointers is refused.
int qln_fcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve)
{
    if (const int status = qln_refuseNull("qln_fcurveVerify():", {{scene, "scene:"}, {fcurve, "fcurve:"}}))
        return status;
    if (!qln_verifyFlagGet(QLN_VERIFY_FCURVES))
        return 0;

    // Handles of effects and shaders have to branch off before qln_kindVerify(), which would
    // compare their chapters with that of ANIMATION.
    if (fcurve->chapid == effectValue)
        return verifyEffectValue(scene, fcurve);
    if (isOfShader(fcurve))
        return qln_shaderFcurveVerify(scene, fcurve);
    return qln_kindVerify(scene, fcurve, QLN_VERIFY_FCURVES, scene->chapIds.id[VN_CHAP_ANIMATION],
                          "qln_fcurveVerify(): Element is not an Fcurve");
}

// Goes from the handle to the icon's model, from there to the effect, and finds the value and its
// curve by the name of the attribute.
static int cusfcurveQLN2VN(const QLN_Elem *curve, __VN_Elem **element, fcurve **record,
                           custom_effect_list_struct **effect, custom_value_struct **value)
{
    const QLN_Elem icon = iconOf(curve);
    if (const int status = QLN_elemQLN2VANT(&icon, element))
        return status;
    __VN_Model *model = vn_modelOf((*element));
    if (!model)
        return internalError(__LINE__);

    __VN_CustomStatus *module = nullptr;
    *effect = VN_cusGetEffectByIcon(model, &module);
    if (!*effect || !(*effect)->dialog.values.next)
        return VN_error(VN_ERR_BAD_ARGUMENT, "cusfcurveQLN2VN(): fcurve ");
    // The range is tested again because the checks of qln_fcurveVerify() can be switched off. It
    // has to come before the table is indexed for the name.
    if (curve->groupid < 0 || curve->groupid >= VN_ATD.nbAttribs || !VN_ATD.attribs[curve->groupid].name)
        return internalError(__LINE__);

    if (const int status =
            qln_cusEffectFcurveGet(*effect, VN_ATD.attribs[curve->groupid].name, value, record))
        return status;
    // The lookup may succeed without giving a curve, and callers rely on a record whenever the
    // status is 0.
    return *record ? 0 : internalError(__LINE__);
}

// The handle's `groupid` picks both the value and the slot in it: 9 = 4 x 2 + 1 is component 1 of
// the value at place 2. An empty slot is an error.
static int shaderCurveRecord(const QLN_Elem *curve, __VN_Elem **element, fcurve **record)
{
    custom_value_struct *value;
    int slot;
    if (const int status = qln_shaderFcurveQLN2VN(curve, element, &value, &slot))
        return status;

    *record = value->fcv[slot];
    return *record ? 0 : VN_error(VN_ERR_ELEMENT, "fcurveQLN2VN(): fcurve:");
}

// Callers must go by the status and not by *element: for a deleted curve, for instance, *element
// is set although the call fails.
int fcurveQLN2VN(const QLN_Elem *fcurve, __VN_Elem **element, ::fcurve **record)
{
    if (const int status =
            qln_refuseNull("fcurveQLN2VN():", {{fcurve, "fcurve:"}, {element, "pplm:"}, {record, "pfcv:"}}))
        return status;
    *element = nullptr;
    *record = nullptr;

    if (fcurve->chapid == effectValue) {
        custom_effect_list_struct *effect = nullptr;
        custom_value_struct *value = nullptr;
        return cusfcurveQLN2VN(fcurve, element, record, &effect, &value);
    }
    if (isOfShader(fcurve))
        return shaderCurveRecord(fcurve, element, record);

    // Only curves pass: the chapter also holds files of curves, which are at level 0.
    const int status = QLN_elemQLN2VANT(fcurve, element);
    // The status comes first, since *element can be read only after a successful lookup.
    const bool isCurve = status == 0 && (*element)->deleteState == VN_ELEM_LIVE && (*element)->hierLevel != 0;
    if (isCurve && fcurve->chapid == chapters::animation)
        *record = static_cast<::fcurve *>((*element)->data);
    // One test covers every failure above, as *record stays null unless a live curve of ANIMATION
    // with data was found.
    return *record ? 0 : VN_error(VN_ERR_ELEMENT, "fcurveQLN2VN(): fcurve:");
}

// --- creating curves

// Whether elements of that chapter have the attribute. The core doesn't check this, and would tie a new curve to any
// element that has the same index in the right chapter.
static bool isAttributeOf(int chapter, int attribute)
{
    // The attribute's number leads to a relation and a rule, and these to the chapter that the
    // relation starts from.
    int relation, group, rule, component, source;
    VN_attdictGetInfoFromFcurve(&VN_ATD, attribute, &relation, &group, &rule, &component);

    // `source` has a value only if the lookup succeeds, so the && must keep this order.
    // VN_ANY_CHAPTER fits every chapter.
    return VN_reldictGetRelAttributes(&VN_RD, relation, rule, /*unused=*/0, &source, nullptr, nullptr,
                                      nullptr, nullptr, nullptr) &&
           (source == chapter || source == VN_ANY_CHAPTER);
}

// The curve of an attribute. *found 0: the element has no such attribute
static fcurve *curveOf(__VN_Elem *elem, int attribute, int *found)
{
    // A null result has two meanings, so callers need *found as well: with 0 the attribute doesn't
    // exist, otherwise it exists but has no curve yet.
    const VN_FcvAccessInfo any = {1, 0, 0};
    int relation, group;
    return VN_edElementStaticFcvGet(elem, attribute, &any, &relation, &group, nullptr, found);
}

// Makes all checks before it allocates anything. On success *index is the new curve's place in the
// chapter ANIMATION.
static int makeCurve(const QLN_Elem *element, __VN_Elem *elem, int attribute, int *index)
{
    if (elem->deleteState != VN_ELEM_LIVE)
        return VN_error(VN_ERR_ELEMENT, "QLN_fcurveCreate():");

    int found = 0;
    const fcurve *existing = curveOf(elem, attribute, &found);
    if (existing)
        return VN_error(VN_ERR_ERROR, "QLN_fcurveCreate(): Fcurve already exists");
    // Both tests are needed: the first asks the element, the second makes sure that the attribute
    // belongs to the chapter given in the handle.
    if (!found || !isAttributeOf(element->chapid, attribute))
        return VN_error(VN_ERR_FCURVE_EXISTS, "QLN_fcurveCreate():");

    fcurve *newCurve = VN_fcurveAllocate(attribute, elem->data);
    if (!newCurve)
        return VN_error(VN_ERR_ERROR, "QLN_fcurveCreate(): Error allocating memory");

    *index = VN_edFcvAdd(newCurve, elem, element->chapid, element->elemid);
    // A negative index means that the dictionary didn't take the curve, so it still belongs to
    // this function and has to be disposed of here.
    if (*index < 0) {
        VN_fcurveDispose(&newCurve);
        return internalError(__LINE__);
    }
    return 0;
}

int QLN_fcurveCreate(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve)
{
    if (const int status = qln_refuseNull("QLN_fcurveCreate():",
                                          {{scene, "scene:"}, {element, "element:"}, {fcurve, "fcurve:"}}))
        return status;

    return qln_withElement(scene, element, [&](__VN_Elem *elem) {
        int index = -1;
        if (const int status = makeCurve(element, elem, attribute, &index))
            return status;
        // The handle is written after success only; after an error it keeps its old contents.
        QLN_elemInit(fcurve, scene->dictIndex, chapters::animation, index, /*groupid=*/-1);

        return 0;
    });
}

int QLN_fcurveGet(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve)
{
    if (const int status = qln_refuseNull("QLN_fcurveGet():",
                                          {{scene, "scene:"}, {element, "element:"}, {fcurve, "fcurve:"}}))
        return status;

    // Ends in one of three ways: an error if the attribute doesn't exist, a handle with `elemid`
    // -1 if it has no curve, or the handle of its curve.
    return qln_withElement(scene, element, [&](__VN_Elem *elem) {
        int found = 0, index = -1;
        ::fcurve *record = curveOf(elem, attribute, &found);
        if (!found)
            return VN_error(VN_ERR_ERROR, "QLN_fcurveGet(): Error getting fcurve");
        if (record) {
            // curveOf() gives a record and not an element, so the chapter is searched for the
            // element that holds this very pointer.
            index = VN_elemdictFindElemByData(vn_currentDict(), chapters::animation, record);
            if (index < 0)
                return VN_error(VN_ERR_ERROR, "QLN_fcurveGet(): Error getting fcurve element id");
        }
        QLN_elemInit(fcurve, scene->dictIndex, chapters::animation, index, /*groupid=*/-1);

        return 0;
    });
}

// --- destroying curves

__VN_Elem *qln_fcurveOwner(const __VN_Elem *curve, int *chapter, int *relation)
{
    // Returns the first element that a backward relation leads to. Relations of animation files
    // are skipped, since they lead to a file and not to an animated element.
    for (const VN_ARelation &rel : vn_relations(curve->backward)) {
        __VN_Elem *owner = vn_isAnimFileRelation(rel.id) ? nullptr : vn_elementAt(vn_currentDict(), rel);
        if (!owner)
            continue;
        // Both outputs are written only when an owner is found, so callers should give them a
        // starting value.
        if (chapter)
            *chapter = rel.chapter;
        if (relation)
            *relation = rel.id;
        return owner;
    }
    return nullptr;
}

void qln_fcurveFree(__VN_Elem *curve)
{
    VN_ElemDict *dict = vn_currentDict();
    int chapter = -1;
    // Owner, chapter and record are fetched while the element is still in place, because the steps
    // below take it out of the dictionary.
    __VN_Elem *owner = qln_fcurveOwner(curve, &chapter, nullptr);
    fcurve *record = vn_curveOf(curve);

    VN_elemdictSetDeleteElem(dict, chapters::animation, curve, curve->index);
    vn_elemlistHierChanged(&dict->chapters[chapters::animation]);
    // Comes after the removal, so that the check sees the owner without this curve.
    if (owner)
        VN_edCheckAnimFileDispose(owner, chapter);
    // The record is freed last, when the dictionary no longer offers the element.
    VN_fcurveRemove(&record);
}

static void requestUpdate()
{
    vn_elemdictSetChanged(vn_currentDict());
    vn_dopeRequest(VN_DOPE_ALL_NEW);
}

void qln_fcurveNoteChange(fcurve *record)
{
    // An activation curve switches relations, so a change to it concerns the whole scene and not
    // just the curve.
    if (record->type == VN_FCV_ACTIVATION_CURVE)
        requestUpdate();
    vn_fcurveSetChanged(record);
}

// Without the curve, each relation that it switched follows its own `active` flag.
static int detachActivation(__VN_Elem *curve)
{
    // Must run before the curve is freed, because it needs the curve's relations to find the owner
    // and the curve's index to find what it switched.
    __VN_Elem *owner = qln_fcurveOwner(curve, nullptr, nullptr);
    // This error also stops destroy(), so the curve stays as it is.
    if (!owner)
        return internalError(__LINE__);

    // More than one relation may name the curve, so the loop goes through them all. For a curve
    // with index 12, each fcvElem of 12 becomes -1, which means no switching curve, and the others
    // stay.
    for (VN_ARelation &relation : vn_relations(owner->forward))
        if (relation.fcvElem == curve->index)
            relation.fcvElem = -1;
    requestUpdate();

    return 0;
}

// The type of the curve decides whether it may go, goes together with a relation, or is first
// detached. Cases that leave the switch by break end in qln_fcurveFree().
static int destroy(__VN_Elem *curve, const fcurve *record)
{
    switch (record->type) {
    case VN_FCV_MODEL_PATH: // only destroying the relation removes this curve
    case VN_FCV_SHAPE_INTERPOLATION:
        return VN_error(VN_ERR_DELETE_ELEMENT, "QLN_fcurveDestroy()");
    case VN_FCV_CAMERA_PATH:
    case VN_FCV_INTEREST_PATH:
    case VN_FCV_LIGHT_PATH:
    // The braces are needed: C++ doesn't allow a jump to a later case past the initialisation of
    // `relation`.
    case VN_FCV_LIGHT_INTEREST_PATH: { // paths of cameras and lights end with their curve
        int relation = 0;
        __VN_Elem *follower = qln_fcurveOwner(curve, nullptr, &relation);
        // The whole job passes to qln_relationReleasePath(), so the return skips qln_fcurveFree().
        // A path that nothing follows is freed like any other curve.
        if (follower) {
            qln_relationReleasePath(follower, relation);
            return 0;
        }
        break;
    }
    case VN_FCV_ACTIVATION_CURVE:
        if (const int status = detachActivation(curve))
            return status;
        break;
    default:
        break;
    }
    qln_fcurveFree(curve);

    return 0;
}

int QLN_fcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve)
{
    if (const int status = qln_refuseNull("QLN_fcurveDestroy():", {{scene, "scene:"}, {fcurve, "fcurve:"}}))
        return status;

    return qln_inScene(scene, [&] {
        // Curves of effects can't be destroyed through this function; the error carries the
        // chapter of the handle.
        if (fcurve->chapid == effectValue)
            return VN_error(VN_ERR_CHAPTER, "QLN_fcurveDestroy():", fcurve->chapid);
        // Shader curves are no elements, so they leave before the checks and the lookup that are
        // meant for elements.
        if (isOfShader(fcurve))
            return qln_shaderFcurveDestroy(scene, fcurve);
        if (const int status = qln_fcurveVerify(scene, fcurve))
            return status;
        // qln_fcurveFree() works on the current dictionary. A handle from another scene would make
        // it delete from the wrong one, and the check above may be switched off.
        if (fcurve->ed != scene->dictIndex)
            return VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene");

        __VN_Elem *curve;
        ::fcurve *record;
        if (const int status = fcurveQLN2VN(fcurve, &curve, &record))
            return status;
        if (const int status = destroy(curve, record))
            return status;
        // Reached only when the curve is gone, so after an error the caller still has a handle
        // that names it.
        QLN_elemInit(fcurve, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);

        return 0;
    });
}
