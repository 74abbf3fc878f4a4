#pragma once

#include <vector>

#include "core/anim/attribute_value/parameter.h"

// What f-curves write in each frame: the rows of the parameters. A table of rows takes part in the evaluation when it
// is named once, beside it:
//
//     static const vn_CurveRows driven(params);             // the element's object is the record
//     static const vn_CurveRows driven(bodyParams, bodyOf); // the record is a part of it; bodyOf gives null for none
//     static const vn_CurveRows driven(params, seen);       // seen(record) is told in place of the rows' functions
//
// Nothing else is needed for a new kind of element: the update list asks vn_curveTarget once for each curve that it
// takes up, and vn_writeCurves (updlist/update_node.h) writes to where that says. Only what is more than a value in a
// record needs a handler of its own there.
//
// A curve writes as the user does, but for:
// - the last column of a row (vn_CurveForm);
// - rows that are vn_Fixed: rsrc/Relations.rsrc alone says what can be animated;
// - functions that may refuse: they judge what the user asks for. Those that only hear of a change hear of this one.

class vn_CurveTable;
struct VN_Attribute;

// Where the curves of one type write
struct vn_CurveTarget {
    const vn_CurveTable *table; // null: nowhere
    const void *row;            // the curves of one row are told of together
    vn_Field field;             // of this component alone
    vn_CurveForm form;
    bool degrees; // of the curve; the record has radians
    int8_t component;
};

// Of a curve that this relation ties to an element; null: it writes nothing. The relation says which parameter it is, the
// curve's type which component: copied from one colour to another, a curve keeps its type.
const vn_CurveTarget *vn_curveTarget(int relation, int fcvType);

// rsrc/Relations.rsrc lets the user animate this parameter of the elements of that chapter
bool vn_userAnimates(const VN_Attribute &attribute, VN_ChapKind chapter);
std::vector<int> vn_curveTypesOf(VN_ChapKind chapter); // of these, in the order of their rows

float vn_curveLimited(vn_CurveForm form, float value);

// As the record takes it
inline float vn_curveFormed(const vn_CurveTarget &target, float value)
{
    if (target.form != VN_CURVE_AS_SET)
        return vn_curveLimited(target.form, value);
    return target.degrees ? float(value * 0.0174532925) : value;
}

inline void vn_curveStore(const vn_CurveTarget &target, void *record, float value)
{
    const float formed = vn_curveFormed(target, value);
    if (target.field.type == vn_FieldType::Float)
        *reinterpret_cast<float *>(static_cast<char *>(record) + target.field.offset) = formed;
    else
        vn_fieldSetNumber(record, target.field, 0, formed);
}

// What the record has now, as a curve gives it
inline float vn_curveValue(const vn_CurveTarget &target, const void *record)
{
    const double value = vn_fieldNumber(record, target.field, 0);
    return float(target.degrees ? value * 57.29577951308232 : value);
}

class vn_CurveTable
{
  public:
    virtual void *recordOf(void *object) const = 0; // null: the object has none
    virtual void changed(const void *row, void *record) const = 0;

  protected:
    ~vn_CurveTable() = default;
    void add(int type, const void *row, vn_Field field, vn_ParamForm form, vn_CurveForm curve) const;
};

template <class Record, class Object = Record>
class vn_CurveRows final : vn_CurveTable
{
  public:
    template <size_t N>
    explicit vn_CurveRows(const vn_Param<Record> (&params)[N], void (*changeSeen)(Record *) = nullptr)
        : seen(changeSeen)
    {
        addAll(params, 0);
    }

    // firstType: of rows that count from 0, since several records of an object have the same
    template <size_t N>
    vn_CurveRows(const vn_Param<Record> (&params)[N], Record *(*partOf)(Object *), int firstType = 0)
        : part(partOf)
    {
        addAll(params, firstType);
    }

  private:
    template <size_t N>
    void addAll(const vn_Param<Record> (&params)[N], int firstType) const
    {
        for (const vn_Param<Record> &param : params)
            add(firstType + param.type, &param, param.field, param.form, param.curve);
    }

    void *recordOf(void *object) const override
    {
        if constexpr (std::is_same_v<Record, Object>)
            return part ? part(static_cast<Object *>(object)) : object;
        else
            return part(static_cast<Object *>(object));
    }

    void changed(const void *row, void *record) const override
    {
        const vn_ParamWrite<Record> &write = static_cast<const vn_Param<Record> *>(row)->write;
        if (seen)
            seen(static_cast<Record *>(record));
        else if (auto *hears = std::get_if<void (*)(Record *)>(&write))
            (*hears)(static_cast<Record *>(record));
    }

    void (*seen)(Record *) = nullptr;
    Record *(*part)(Object *) = nullptr;
};
