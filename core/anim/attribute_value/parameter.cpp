/*
 * Moves numbers and texts between a record, whose members are described by offset and type, and a
 * VN_AttributeValue. Numbers pass through double in both directions: vn_valueFromField reads a
 * member and puts it where its form expects it, while vn_valueToField takes the number out again
 * and stores it, clamped if the member is a whole number. Angles become degrees on the way out and
 * radians on the way in. The curve functions at the end serve parameters without such a member:
 * fcv->held, lastTime and lastValue keep a number that was set until the current frame changes.
 */
#include "core/anim/attribute_value/parameter.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/system/text.h"

// --- fields

template <class Item>
static Item &item(void *record, vn_Field field, int index)
{
    // The offset is in bytes, so it is added to a char pointer before the cast; the index then
    // counts whole items.
    return reinterpret_cast<Item *>(static_cast<char *>(record) + field.offset)[index];
}

double vn_fieldNumber(const void *record, vn_Field field, int index)
{
    // item() serves reading and writing alike, so const is dropped for it. Nothing is written
    // here.
    void *from = const_cast<void *>(record);
    switch (field.type) {
    case vn_FieldType::Float:
        return item<float>(from, field, index);
    case vn_FieldType::Double:
        return item<double>(from, field, index);
    case vn_FieldType::Int16:
        return item<int16_t>(from, field, index);
    case vn_FieldType::Int32:
        return item<int32_t>(from, field, index);
    case vn_FieldType::Int64:
        return double(item<int64_t>(from, field, index));
    case vn_FieldType::Text:
        break;
    }
    return 0;
}

// Casting a double that is out of range is undefined behaviour, so the ends are handled apart. For
// int16_t, 40000 gives 32767, -40000 gives -32768 and 2.9 gives 2.
template <class Whole>
static Whole toInteger(double number)
{
    using Limits = std::numeric_limits<Whole>;
    // The negated comparison also catches NaN, which differs from itself and becomes 0. For
    // int64_t the maximum rounds up to 2^63 as a double, and "<" keeps that number away from the
    // cast.
    if (!(number < double(Limits::max())))
        return number == number ? Limits::max() : 0;
    return number > double(Limits::min()) ? Whole(number) : Limits::min();
}

void vn_fieldSetNumber(void *record, vn_Field field, int index, double number)
{
    switch (field.type) {
    case vn_FieldType::Float:
        item<float>(record, field, index) = float(number);
        return;
    case vn_FieldType::Double:
        item<double>(record, field, index) = number;
        return;
    case vn_FieldType::Int16:
        item<int16_t>(record, field, index) = toInteger<int16_t>(number);
        return;
    case vn_FieldType::Int32:
        item<int32_t>(record, field, index) = toInteger<int32_t>(number);
        return;
    case vn_FieldType::Int64:
        item<int64_t>(record, field, index) = toInteger<int64_t>(number);
        return;
    case vn_FieldType::Text:
        return;
    }
}

// --- values

void vn_valueReset(VN_AttributeValue *value)
{
    value->type = VN_TYP_FLOAT;
    value->value.f = 0;
}

// FLOAT and DEGREES don't set the type, but rely on the one that vn_valueReset left.
void vn_valueFromField(const void *record, vn_Field field, int index, vn_ParamForm form,
                       VN_AttributeValue *value)
{
    const double number = vn_fieldNumber(record, field, index);
    switch (form) {
    case VN_FORM_FLOAT:
        value->value.f = float(number);
        return;
    case VN_FORM_DEGREES:
        // Multiplied as double and rounded once: 1.5707963 in the record is read as 90.
        value->value.f = float(number * 57.29577951308232);
        return;
    case VN_FORM_SWITCH:
        value->type = VN_TYP_BOOLEAN;
        value->value.h = toInteger<int16_t>(number);
        return;
    case VN_FORM_INTEGER:
        value->type = VN_TYP_INTEGER;
        value->value.i = toInteger<int32_t>(number);
        return;
    case VN_FORM_CHOICE:
        value->value.pair[1] = toInteger<int32_t>(number);
        return;
    case VN_FORM_TEXT:
    case VN_FORM_TEXT_OR_NONE:
        value->type = VN_TYP_STRING;
        value->value.s = item<char *>(const_cast<void *>(record), field, index);
        return;
    }
}

// Expressions and stored animations pass a FLOAT to every parameter.
static bool isNumber(const VN_AttributeValue *value)
{
    return value->type == VN_TYP_FLOAT || value->type == VN_TYP_INTEGER || value->type == VN_TYP_BOOLEAN ||
           value->type == VN_TYP_COORD;
}

// A number type decides which member is read, whatever the form: a FLOAT 2.0 for an INTEGER
// parameter gives 2, not the bits of the float read as an integer.
double vn_valueNumber(const VN_AttributeValue *value, vn_ParamForm form)
{
    // Tested before the type is looked at: a choice counts by pair[1], the member that
    // vn_valueFromField fills.
    if (form == VN_FORM_CHOICE)
        return value->value.pair[1];

    if (form == VN_FORM_SWITCH)
        return isNumber(value) ? VN_getAttrValInBoolean(value) : value->value.h;

    const double number = isNumber(value)           ? VN_getAttrValInDouble(value)
                          : form == VN_FORM_INTEGER ? value->value.i
                                                    : value->value.f;
    return form == VN_FORM_DEGREES ? number * 0.0174532925 : number;
}

// Clamped too: 3e9 gives 2147483647, and NaN gives 0.
int vn_valueWhole(const VN_AttributeValue *value, vn_ParamForm form)
{
    return toInteger<int32_t>(vn_valueNumber(value, form));
}

void vn_valueToField(const VN_AttributeValue *value, vn_ParamForm form, void *record, vn_Field field,
                     int index)
{
    if (form == VN_FORM_TEXT || form == VN_FORM_TEXT_OR_NONE) {
        const char *missing = form == VN_FORM_TEXT ? "" : nullptr;
        VN_strSet(&item<char *>(record, field, index), value->value.s ? value->value.s : missing);
        return;
    }

    vn_fieldSetNumber(record, field, index, vn_valueNumber(value, form));
}

// --- values that a curve holds

void vn_curveDropSetValue(fcurve *fcv)
{
    // Frames lie much further apart than this tolerance: 0.04 seconds at 25 frames per second.
    // Only a held of 1 is dropped; with another non-zero number vn_curveParamGet goes on giving
    // lastValue.
    if (fcv && fcv->held == 1 && std::fabs(VN_frameToSec(VN_frameCurrent) - fcv->lastTime) > 0.0001)
        fcv->held = 0;
}

bool vn_curveParamGet(fcurve *fcv, VN_AttributeValue *value)
{
    if (!fcv)
        return false;

    // The curve is evaluated only if it is active and holds no value. Only value.f is written, so
    // the type must be FLOAT already.
    value->value.f = !fcv->held && fcv->active
                         ? VN_fcurveValue(fcv, vn_shownTime(VN_frameCurrent), VN_READ_ANY_TIME)
                         : fcv->lastValue;
    return true;
}

bool vn_curveParamSet(fcurve *fcv, const VN_AttributeValue *value)
{
    if (!fcv)
        return false;

    fcv->held = 1;
    fcv->lastTime = VN_frameToSec(VN_frameCurrent);
    // Kept in the unit in which it was given: degrees aren't converted here, nor when
    // vn_curveParamGet gives the number back.
    fcv->lastValue = float(vn_valueNumber(value, VN_FORM_FLOAT));
    return true;
}

bool vn_pathParamSet(int type, VN_ChapKind chapter, void *item, fcurve *fcv, const VN_AttributeValue *value)
{
    // The value has to be in the curve first, because VN_setPathTranslation is given the curve but
    // no value.
    if (!vn_curveParamSet(fcv, value))
        return false;

    int relation, rule, index;
    VN_fcvGetRelInfo(type, &relation, &rule, &index);
    VN_setPathTranslation(relation, VN_cid.id[chapter], item, fcv);
    return true;
}
