/*
 * Finds or makes the curve of a parameter, and sets or removes keys on it. A curve type leads
 * through the attribute dictionary to a relation, and from there to a curve target, which tells
 * where the value lies in an object's record. To key a present value, it is read from the record,
 * put on the curve at the current frame and written back. Curves are found through the relations
 * of an element to the animation chapter.
 */
#include "core/anim/savekey.h"

#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/dopesheet.h"
#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/savekey/keying.h"
#include "core/database/attdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/history.h"

// --- the curve of a parameter

static const VN_Attribute *attributeOf(int fcvType)
{
    VN_AttGrpIndex index;
    // Null means that the dictionary doesn't have the type, and callers then make no curve.
    return VN_attdictGetGrpIndexFromFcurve(&VN_ATD, fcvType, &index)
               ? VN_attdictAttributeGetByIndex(&VN_ATD, &index)
               : nullptr;
}

// A curve that was copied from another parameter keeps its type, so the place where it writes is compared.
static bool isSameParameter(int relation, int fcvType, const fcurve *fcv)
{
    // Two types are the same parameter if both lead to the same target entry, which is compared by
    // address. If the type has no target, only equal types match.
    const vn_CurveTarget *target = vn_curveTarget(relation, fcvType);
    return fcv->type == fcvType || (target && target == vn_curveTarget(relation, fcv->type));
}

// Returns the first curve of the relation that the predicate accepts, or null. Returning true from
// the callback ends the search.
template <class Fits>
static fcurve *findCurve(const __VN_Elem *elem, int relation, Fits fits)
{
    fcurve *result = nullptr;
    vn_anyRelated(vn_currentDict(), elem, chapters::animation,
                  [&](__VN_Elem *curve, const VN_ARelation &rel, int) {
                      fcurve *fcv = vn_curveOf(curve);
                      if (rel.id == relation && fcv && fits(fcv))
                          result = fcv;
                      return result != nullptr;
                  });
    return result;
}

static fcurve *addCurve(__VN_Elem *elem, int relation, int fcvType)
{
    // A negative chapter means that the relation has no place for curves, so none is allocated.
    const int chapter = VN_reldictGetRelChapGrp(&VN_RD, relation, nullptr);
    fcurve *fcv = chapter >= 0 ? VN_fcurveAllocate(fcvType, elem->data) : nullptr;
    if (fcv && VN_edFcvAdd(fcv, elem, chapter, elem->index) < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

fcurve *VN_fcurveCheckAdd(__VN_Elem *elem, int fcvType)
{
    const VN_Attribute *attribute = elem && vn_currentDict() ? attributeOf(fcvType) : nullptr;
    if (!attribute)
        return nullptr;

    // The id of an attribute is also the relation that connects an element with the curves of that
    // attribute.
    const int relation = attribute->id;
    fcurve *curve =
        findCurve(elem, relation, [=](const fcurve *fcv) { return isSameParameter(relation, fcvType, fcv); });
    return curve ? curve : addCurve(elem, relation, fcvType);
}

fcurve *VN_fcurveCheckAdd1(__VN_Elem *elem, int relation)
{
    if (!elem || !vn_currentDict())
        return nullptr;

    // Any curve of the relation will do here. Only a new one gets the type that belongs to the
    // relation.
    fcurve *curve = findCurve(elem, relation, [](const fcurve *) { return true; });
    return curve ? curve : addCurve(elem, relation, VN_relGetFcvType(relation));
}

// --- keys

void vn_keyCurve(fcurve *fcv, float value, int frame)
{
    // A null curve is accepted, so the result of VN_fcurveCheckAdd can be passed on without a
    // check.
    if (!fcv)
        return;
    vn_fcurveSnapKey(fcv, frame);
    VN_fcurveAddKey(fcv, vn_newFrameKey(frame, value, fcv->interp));
}

void vn_keyParameter(__VN_Elem *elem, void *object, int fcvType, float value, int frame)
{
    const VN_Attribute *attribute = attributeOf(fcvType);
    const vn_CurveTarget *target = attribute ? vn_curveTarget(attribute->id, fcvType) : nullptr;
    // The key is made before the record is looked up, so an object without a record for this
    // target still gets its key. The other way round, a null element gets no key, but its object's
    // record is still set.
    vn_keyCurve(VN_fcurveCheckAdd(elem, fcvType), value, frame);
    void *record = target ? target->table->recordOf(object) : nullptr;
    if (!record)
        return;
    // A key has fewer digits than the time of a sun, so the same time isn't written back.
    if (target->field.type != vn_FieldType::Int64 || vn_valueForCurve(*target, record) != value)
        vn_curveStore(*target, record, value);
    // The table is told even when the value wasn't written back because it was the same.
    target->table->changed(target->row, record);
}

// Makes a key with the present value of the record
static void keyParameter(__VN_Elem *elem, void *object, int relation, int fcvType)
{
    // Has to be in place before the record is read. Expressions add to the values of keys, so a
    // key that already held their part would count it twice.
    const vn_WithUsersValues users(vn_currentDict(), elem ? elem->data.object : nullptr);
    const vn_CurveTarget *target = vn_curveTarget(relation, fcvType);
    if (!target)
        return;
    if (const void *record = target->table->recordOf(object))
        vn_keyParameter(elem, object, fcvType, vn_valueForCurve(*target, record), VN_frameCurrent);
}

void vn_keyAttributes(__VN_Elem *elem, void *object, std::initializer_list<int> attributes)
{
    for (const int relation : attributes) {
        const VN_Attribute *attribute = attributeOf(VN_relGetFcvType(relation));
        // Each component has its own curve: an attribute with three curve types gets three keys on
        // the current frame. Attributes that aren't in the dictionary are passed over.
        for (int i = 0; attribute && i < attribute->nbFcvs; ++i)
            keyParameter(elem, object, relation, attribute->fcvIds[i]);
    }
}

void vn_keyAll(__VN_Elem *elem, void *object, VN_ChapKind chapter)
{
    // Each type listed for the chapter has to be in the attribute dictionary, because its relation
    // is taken from there.
    for (const int fcvType : vn_curveTypesOf(chapter))
        keyParameter(elem, object, attributeOf(fcvType)->id, fcvType);
}

float vn_keyOfVisibility(const __VN_GrafNode *node)
{
    // Only VN_SHOW_VISIBLE counts as shown; a null node gives 0.
    return node && node->display == VN_SHOW_VISIBLE ? 1.0f : 0.0f;
}

void VN_relationRemoveKeys(__VN_Elem *elem, int relation, float time)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!elem || !dict)
        return;

    // Curves left without keys are collected first and removed after the walk, since removing them
    // changes the relations that are being walked.
    std::vector<fcurve *> empty;
    vn_anyRelated(dict, elem, chapters::animation, [&](__VN_Elem *curve, const VN_ARelation &rel, int) {
        fcurve *fcv = vn_curveOf(curve);
        if (rel.id == relation && fcv) {
            // For time 2 this covers 1.99 to 2.01 s. At 25 frames per second a frame lasts 0.04 s,
            // so keys on the frames beside it stay.
            VN_fcurveRemoveKeyBetweenTimes(fcv, /*start=*/0, time - 0.01f, time + 0.01f, VN_ALL_KEYS);
            if (fcv->nbKeys == 0)
                empty.push_back(fcv);
        }
        // Returning false keeps the walk going, so the curves of all components lose their key.
        return false;
    });

    const int chapter = VN_reldictGetRelChapGrp(&VN_RD, relation, nullptr);
    for (fcurve *fcv : empty)
        vn_edFcvRemoveCurve(elem->data, chapter, fcv);
    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
}
