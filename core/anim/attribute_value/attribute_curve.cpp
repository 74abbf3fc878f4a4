// The attributes of function curves and of their keys.

#include "core/anim/attribute_value/attribute_group.h"
#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/database/relation.h"

// --- curves

static constexpr struct {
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
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    fcurve *fcv = at ? at.record<fcurve>() : nullptr;

    // The animation files of hierarchies are elements of the same chapter, but have no fcurve as record.
    if (!fcv || at.elem->hierLevel == 0)
        return 0;

    if (at.id == VN_FCV_FCURVE_PARAMETER)
        return vn_attributeStoreText(at, VN_fcvGetNameFromType(fcv->type));
    if (at.id == VN_FCV_FCURVE_MINIMUM || at.id == VN_FCV_FCURVE_MAXIMUM)
        VN_fcvMinMaxValue(fcv); // loads and edits don't update them
    for (const auto &row : curveRows)
        if (row.id == at.id)
            return vn_attributeStoreNumber(at, vn_fieldNumber(fcv, row.field, /*index=*/0));
    return 0;
}

// Also switches the curve's relations, by which files store whether it is active.
static void switchRelations(VN_ElemDict *dict, __VN_Elem *curve, int chapter, bool active)
{
    int relation, relationGroup, rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, vn_curveOf(curve)->type, &relation, &relationGroup, &rule,
                                &component);
    for (const VN_ARelation &rel : vn_relations(curve->backward)) {
        __VN_Elem *owner = rel.id == relation ? vn_elementAt(dict, rel) : nullptr;
        if (VN_ARelation *own =
                VN_elemdictGetRelationFromIds(dict, owner, relation, chapter, curve->index, /*serial=*/-1))
            vn_relationSetActive(owner, own, active);
    }
}

int VN_animAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWriteSameType(elem, index, value);
    fcurve *fcv = at ? at.record<fcurve>() : nullptr;
    if (!fcv || at.elem->hierLevel == 0 || at.id != VN_FCV_FCURVE_ACTIVE)
        return 0;

    fcv->active = fcv->shown = int(vn_attributeNumber(at));
    switchRelations(vn_currentDict(), at.elem, elem->chapter, fcv->active);
    vn_dopeRequest(VN_DOPE_ALL_NEW);
    vn_currentDict()->modified = 1;
    return 1;
}

// --- One key. If there is no key at the index, reading and writing succeed without doing anything

static VN_Fcvkey *keyOf(const vn_AttributeAccess &at)
{
    const fcurve *fcv = at.record<fcurve>();
    const int key = at.identity->sub;
    return at.elem->hierLevel != 0 && key >= 0 && key < fcv->nbKeys ? &fcv->keys[key] : nullptr;
}

static bool giveKeyAttribute(const vn_AttributeAccess &at, const VN_Fcvkey *key)
{
    switch (at.id) {
    case VN_FCV_KEY_INDEX:
        return vn_attributeStoreNumber(at, at.identity->sub);
    case VN_FCV_KEY_TIME:
        return vn_attributeStoreNumber(at, key->time);
    case VN_FCV_KEY_FRAME:
        return vn_attributeStoreNumber(at, VN_secAsFrame(key->time));
    case VN_FCV_KEY_VALUE:
        return vn_attributeStoreNumber(at, key->value);
    case VN_FCV_KEY_SLOPES_LEFT:
        return vn_attributeStoreNumber(at, key->leftSlope);
    case VN_FCV_KEY_SLOPES_RIGHT:
        return vn_attributeStoreNumber(at, key->rightSlope);
    case VN_FCV_KEY_SLOPE_STATE:
        return vn_attributeStoreNumber(at, key->slopeFlags & VN_SLOPE_SIDES_DIFFER);
    case VN_FCV_KEY_TAG:
        return vn_attributeStoreNumber(at, key->tag);
    case VN_FCV_KEY_KIND:
        return vn_attributeStoreNumber(at, vn_fkeyType(*key));
    case VN_FCV_KEY_PATH_POINT:
        return vn_attributeStoreNumber(at, key->pathPoint);
    default:
        return true;
    }
}

int VN_fcvkeyAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const int formerType = value ? value->type : 0;
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    if (!at || !at.elem->data)
        return 0;
    if (const VN_Fcvkey *key = keyOf(at))
        return giveKeyAttribute(at, key);

    value->type = formerType;
    return 1;
}

int VN_fcvkeyAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWriteSameType(elem, index, value);
    if (!at || !at.elem->data)
        return 0;
    VN_Fcvkey *key = keyOf(at);
    if (!key)
        return 1;

    const auto number = float(vn_attributeNumber(at));
    switch (at.id) {
    case VN_FCV_KEY_TIME:
    case VN_FCV_KEY_FRAME:
        key->time = at.id == VN_FCV_KEY_TIME ? number : VN_frameToSec(vn_valueWhole(value, VN_FORM_FLOAT));
        VN_fcurveSortKeys(at.record<fcurve>());
        return 1;
    case VN_FCV_KEY_VALUE:
        VN_fkeySetValue(key, number);
        return 1;
    case VN_FCV_KEY_TAG:
        key->tag = int16_t(number);
        return 1;
    default:
        return 1;
    }
}
