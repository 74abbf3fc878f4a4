// The attributes of function curves and of their keys.

#include "core/anim/attribute_value/attribute_group.h"
#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/database/relation.h"

// --- curves

static constexpr struct {
    // Maps attributes to the fields that hold them, for reading only. An attribute that is
    // computed, such as the parameter's name, has no row and needs its own branch in the getter.
    int id;
    vn_Field field;
} curveRows[] = {
    {VN_FCV_FCURVE_INTERPOLATION, VN_FIELD(fcurve, interp)},
    {VN_FCV_FCURVE_KEY_COUNT, VN_FIELD(fcurve, nbKeys)},
    {VN_FCV_FCURVE_PRE_EXTRAP, VN_FIELD(fcurve, preExtrap)},
    {VN_FCV_FCURVE_POST_EXTRAP, VN_FIELD(fcurve, postExtrap)},
    {VN_FCV_FCURVE_ACTIVE, VN_FIELD(fcurve, active)},
    {VN_FCV_FCURVE_MINIMUM, VN_FIELD(fcurve, minValue)},
    {VN_FCV_FCURVE_MAXIMUM, VN_FIELD(fcurve, maxValue)},
};

int VN_animAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    fcurve *fcv = access ? access.record<fcurve>() : nullptr;

    // The animation files of hierarchies are elements of the same chapter, but have no fcurve as record.
    if (!fcv || access.elem->hierLevel == 0)
        return 0;

    if (access.id == VN_FCV_FCURVE_PARAMETER)
        return vn_attributeStoreText(access, VN_fcvGetNameFromType(fcv->type));
    if (access.id == VN_FCV_FCURVE_MINIMUM || access.id == VN_FCV_FCURVE_MAXIMUM)
        VN_fcvMinMaxValue(fcv); // loads and edits don't update them
    // Runs after the minimum and maximum were recomputed, because it takes whatever the fields
    // hold now. An id without a row falls through to the 0 below.
    for (const auto &row : curveRows)
        if (row.id == access.id)
            return vn_attributeStoreNumber(access, vn_fieldNumber(fcv, row.field, /*index=*/0));
    return 0;
}

// Also switches the curve's relations, by which files store whether it is active.
static void switchRelations(VN_ElemDict *dict, __VN_Elem *curve, int chapter, bool active)
{
    // The call fills all four, but only the relation id is used here. It depends on the curve's
    // type and tells which of the relations below belong to the animated parameter.
    int relation, relationGroup, rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, vn_curveOf(curve)->type, &relation, &relationGroup, &rule,
                                &component);
    // The backward relations lead from the curve to the elements that use it. The flag belongs to
    // the owner's own relation, so that one is looked up again from the owner's side, by the
    // chapter and index of the curve. A curve with several such owners gets each of them switched.
    for (const VN_ARelation &rel : vn_relations(curve->backward)) {
        __VN_Elem *owner = rel.id == relation ? vn_elementAt(dict, rel) : nullptr;
        if (VN_ARelation *own =
                VN_elemdictGetRelationFromIds(dict, owner, relation, chapter, curve->index, /*serial=*/-1))
            vn_relationSetActive(owner, own, active);
    }
}

int VN_animAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWriteSameType(elem, index, value);
    fcurve *fcv = access ? access.record<fcurve>() : nullptr;
    // Being active is the only attribute of a curve that can be set; the other rows of the table
    // are refused with 0.
    if (!fcv || access.elem->hierLevel == 0 || access.id != VN_FCV_FCURVE_ACTIVE)
        return 0;

    // Both fields get the same number, so switching a curve off also clears `shown`. The relations
    // are switched afterwards, from the value stored here.
    fcv->active = fcv->shown = int(vn_attributeNumber(access));
    switchRelations(vn_currentDict(), access.elem, elem->chapter, fcv->active);
    vn_dopeRequest(VN_DOPE_ALL_NEW);
    vn_currentDict()->modified = 1;
    return 1;
}

// --- One key. If there is no key at the index, reading and writing succeed without doing anything

static VN_Fcvkey *keyOf(const vn_AttributeAccess &access)
{
    // Callers check that the element has data before they come here. The level is tested before
    // `nbKeys` is read, since at level 0 the record is no fcurve. With 3 keys, the indices 0 to 2
    // give a key, while -1 and 3 give null. The pointer leads into the curve's own array.
    const fcurve *fcv = access.record<fcurve>();
    const int key = access.identity->sub;
    return access.elem->hierLevel != 0 && key >= 0 && key < fcv->nbKeys ? &fcv->keys[key] : nullptr;
}

static bool readKeyAttribute(const vn_AttributeAccess &access, const VN_Fcvkey *key)
{
    switch (access.id) {
    case VN_FCV_KEY_INDEX:
        // The index isn't stored in the key; it is the one that was asked for.
        return vn_attributeStoreNumber(access, access.identity->sub);
    case VN_FCV_KEY_TIME:
        return vn_attributeStoreNumber(access, key->time);
    case VN_FCV_KEY_FRAME:
        // Keys store only their time, so the frame is computed at each read.
        return vn_attributeStoreNumber(access, VN_secAsFrame(key->time));
    case VN_FCV_KEY_VALUE:
        return vn_attributeStoreNumber(access, key->value);
    case VN_FCV_KEY_SLOPES_LEFT:
        return vn_attributeStoreNumber(access, key->leftSlope);
    case VN_FCV_KEY_SLOPES_RIGHT:
        return vn_attributeStoreNumber(access, key->rightSlope);
    case VN_FCV_KEY_SLOPE_STATE:
        // Gives the masked bits as they are, so test the result for nonzero rather than for 1.
        return vn_attributeStoreNumber(access, key->slopeFlags & VN_SLOPE_SIDES_DIFFER);
    case VN_FCV_KEY_TAG:
        return vn_attributeStoreNumber(access, key->tag);
    case VN_FCV_KEY_KIND:
        return vn_attributeStoreNumber(access, vn_fkeyType(*key));
    case VN_FCV_KEY_PATH_POINT:
        return vn_attributeStoreNumber(access, key->pathPoint);
    default:
        return true;
    }
}

int VN_fcvkeyAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Kept because preparing the access may change the type. If there turns out to be no key, the
    // caller gets its value back with the type it came with.
    const int formerType = value ? value->type : 0;
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    if (!access || !access.elem->data)
        return 0;
    if (const VN_Fcvkey *key = keyOf(access))
        return readKeyAttribute(access, key);

    value->type = formerType;
    return 1;
}

int VN_fcvkeyAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWriteSameType(elem, index, value);
    if (!access || !access.elem->data)
        return 0;
    VN_Fcvkey *key = keyOf(access);
    if (!key)
        return 1;

    const auto number = float(vn_attributeNumber(access));
    switch (access.id) {
    case VN_FCV_KEY_TIME:
    case VN_FCV_KEY_FRAME:
        // A frame is taken from `value` as a whole number and converted to the time that the key
        // stores; a time is stored as it is.
        key->time =
            access.id == VN_FCV_KEY_TIME ? number : VN_frameToSec(vn_valueWhole(value, VN_FORM_FLOAT));
        // The key may have passed its neighbours. If the first of the keys at 1, 2 and 3 is moved
        // to 2.5, the order becomes 2, 2.5, 3, and index 0 then means another key. So `key` must
        // not be used after this.
        VN_fcurveSortKeys(access.record<fcurve>());
        return 1;
    case VN_FCV_KEY_VALUE:
        VN_fkeySetValue(key, number);
        return 1;
    case VN_FCV_KEY_TAG:
        // The fraction is cut off: 3.9 is stored as 3.
        key->tag = int16_t(number);
        return 1;
    default:
        // Other attributes, such as the slopes, stay as they are, though the caller gets 1.
        return 1;
    }
}
