// Reads, sets and compares attributes of elements by the accessors of their group, and has what these accessors share.

#include "core/anim/attribute_value/attribute_group.h"

#include <string.h>

#include "core/anim/access_info.h"
#include "core/model/model_types.h"

// --- any attribute of any element

// The accessors look the element up, and refuse if there is none.

int VN_edElementAttValueGet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const __VN_AttribGroup *group = vn_attdictGroupOfElem(elem, index);
    return group && group->getValue ? group->getValue(elem, index, value) : 0;
}

int VN_edElementAttValueSet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const __VN_AttribGroup *group = vn_attdictGroupOfElem(elem, index);
    const int done = group && group->setValue ? group->setValue(elem, index, value) : 0;
    if (__VN_Elem *changed = done ? vn_elementAt(vn_currentDict(), *elem) : nullptr)
        changed->dirty |= 1; // the next save writes it
    return done;
}

// --- order

template <class Number>
static int inOrder(Number a, Number b)
{
    return (a > b) - (a < b);
}

// A missing text comes first, even before another missing one, so sorts must not rely on a strict order.
static int textsInOrder(const char *a, const char *b)
{
    if (!a || !b)
        return a ? 1 : -1;
    return strcmp(a, b);
}

static const char *codeOf(const VN_AttributeValue &value, bool known)
{
    return known ? VN_enmdictEnumCodeGetByValue(&VN_EVD, value.value.pair[0], value.value.pair[1]) : " ";
}

static void vn_attValueSetNull(const VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, index);
    *value = {};
    value->type = attribute ? attribute->type : 0;
    if (value->type == VN_TYP_STRING)
        value->value.s = " ";
    if (value->type == VN_TYP_CHAR)
        value->value.c = ' ';
}

int VN_edElementAttCompValue(VN_ElemIdentity *a, VN_ElemIdentity *b, VN_AttGrpIndex *index, int *order)
{
    VN_AttributeValue first = {}, second = {};
    const bool hasFirst = VN_edElementAttValueGet(a, index, &first),
               hasSecond = VN_edElementAttValueGet(b, index, &second);
    *order = 0;
    if (!hasFirst && !hasSecond)
        return 0;
    if (!hasFirst)
        vn_attValueSetNull(index, &first);
    if (!hasSecond)
        vn_attValueSetNull(index, &second);

    switch (first.type) {
    case VN_TYP_FLOAT:
        *order = inOrder(first.value.f, second.value.f);
        return 1;
    case VN_TYP_COORD:
        *order = inOrder(first.value.coord.value, second.value.coord.value);
        return 1;
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        *order = first.value.h - second.value.h;
        return 1;
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        *order = inOrder(first.value.i, second.value.i);
        return 1;
    case VN_TYP_CHAR:
        *order = first.value.c - second.value.c;
        return 1;
    case VN_TYP_ENUMERATED:
        *order = textsInOrder(codeOf(first, hasFirst), codeOf(second, hasSecond));
        return 1;
    case VN_TYP_STRING:
        *order = textsInOrder(first.value.s, second.value.s);
        return 1;
    default:
        return 0;
    }
}

// --- for the accessors

static vn_AttributeAccess find(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                               VN_AttributeValue *value)
{
    __VN_Elem *foundElem = elem ? vn_elementAt(vn_currentDict(), *elem) : nullptr;
    VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, index);
    if (!foundElem || foundElem->deleteState != VN_ELEM_LIVE || !attribute || !value ||
        index->component < 0 || index->component >= attribute->nbFcvs)
        return {};

    return {foundElem, elem, attribute, attribute->fcvIds[index->component], value};
}

vn_AttributeAccess vn_attributeToRead(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                      VN_AttributeValue *value)
{
    const vn_AttributeAccess at = find(elem, index, value);
    if (at)
        value->type = at.attribute->type;
    return at;
}

static vn_AttributeAccess toWrite(const vn_AttributeAccess &at)
{
    enum { WRITABLE = 2 };
    if (!at || !(at.attribute->access & WRITABLE))
        return {};

    VN_attdictRangeAdjust(at.attribute, at.value);
    return at;
}

vn_AttributeAccess vn_attributeToWrite(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                       VN_AttributeValue *value)
{
    return toWrite(find(elem, index, value));
}

vn_AttributeAccess vn_attributeToWriteSameType(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                               VN_AttributeValue *value)
{
    const vn_AttributeAccess at = find(elem, index, value);
    return at && value->type == at.attribute->type ? toWrite(at) : vn_AttributeAccess{};
}

int vn_attributeStoreNumber(const vn_AttributeAccess &at, double number)
{
    VN_AttributeValue *value = at.value;
    switch (at.attribute->type) {
    case VN_TYP_FLOAT:
        value->value.f = float(number);
        return 1;
    case VN_TYP_COORD:
        value->value.coord.value = float(number);
        return 1;
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        value->value.h = int16_t(number);
        return 1;
    case VN_TYP_ENUMERATED:
        value->value.pair[0] = at.attribute->enumType;
        value->value.pair[1] = int32_t(number);
        return 1;
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        value->value.i = int32_t(number);
        return 1;
    default:
        return 0;
    }
}

bool vn_attributeStoreText(const vn_AttributeAccess &at, const char *text)
{
    at.value->type = VN_TYP_STRING;
    at.value->value.s = text;
    return true;
}

double vn_attributeNumber(const vn_AttributeAccess &at)
{
    switch (at.attribute->type) {
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        return vn_valueNumber(at.value, VN_FORM_SWITCH);
    case VN_TYP_ENUMERATED:
        return vn_valueNumber(at.value, VN_FORM_CHOICE);
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        return vn_valueNumber(at.value, VN_FORM_INTEGER);
    default:
        return vn_valueNumber(at.value, VN_FORM_FLOAT);
    }
}

int vn_attributeStaticGet(const vn_AttributeAccess &at)
{
    const VN_FcvAccessInfo access = {QLN_COORDSYS_GLOBAL, 0, 0};
    return VN_edElementStaticValueGet(at.elem, at.identity->chapter, at.id, &access, at.value, nullptr);
}

int vn_attributeStaticSet(const vn_AttributeAccess &at, int coordSys)
{
    const VN_FcvAccessInfo access = {coordSys, 0, 0};
    const int done = vn_parameterSet(
        vn_edFindParameter(at.elem, at.identity->chapter, at.id, &access, nullptr), at.value);
    if (done)
        at.elem->dirty |= 1;
    return done;
}

int vn_attributeSetEnumeration(const vn_AttributeAccess &at, int done)
{
    if (done && at.attribute->type == VN_TYP_ENUMERATED) {
        at.value->type = VN_TYP_ENUMERATED;
        at.value->value.pair[0] = at.attribute->enumType;
    }
    return done;
}
