#pragma once

#include <stddef.h>
#include <type_traits>
#include <variant>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/system/vector.h"

// The parameters of a record are rows of a table, which attributes read and set and which f-curves write in each frame:
//
//     static constexpr vn_Param<light> params[] = {
//         {VN_FCV_LIGHT_POSITION_X, VN_FIELD(light, position)}, // x, y and z
//         {VN_FCV_SPOT_SPREAD, VN_FIELD(light, spread), VN_FORM_DEGREES},
//         {VN_FCV_AREA_LIGHT, VN_FIELD(light, area), VN_FORM_SWITCH, VN_lightValidateAreaLight},
//     };
//     static const vn_CurveRows driven(params); // curve_target.h
//
// f-curve type, member, the form in which its value is given, what a write has to keep to or tell, and what is different
// for a curve. So a new parameter is a row; a new kind of element is a table, two functions that call vn_paramGet and
// vn_paramSet with it (0: no row for the type), and the line for its curves:
//
//     static void shapeChanged(ripple *r) { r->dirty = 1; }
//
//     static constexpr vn_Param<ripple> params[] = {
//         {VN_FCV_RIPPLE_CENTRE_X, VN_FIELD(ripple, centre), VN_FORM_FLOAT, shapeChanged},
//         {VN_FCV_RIPPLE_HEIGHT, VN_FIELD(ripple, height), VN_FORM_FLOAT, shapeChanged, VN_CURVE_FROM_0},
//     };
//     static const vn_CurveRows driven(params);

enum class vn_FieldType : uint8_t { Float, Double, Int16, Int32, Int64, Text };

// A member, or several alike that lie together: they have types that follow each other
struct vn_Field {
    uint32_t offset;
    vn_FieldType type;
    int8_t count;
};

template <class Item>
constexpr vn_FieldType vn_fieldType()
{
    if constexpr (std::is_pointer_v<Item>)
        return vn_FieldType::Text;
    else if constexpr (std::is_floating_point_v<Item>)
        return sizeof(Item) == 4 ? vn_FieldType::Float : vn_FieldType::Double;
    else if constexpr (sizeof(Item) == 2)
        return vn_FieldType::Int16;
    else
        return sizeof(Item) == 4 ? vn_FieldType::Int32 : vn_FieldType::Int64;
}

template <class Member>
constexpr vn_Field vn_field(size_t offset)
{
    // Of a colour, the alpha has a type elsewhere.
    using Item = std::remove_all_extents_t<Member>;
    if constexpr (std::is_same_v<Item, VN_Vector> || std::is_same_v<Item, VN_RGBA>)
        return {uint32_t(offset), vn_FieldType::Float, 3};
    else
        return {uint32_t(offset), vn_fieldType<Item>(), int8_t(sizeof(Member) / sizeof(Item))};
}

#define VN_FIELD(Record, member)                                                                             \
    vn_field<std::remove_reference_t<decltype(Record::member)>>(offsetof(Record, member))

// Whole numbers lose their fraction and stay in the range of their field.
double vn_fieldNumber(const void *record, vn_Field field, int place);
void vn_fieldSetNumber(void *record, vn_Field field, int place, double number);

enum vn_ParamForm : uint8_t {
    VN_FORM_FLOAT,
    VN_FORM_DEGREES, // radians in the record
    VN_FORM_SWITCH,  // a BOOLEAN
    VN_FORM_INTEGER,
    // The number of an enumerated value lies in its own place, beside a FLOAT 0. Who knows the enumeration sets
    // type and enumeration
    VN_FORM_CHOICE,
    VN_FORM_TEXT, // borrowed when given, copied when taken; a missing one is ""
    VN_FORM_TEXT_OR_NONE
};

// How a parameter is written: as it comes, or not at all, or by a function. One that takes only the record is called when
// the value is stored, the others store it themselves; any answer but 0 means refused.
struct vn_Stored {
};
struct vn_Fixed {
};
template <class Record>
using vn_ParamWrite =
    std::variant<vn_Stored, vn_Fixed, int (*)(Record *), void (*)(Record *), int (*)(Record *, int),
                 int (*)(Record *, float), int (*)(float *, float), int (*)(Record *, float *, float)>;

// What is different when a curve writes. What the user sets has been brought into the attribute's range before, but
// a curve swings beyond its keys.
enum vn_CurveForm : uint8_t {
    VN_CURVE_AS_SET,
    VN_CURVE_FROM_0,
    VN_CURVE_0_TO_1,
    VN_CURVE_FROM_MINUS_1,
    VN_CURVE_SCALING, // one without keys gives 1, where others give 0
    VN_CURVE_RADIANS  // the curves of this angle are stored so, though it is set in degrees
};

template <class Record>
struct vn_Param {
    int type;
    vn_Field field;
    vn_ParamForm form = VN_FORM_FLOAT;
    vn_ParamWrite<Record> write = {};
    vn_CurveForm curve = VN_CURVE_AS_SET;

    constexpr vn_Param(int fcvType, vn_Field member, vn_ParamForm given = VN_FORM_FLOAT,
                       vn_ParamWrite<Record> written = {}, vn_CurveForm byCurve = VN_CURVE_AS_SET)
        : type(fcvType), field(member), form(given), write(written), curve(byCurve)
    {
    }
    constexpr vn_Param(int fcvType, vn_Field member, vn_CurveForm byCurve)
        : type(fcvType), field(member), curve(byCurve)
    {
    }
};

// The steps that need no table: radians and degrees, types of values. A number is taken from a value of any type of
// number, else from the place where its form has it.
void vn_valueReset(VN_AttributeValue *value); // the FLOAT 0 with which all readers begin
void vn_valueGive(const void *record, vn_Field field, int place, vn_ParamForm form, VN_AttributeValue *value);
double vn_valueNumber(const VN_AttributeValue *value, vn_ParamForm form);
int vn_valueWhole(const VN_AttributeValue *value, vn_ParamForm form); // without its fraction
void vn_valueStore(const VN_AttributeValue *value, vn_ParamForm form, void *record, vn_Field field,
                   int place);

template <class Record, size_t N>
const vn_Param<Record> *vn_findParam(const vn_Param<Record> (&params)[N], int type)
{
    for (const vn_Param<Record> &param : params)
        if (type >= param.type && type < param.type + param.field.count)
            return &param;
    return nullptr;
}

// The record may be null: there is no such parameter then.
template <class Record, size_t N>
int vn_paramGet(const vn_Param<Record> (&params)[N], int type, const Record *record, VN_AttributeValue *value)
{
    const vn_Param<Record> *param = record ? vn_findParam(params, type) : nullptr;
    if (!param)
        return 0;

    vn_valueGive(record, param->field, type - param->type, param->form, value);
    return 1;
}

template <class Record, size_t N>
int vn_paramSet(const vn_Param<Record> (&params)[N], int type, Record *record, const VN_AttributeValue *value)
{
    const vn_Param<Record> *param = record ? vn_findParam(params, type) : nullptr;
    if (!param)
        return 0;

    const int place = type - param->type;
    auto *field = reinterpret_cast<float *>(reinterpret_cast<char *>(record) + param->field.offset) + place;
    const auto store = [&] { vn_valueStore(value, param->form, record, param->field, place); };
    const auto number = [&] { return vn_valueNumber(value, param->form); };

    return std::visit(
        [&](auto write) -> int {
            using Write = decltype(write);
            if constexpr (std::is_same_v<Write, vn_Fixed>)
                return 0;
            else if constexpr (std::is_same_v<Write, vn_Stored>)
                return store(), 1;
            else if constexpr (std::is_same_v<Write, void (*)(Record *)>)
                return store(), write(record), 1;
            else if constexpr (std::is_same_v<Write, int (*)(Record *)>)
                return store(), write(record) == 0;
            else if constexpr (std::is_same_v<Write, int (*)(Record *, int)>)
                return write(record, vn_valueWhole(value, param->form)) == 0;
            else if constexpr (std::is_same_v<Write, int (*)(Record *, float)>)
                return write(record, float(number())) == 0;
            else if constexpr (std::is_same_v<Write, int (*)(float *, float)>)
                return write(field, float(number())) == 0;
            else
                return write(record, field, float(number())) == 0;
        },
        param->write);
}

// --- Parameters that nothing but their f-curve holds. A value that is set stays until the current frame moves; then
// the curve speaks again.

void vn_curveLetGo(fcurve *fcv);                             // every reader begins with it; null is fine
int vn_curveParamGet(fcurve *fcv, VN_AttributeValue *value); // 0 without curve
int vn_curveParamSet(fcurve *fcv, const VN_AttributeValue *value); // 0 without curve

// Sets a place on a path, where the item goes at once. 0 without curve
int vn_pathParamSet(int type, VN_ChapKind chapter, void *item, fcurve *fcv, const VN_AttributeValue *value);

// --- Shared with the updates and the attributes

// Scaling, rotation (degrees) or translation, by its type; 0 none of these
int vn_modelPlacement(const __VN_Model *model, int type, int coordSys, float *value);

int vn_modelGetVisible(__VN_Model *model, VN_AttributeValue *value);
int vn_modelSetVisible(__VN_Model *model, float value, int branch);

// of a model's element while VN_useHiddenForMatte is set: 0 hidden, 1 shown, 2 a hidden, 3 a shown matte
int vn_elemFourStates(const __VN_Elem *elem);
void vn_elemSetMatte(__VN_Elem *elem, float value); // its matte marks alone

// Field of view and distance of the projection plane determine each other.
void vn_camFitPlane(VN_Camera *camera); // the plane to the field of view
void vn_camFitFov(VN_Camera *camera);
