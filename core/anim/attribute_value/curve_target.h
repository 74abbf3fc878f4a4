#pragma once

#include <vector>

#include "core/anim/attribute_value/parameter.h"

// Tells where f-curves write in each frame. They write into the parameters that the rows of a table describe. A table
// takes part in the evaluation if one vn_CurveRows is defined for it:
//
//     static const vn_CurveRows driven(params);             // members of the element's record
//     static const vn_CurveRows driven(bodyParams, bodyOf); // of a record that bodyOf finds there, or null if none
//     static const vn_CurveRows driven(params, afterWrite); // calls afterWrite(record), not the rows' functions
//
// A new kind of element needs nothing else: the update list calls vn_curveTarget once for each of its curves, and
// vn_writeCurves (updlist/update_node.h) writes to the result. Only a parameter that is more than a value in a record
// needs a handler there.
//
// A curve writes like the user, except for:
// - the last column of a row (vn_CurveForm);
// - rows that are vn_Fixed: only rsrc/Relations.rsrc says what can be animated;
// - functions that may refuse a value: they are called only for the user. Functions that are only informed are called
// for curves too.

class vn_CurveTable;
struct VN_Attribute;

// Where curves of one type write
struct vn_CurveTarget {
    const vn_CurveTable *table; // null: the curve writes nothing
    const void *row;            // curves of the same row cause one call of its function
    vn_Field field;             // only this component
    vn_CurveForm form;
    bool degrees; // the curve has degrees, the record radians
    int8_t component;
};

// The target of a curve to which this relation leads; null: it writes nothing. The relation tells the parameter, the
// type of the curve only the component, since a curve that is copied from one colour to another keeps its type.
const vn_CurveTarget *vn_curveTarget(int relation, int fcvType);

// Whether rsrc/Relations.rsrc lets the user animate this parameter for elements of that chapter
bool vn_userAnimates(const VN_Attribute &attribute, VN_ChapKind chapter);
std::vector<int> vn_curveTypesOf(VN_ChapKind chapter); // types that users can animate, in the order of rows

float vn_curveLimited(vn_CurveForm form, float value); // clamps to the range that the form names, if any

// Clamps a value of the curve, or converts it to the unit of the record
inline float vn_valueInRecord(const vn_CurveTarget &target, float value)
{
    if (target.form != VN_CURVE_AS_SET)
        return vn_curveLimited(target.form, value);
    return target.degrees ? float(value * 0.0174532925) : value;
}

inline void vn_curveStore(const vn_CurveTarget &target, void *record, float value)
{
    const float formed = vn_valueInRecord(target, value);
    if (target.field.type == vn_FieldType::Float)
        *reinterpret_cast<float *>(static_cast<char *>(record) + target.field.offset) = formed;
    else
        vn_fieldSetNumber(record, target.field, /*index=*/0, formed);
}

// The present value of the record in the unit of the curve, to be stored
float vn_valueForCurve(const vn_CurveTarget &target, const void *record);

class vn_CurveTable
{
  public:
    virtual void *recordOf(void *object) const = 0; // null: the object has no such record
    // Updates what depends on the row's field, after it was written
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
    explicit vn_CurveRows(const vn_Param<Record> (&params)[N], void (*onWrite)(Record *) = nullptr)
        : afterWrite(onWrite)
    {
        addAll(params, 0);
    }

    // firstType: added to the types of the rows, for records of which an object has several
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
        if (afterWrite)
            afterWrite(static_cast<Record *>(record));
        else if (auto *notify = std::get_if<void (*)(Record *)>(&write))
            (*notify)(static_cast<Record *>(record));
    }

    void (*afterWrite)(Record *) = nullptr;
    Record *(*part)(Object *) = nullptr;
};
