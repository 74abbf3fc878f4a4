// Reads, sets and compares attributes of elements by the accessors of their group, and has what these accessors share.

#include "core/anim/attribute_value/attribute_group.h"

#include <string.h>

#include "core/anim/access_info.h"
#include "core/model/model_types.h"

// --- any attribute of any element

// The accessors look the element up, and refuse if there is none.

int VN_edElementAttValueGet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // An element without a group and a group without a getter are treated alike: the result is 0
    // and the value stays as the caller left it.
    const __VN_AttribGroup *group = vn_attdictGroupOfElem(elem, index);
    return group && group->getValue ? group->getValue(elem, index, value) : 0;
}

int VN_edElementAttValueSet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const __VN_AttribGroup *group = vn_attdictGroupOfElem(elem, index);
    // Setters that begin with vn_attributeToWrite clamp the value in place, so the caller may find
    // another number in it afterwards.
    const int done = group && group->setValue ? group->setValue(elem, index, value) : 0;
    // Looks the element up only after success, so a refused value doesn't mark it as changed.
    if (__VN_Elem *changed = done ? vn_elementAt(vn_currentDict(), *elem) : nullptr)
        changed->dirty |= 1; // the next save writes it
    return done;
}

// --- order

template <class Number>
static int compareNumbers(Number a, Number b)
{
    // Gives -1, 0 or 1. A plain subtraction could overflow for large integers and would lose
    // fractions when converted to int. A NaN compares as equal to any number.
    return (a > b) - (a < b);
}

// A missing text comes first, even before another missing one, so sorts must not rely on a strict order.
static int compareTexts(const char *a, const char *b)
{
    if (!a || !b)
        return a ? 1 : -1;
    // Callers may use only the sign. The comparison is by bytes, so "Z" comes before "a".
    return strcmp(a, b);
}

// Enumerated values are ordered by the text of their code, not by their number. An unknown value
// skips the dictionary, since its pair holds only zeros, and gets the same single space that
// vn_attValueSetNull gives to a missing string.
static const char *codeOf(const VN_AttributeValue &value, bool known)
{
    return known ? VN_enmdictEnumCodeGetByValue(&VN_EVD, value.value.pair[0], value.value.pair[1]) : " ";
}

// Makes the value that stands for a missing one in comparisons: zero for numbers and a space for
// characters and strings. The type comes from the dictionary, since the failed getter may not have
// set it; it is 0 if the attribute is unknown.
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

// Returns 1 if the two could be compared, with a negative, zero or positive order. If just one
// element lacks the value, a null value takes its place: a missing float against 2.5 is compared
// as 0 against 2.5 and gives -1, but against -1.0 it gives 1. Returns 0 with order 0 if both lack
// it or if the type has no order.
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

    // The type of the first value decides for both, which holds because both were read or made up
    // for the same attribute index.
    switch (first.type) {
    case VN_TYP_FLOAT:
        *order = compareNumbers(first.value.f, second.value.f);
        return 1;
    case VN_TYP_COORD:
        *order = compareNumbers(first.value.coord.value, second.value.coord.value);
        return 1;
    // These 16-bit numbers are widened to int before they are subtracted, so even 32767 - (-32768)
    // = 65535 fits.
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        *order = first.value.h - second.value.h;
        return 1;
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        *order = compareNumbers(first.value.i, second.value.i);
        return 1;
    case VN_TYP_CHAR:
        *order = first.value.c - second.value.c;
        return 1;
    case VN_TYP_ENUMERATED:
        *order = compareTexts(codeOf(first, hasFirst), codeOf(second, hasSecond));
        return 1;
    case VN_TYP_STRING:
        *order = compareTexts(first.value.s, second.value.s);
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
    // An element that is in the dictionary but not live counts as missing. The component is read
    // from the index only after the attribute was found, and must be one of its f-curves: with
    // nbFcvs = 3, 0 to 2 are accepted.
    if (!foundElem || foundElem->deleteState != VN_ELEM_LIVE || !attribute || !value ||
        index->component < 0 || index->component >= attribute->nbFcvs)
        return {};

    // Keeps the caller's pointers to identity and value, so the access must not be used longer
    // than these exist.
    return {foundElem, elem, attribute, attribute->fcvIds[index->component], value};
}

vn_AttributeAccess vn_attributeToRead(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                      VN_AttributeValue *value)
{
    const vn_AttributeAccess access = find(elem, index, value);
    // Changes nothing but the type. The coordinate system that a caller put into the value
    // beforehand stays, and VN_modelAttrGetValue relies on that.
    if (access)
        value->type = access.attribute->type;
    return access;
}

static vn_AttributeAccess checkAndLimit(const vn_AttributeAccess &access)
{
    if (!access || !(access.attribute->access & VN_ACCESS_WRITE))
        return {};

    // Comes after the check of the access rights, so that a refused write leaves the caller's
    // value as it was.
    VN_attdictRangeAdjust(access.attribute, access.value);
    return access;
}

vn_AttributeAccess vn_attributeToWrite(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                       VN_AttributeValue *value)
{
    return checkAndLimit(find(elem, index, value));
}

vn_AttributeAccess vn_attributeToWriteSameType(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                               VN_AttributeValue *value)
{
    const vn_AttributeAccess access = find(elem, index, value);
    // Compares the types before the range is applied, so a value of another type is refused
    // unclamped.
    return access && value->type == access.attribute->type ? checkAndLimit(access) : vn_AttributeAccess{};
}

// The attribute's type picks the member to fill; the value's own type isn't touched, since
// vn_attributeToRead has set it. Conversion to an integer cuts off the fraction: 2.9 is stored as
// 2.
int vn_attributeStoreNumber(const vn_AttributeAccess &access, double number)
{
    VN_AttributeValue *value = access.value;
    switch (access.attribute->type) {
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
        value->value.pair[0] = access.attribute->enumType;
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

bool vn_attributeStoreText(const vn_AttributeAccess &access, const char *text)
{
    // Makes the value a string whatever type the attribute has. Only the pointer is stored, so the
    // text must live at least as long as the value is used.
    access.value->type = VN_TYP_STRING;
    access.value->value.s = text;
    return true;
}

double vn_attributeNumber(const vn_AttributeAccess &access)
{
    switch (access.attribute->type) {
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        return vn_valueNumber(access.value, VN_FORM_SWITCH);
    case VN_TYP_ENUMERATED:
        return vn_valueNumber(access.value, VN_FORM_CHOICE);
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        return vn_valueNumber(access.value, VN_FORM_INTEGER);
    default:
        return vn_valueNumber(access.value, VN_FORM_FLOAT);
    }
}

int vn_attributeStaticGet(const vn_AttributeAccess &access)
{
    // Reads in global coordinates, whereas vn_attributeStaticSet lets its caller choose the
    // system.
    const VN_FcvAccessInfo accessInfo = {QLN_COORDSYS_GLOBAL, /*second=*/0, /*third=*/0};
    return VN_edElementStaticValueGet(access.elem, access.identity->chapter, access.id, &accessInfo,
                                      access.value, nullptr);
}

int vn_attributeStaticSet(const vn_AttributeAccess &access, int coordSys)
{
    const VN_FcvAccessInfo accessInfo = {coordSys, /*second=*/0, /*third=*/0};
    const int done = vn_parameterSet(
        vn_edFindParameter(access.elem, access.identity->chapter, access.id, &accessInfo, nullptr),
        access.value);
    // VN_edElementAttValueSet marks the element too, but an accessor that is called directly
    // relies on this.
    if (done)
        access.elem->dirty |= 1;
    return done;
}

// Passes the result of the read through, so it can be wrapped around the call that reads. That
// call must have put the choice into pair[1] already, as only the type and pair[0] are set here.
int vn_attributeSetEnumeration(const vn_AttributeAccess &access, int done)
{
    if (done && access.attribute->type == VN_TYP_ENUMERATED) {
        access.value->type = VN_TYP_ENUMERATED;
        access.value->value.pair[0] = access.attribute->enumType;
    }
    return done;
}
