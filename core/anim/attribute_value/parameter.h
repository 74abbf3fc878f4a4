#pragma once

#include <stddef.h>
#include <type_traits>
#include <variant>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/system/vector.h"

// The parameters of a record are rows of a table, by which attributes are read and set and f-curves write in each
// frame:
//
//     static constexpr vn_Param<light> params[] = {
//         {VN_FCV_LIGHT_POSITION_X, VN_FIELD(light, position)}, // x, y and z
//         {VN_FCV_SPOT_SPREAD, VN_FIELD(light, spread), VN_FORM_DEGREES},
//         {VN_FCV_AREA_LIGHT, VN_FIELD(light, area), VN_FORM_SWITCH, VN_lightValidateAreaLight},
//     };
//     static const vn_CurveRows driven(params); // curve_target.h
//
// The columns are: f-curve type, member, form of the value, function that writes it or is informed, and what differs
// for curves. So a new parameter is a row. A new kind of element is a table, two functions that call vn_paramGet and
// vn_paramSet with it (0: no row for the type), and the line for its curves:
//
//     static void shapeChanged(ripple *r) { r->dirty = 1; }
//
//     static constexpr vn_Param<ripple> params[] = {
//         {VN_FCV_RIPPLE_CENTRE_X, VN_FIELD(ripple, centre), VN_FORM_FLOAT, shapeChanged},
//         {VN_FCV_RIPPLE_HEIGHT, VN_FIELD(ripple, height), VN_FORM_FLOAT, shapeChanged, VN_CURVE_FROM_0},
//     };
//     static const vn_CurveRows driven(params);
//
// A new parameter also needs
// - its number in core/anim/fcurve_types.h: a free one below VN_FCV_CUSTOM_VALUE, since files contain these numbers;
// - its line in rsrc/Relations.rsrc, which gives it a name, a range and curves;
// - for elements other than materials, a row in the scene API (such as sceneapi/light_properties.cpp);
// - for materials and textures, its place in the list of settings (core/matter/settings_list.h);
// - for the animation menus "Select", "Copy", "Reset" and "Save Key", its name behind the menu entry (`"Cone" of
//   SPOT_CONE` in rsrc/ui/menus.txt). Parameters of other elements than materials and textures also need a line in
//   core/anim/fcurve/parameter_list.cpp.
// tests/walk/attributes_test.cpp then tests it without further work.

enum class vn_FieldType : uint8_t { Float, Double, Int16, Int32, Int64, Text };

// A member, or several consecutive members of the same kind, which have consecutive types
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
    // Only red, green and blue of a colour: the f-curve type of its alpha doesn't follow theirs.
    using Item = std::remove_all_extents_t<Member>;
    if constexpr (std::is_same_v<Item, VN_Vector> || std::is_same_v<Item, VN_RGBA>)
        return {uint32_t(offset), vn_FieldType::Float, 3};
    else
        return {uint32_t(offset), vn_fieldType<Item>(), int8_t(sizeof(Member) / sizeof(Item))};
}

#define VN_FIELD(Record, member)                                                                             \
    vn_field<std::remove_reference_t<decltype(Record::member)>>(offsetof(Record, member))

// For whole numbers the value is truncated and clamped to the range of the field.
double vn_fieldNumber(const void *record, vn_Field field, int index);
void vn_fieldSetNumber(void *record, vn_Field field, int index, double number);

enum vn_ParamForm : uint8_t {
    VN_FORM_FLOAT,
    VN_FORM_DEGREES, // radians in the record
    VN_FORM_SWITCH,  // a BOOLEAN
    VN_FORM_INTEGER,
    // An enumerated value. Reading sets only value.pair[1]; code that knows the enumeration then sets the type and
    // pair[0]
    VN_FORM_CHOICE,
    VN_FORM_TEXT, // borrowed when read, copied when written; a missing text is ""
    VN_FORM_TEXT_OR_NONE
};

// How a parameter is written: directly, not at all, or by a function. A function that takes only the record is called
// after the value was stored. Other functions store the value themselves, and return non-zero to refuse it.
struct vn_Stored {
};
struct vn_Fixed {
};
template <class Record>
using vn_ParamWrite =
    std::variant<vn_Stored, vn_Fixed, int (*)(Record *), void (*)(Record *), int (*)(Record *, int),
                 int (*)(Record *, float), int (*)(float *, float), int (*)(Record *, float *, float)>;

// What differs if a curve writes the value. Values of the user are clamped to the attribute's range before, but a curve
// may leave this range between its keys.
enum vn_CurveForm : uint8_t {
    VN_CURVE_AS_SET,
    VN_CURVE_FROM_0,
    VN_CURVE_0_TO_1,
    VN_CURVE_FROM_MINUS_1,
    VN_CURVE_SCALING, // a curve without keys gives 1 instead of 0
    VN_CURVE_RADIANS  // curves of this angle hold radians, though it is set in degrees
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

// Steps that need no table: converting radians and degrees, and types of values. A number is taken from a value of any
// number type, else from the member that its form uses.
void vn_valueReset(VN_AttributeValue *value); // sets a FLOAT 0, with which all functions that read begin
void vn_valueFromField(const void *record, vn_Field field, int index, vn_ParamForm form,
                       VN_AttributeValue *value);
double vn_valueNumber(const VN_AttributeValue *value, vn_ParamForm form);
int vn_valueWhole(const VN_AttributeValue *value, vn_ParamForm form); // truncated
void vn_valueToField(const VN_AttributeValue *value, vn_ParamForm form, void *record, vn_Field field,
                     int index);

template <class Record, size_t N>
const vn_Param<Record> *vn_findParam(const vn_Param<Record> (&params)[N], int type)
{
    for (const vn_Param<Record> &param : params)
        if (type >= param.type && type < param.type + param.field.count)
            return &param;
    return nullptr;
}

// If the record is null, there is no such parameter.
template <class Record, size_t N>
int vn_paramGet(const vn_Param<Record> (&params)[N], int type, const Record *record, VN_AttributeValue *value)
{
    const vn_Param<Record> *param = record ? vn_findParam(params, type) : nullptr;
    if (!param)
        return 0;

    vn_valueFromField(record, param->field, type - param->type, param->form, value);
    return 1;
}

template <class Record, size_t N>
int vn_paramSet(const vn_Param<Record> (&params)[N], int type, Record *record, const VN_AttributeValue *value)
{
    const vn_Param<Record> *param = record ? vn_findParam(params, type) : nullptr;
    if (!param)
        return 0;

    const int index = type - param->type;
    auto *field = reinterpret_cast<float *>(reinterpret_cast<char *>(record) + param->field.offset) + index;
    const auto store = [&] { vn_valueToField(value, param->form, record, param->field, index); };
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

// --- Parameters that are stored only in their f-curve. A value that is set stays until the current frame changes; then
// the curve's value counts again.

// Forgets a value that was set at another frame. Every function that reads such a parameter calls it first
void vn_curveDropSetValue(fcurve *fcv);
bool vn_curveParamGet(fcurve *fcv, VN_AttributeValue *value);       // false without curve
bool vn_curveParamSet(fcurve *fcv, const VN_AttributeValue *value); // false without curve

// Sets the position of an object on its path and moves the object there. Returns false without a curve
bool vn_pathParamSet(int type, VN_ChapKind chapter, void *item, fcurve *fcv, const VN_AttributeValue *value);

// --- Used by updates and attributes too

// Reads a component of scaling, rotation (degrees) or translation by its type; false: another type
bool vn_modelPlacement(const __VN_Model *model, int type, int coordSys, float *value);

bool vn_modelGetVisible(__VN_Model *model, VN_AttributeValue *value);
// value 1: visible, or a VN_MATTE_ state (below) while VN_useHiddenForMatte is set. branch: with all models below it
bool vn_modelSetVisible(__VN_Model *model, float value, bool branch);

// The state of a model's element while VN_useHiddenForMatte is set. The last two: visible only in the matte
enum : int { VN_MATTE_HIDDEN, VN_MATTE_SHOWN, VN_MATTE_ONLY_HIDDEN, VN_MATTE_ONLY_SHOWN };
int vn_elemMatteState(const __VN_Elem *elem);
void vn_elemSetMatte(__VN_Elem *elem, float value); // sets only the element's matte marks

// Field of view and distance of the projection plane determine each other.
void vn_camFitPlane(VN_Camera *camera); // sets the distance from the field of view
void vn_camFitFov(VN_Camera *camera);   // sets the field of view from the distance
