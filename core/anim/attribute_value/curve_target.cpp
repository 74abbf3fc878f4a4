/*
 * Maps f-curve types to the record fields that curves write, and tells which of them users can
 * animate. The vn_CurveRows objects enter their rows through vn_CurveTable::add while the program
 * starts. Later, vn_curveTarget leads from a relation and a curve's type through the attribute
 * dictionary to one of these entries, with indexOf caching the search. vn_valueForCurve goes the
 * other way and gives a field in the curve's unit.
 */
#include "core/anim/attribute_value/curve_target.h"

#include <algorithm>
#include <atomic>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/system/check.h"

// By f-curve type. Tables of all sources are added while the program starts, so this must be initialized at compile
// time.
static constinit vn_CurveTarget targets[VN_FCV_CUSTOM_VALUE] = {};
static constinit int16_t inOrder[VN_FCV_CUSTOM_VALUE] = {}; // types with a target, in the order of their rows
static constinit int nbTargets = 0;

static uint32_t sizeOf(vn_FieldType type)
{
    switch (type) {
    case vn_FieldType::Int16:
        return 2;
    case vn_FieldType::Float:
    case vn_FieldType::Int32:
        return 4;
    default:
        return 8;
    }
}

// If two records have the same parameter, the first one gets the curves.
void vn_CurveTable::add(int type, const void *row, vn_Field field, vn_ParamForm form,
                        vn_CurveForm curve) const
{
    if (field.type == vn_FieldType::Text)
        return;

    for (int8_t i = 0; i < field.count; ++i) {
        // A float field with 3 components at offset 16 gives the offsets 16, 20 and 24, for type,
        // type + 1 and type + 2. All of these types must be below VN_FCV_CUSTOM_VALUE.
        const vn_Field component = {field.offset + i * sizeOf(field.type), field.type, 1};
        // A curve form that clamps excludes the conversion, because vn_valueInRecord does one or
        // the other.
        const bool degrees = form == VN_FORM_DEGREES && curve == VN_CURVE_AS_SET;
        if (targets[type + i].table)
            continue;
        targets[type + i] = {this, row, component, curve, degrees, i};
        inOrder[nbTargets++] = int16_t(type + i);
    }
}

// Caches the places of types in the attribute dictionary, since a sort looks them up for each curve of the scene.
static int indexOf(int fcvType)
{
    static std::atomic<int> indexes[VN_FCV_CUSTOM_VALUE];
    if (fcvType < 0 || fcvType >= VN_FCV_CUSTOM_VALUE)
        return -1;

    int index = indexes[fcvType].load(std::memory_order_relaxed);
    // Checks the cached place before using it, so the initial 0 needs no special mark, and threads
    // that meet here at worst repeat the search. A type that isn't found is stored as 0 and
    // searched again next time.
    if (index >= VN_ATD.nbFcvs || VN_ATD.fcvIndex[index].id != fcvType) {
        index = VN_attdictFindFcurve(&VN_ATD, fcvType);
        indexes[fcvType].store(std::max(index, 0), std::memory_order_relaxed);
    }
    return index;
}

float vn_valueForCurve(const vn_CurveTarget &target, const void *record)
{
    VN_CHECK(vn_hasUsersValues(vn_currentDict(), record));
    const double value = vn_fieldNumber(record, target.field, /*index=*/0);
    return float(target.degrees ? value * 57.29577951308232 : value);
}

static const VN_Attribute *attributeOf(int fcvType, int *component)
{
    const int index = indexOf(fcvType);
    if (index < 0)
        return nullptr;

    *component = VN_ATD.fcvIndex[index].position;
    return &VN_ATD.attribs[VN_ATD.fcvIndex[index].attrib];
}

const vn_CurveTarget *vn_curveTarget(int relation, int fcvType)
{
    int component, unused;
    const VN_Attribute *attribute = attributeOf(fcvType, &component);
    // The curve was made for another attribute, so the relation's attribute replaces its own and
    // just the component is kept. For example, component 2 of one colour becomes component 2 of
    // the other. An attribute with a single component takes any curve as component 0.
    if (attribute && attribute->id != relation) {
        attribute = attributeOf(VN_relGetFcvType(relation), &unused);
        if (attribute && attribute->nbFcvs == 1)
            component = 0;
    }
    if (!attribute || !(attribute->access & VN_ACCESS_ANIMATE) || component >= attribute->nbFcvs)
        return nullptr;

    const int type = attribute->fcvIds[component];
    return type >= 0 && type < VN_FCV_CUSTOM_VALUE && targets[type].table ? &targets[type] : nullptr;
}

bool vn_userAnimates(const VN_Attribute &attribute, VN_ChapKind chapter)
{
    constexpr int byTheUser = VN_ACCESS_WRITE | VN_ACCESS_ANIMATE;
    // Both rights are needed, so the masked bits are compared with the whole mask.
    return attribute.kind == VN_ATTRIB_OF_ELEMENT && attribute.owner == VN_cid.id[chapter] &&
           (attribute.access & byTheUser) == byTheUser;
}

std::vector<int> vn_curveTypesOf(VN_ChapKind chapter)
{
    std::vector<int> types;
    for (int i = 0, component; i < nbTargets; ++i) {
        const VN_Attribute *attribute = attributeOf(inOrder[i], &component);
        if (attribute && vn_userAnimates(*attribute, chapter))
            types.push_back(inOrder[i]);
    }
    return types;
}

float vn_curveLimited(vn_CurveForm form, float value)
{
    switch (form) {
    case VN_CURVE_FROM_0:
        return std::max(value, 0.0f);
    case VN_CURVE_0_TO_1:
        return std::clamp(value, 0.0f, 1.0f);
    case VN_CURVE_FROM_MINUS_1:
        return std::max(value, -1.0f);
    default:
        return value;
    }
}
