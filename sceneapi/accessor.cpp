/*
 * Checks arguments for the attribute functions and moves single values between C++ variables and
 * attributes. Reading and writing go through a pair of templates, which pair a type number with
 * the matching member of the value union; the overloads only pick that pair by the type of their
 * last parameter. Reading uses qln_elementReadAttribute and expects the scene to be current
 * already, while writing goes through QLN_elementSetAttribute, which makes it current itself.
 * Functions for texts build on the string overload by way of qln_attributesGet. A status other
 * than 0 ends the work and is handed on to the caller.
 */
#include "sceneapi/accessor.h"

#include <string.h>

#include <cmath>
#include <string>

#include "core/database/elemdict.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/types.h"

int qln_refuseNull(const char *function, std::initializer_list<qln_Argument> arguments)
{
    // The order of the list decides which argument is reported when several are null. Both texts
    // are joined as they are: "QLN_cameraGetAspectRatio(): " and "cmaspr:" give
    // "QLN_cameraGetAspectRatio(): cmaspr:".
    for (const qln_Argument &argument : arguments)
        if (!argument.pointer)
            return VN_error(VN_ERR_BAD_ARGUMENT, (std::string(function) + argument.name).c_str());
    return 0;
}

int qln_refuseInfinite(const char *function, int64_t count, const float *numbers)
{
    // A count of zero or less passes without touching `numbers`.
    for (int64_t i = 0; i < count; ++i)
        if (!std::isfinite(numbers[i]))
            return VN_error(VN_ERR_BAD_ARGUMENT, (std::string(function) + "infinite").c_str());
    return 0;
}

int qln_refuseInfinite(const char *function, int64_t count, const QLN_DVector *vertices, VN_ModelType type)
{
    // Only NURBS geometry has weights. For other types v.w is ignored, so whatever the caller left
    // there can't cause an error.
    const bool hasWeights = type == VN_MODELTYPE_NURBS_CURVE || type == VN_MODELTYPE_NURBS_SURFACE;
    int status = 0;
    for (int64_t i = 0; i < count && !status; ++i) {
        const QLN_DVector &v = vertices[i];
        const double w = hasWeights ? v.w : 1;
        // The test is made after narrowing to float, so a double such as 1e300 is refused although
        // it is finite. The products with the weight are tested as well, because they can overflow
        // alone: x = 1e30 and w = 1e10 both fit in a float, but 1e40 doesn't.
        const float numbers[] = {float(v.x),     float(v.y),     float(v.z),    float(w),
                                 float(v.x * w), float(v.y * w), float(v.z * w)};
        status = qln_refuseInfinite(function, 7, numbers);
    }
    return status;
}

int qln_refuseInfinite(const char *function, int64_t count, const QLN_Vector *vectors)
{
    int status = 0;
    // Reads three floats starting at x, so the components of QLN_Vector must lie one after the
    // other without gaps.
    for (int64_t i = 0; i < count && !status; ++i)
        status = qln_refuseInfinite(function, 3, &vectors[i].x);
    return status;
}

int qln_kindVerify(const QLN_Scene *scene, const QLN_Elem *element, int verifyFlag, int chapter,
                   const char *complaint)
{
    // With the flag off, neither scene nor element is looked at, and 0 says nothing about them.
    if (!qln_verifyFlagGet(verifyFlag))
        return 0;
    if (const int status = qln_elementCheck(scene, element))
        return status;

    return element->chapid == chapter ? 0 : VN_error(QLN_ERR_ELEMENT_KIND, complaint);
}

int qln_elementOfKind(const QLN_Scene *scene, const QLN_Elem *element, VN_ChapKind kind,
                      const char *complaint, __VN_Elem **elem)
{
    if (const int status = qln_elementCheck(scene, element))
        return status;
    // Chapter numbers are looked up per scene, so `kind` has to be translated through the scene's
    // table before it can be compared with the handle.
    if (element->chapid != scene->chapIds.id[kind])
        return VN_error(QLN_ERR_ELEMENT_KIND, complaint);
    if (const int status = QLN_elemQLN2VANT(element, elem))
        return status;

    // The handle can still lead to a record that is marked as deleted or has no data, so both are
    // tested before the caller may use it.
    return (*elem)->data && (*elem)->deleteState == VN_ELEM_LIVE ? 0 : VN_error(VN_ERR_ELEMENT, complaint);
}

// ---- One attribute

using Members = decltype(QLN_AttributeValue::value);

// `type` and `member` must belong together: the conversion changes the attribute in place to
// `type`, and only then does `member` hold a valid value. `*value` is written only on success.
template <class Value>
static int read(const QLN_Scene *scene, const QLN_Elem *element, int track, int type, Value Members::*member,
                Value *value)
{
    // The zeros matter, since qln_elementReadAttribute takes value.i as input, namely the
    // coordinate system that is asked for.
    QLN_AttributeValue attribute = {};
    if (const int status = qln_elementReadAttribute(scene, element, track, &attribute))
        return status;
    if (const int status = QLN_attributeValueConvert(type, &attribute))
        return status;
    *value = attribute.value.*member;

    return 0;
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, float *value)
{
    return read(scene, element, track, QLN_TYPE_FLOAT, &Members::f, value);
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t *value)
{
    return read(scene, element, track, QLN_TYPE_INTEGER, &Members::i, value);
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t *value)
{
    return read(scene, element, track, QLN_TYPE_BOOLEAN, &Members::h, value);
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, const char **value)
{
    return read(scene, element, track, QLN_TYPE_STRING, &Members::s, value);
}

// Counterpart of read(). VN_ERR_WARNING from QLN_elementSetAttribute is passed on unchanged,
// because qln_attributesSet treats it as a value that was written after conversion.
template <class Value>
static int write(const QLN_Scene *scene, const QLN_Elem *element, int track, int type, Value Members::*member,
                 Value value)
{
    QLN_AttributeValue attribute = {type, {}};
    attribute.value.*member = value;
    return QLN_elementSetAttribute(scene, element, track, &attribute);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, float value)
{
    return write(scene, element, track, QLN_TYPE_FLOAT, &Members::f, value);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t value)
{
    return write(scene, element, track, QLN_TYPE_INTEGER, &Members::i, value);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t value)
{
    return write(scene, element, track, QLN_TYPE_BOOLEAN, &Members::h, value);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, const char *value)
{
    return write(scene, element, track, QLN_TYPE_STRING, &Members::s, value);
}

// ---- Texts

static int getText(const qln_Accessor &call, int track, const void *receiver, const char *name,
                   const char **text)
{
    // The caller's receiver is tested here because qln_attributesGet is given the address of a
    // local pointer instead, which is never null and would hide a missing receiver.
    if (const int status = qln_refuseNull(
            call.function, {{call.scene, "scene:"}, {call.element, "element:"}, {receiver, name}}))
        return status;
    return qln_attributesGet<const char *>(call, {{track, text, name}});
}

int qln_attributeLength(const qln_Accessor &call, int track, int *length, const char *name)
{
    const char *text = nullptr;
    const int status = getText(call, track, length, name, &text);
    // A null text counts as empty. The terminating zero isn't counted, so "abc" gives 3. After an
    // error `*length` keeps its old value.
    if (status == 0)
        *length = text ? int(strlen(text)) : 0;
    return status;
}

int qln_attributeText(const qln_Accessor &call, int track, int size, char *buffer, const char *name)
{
    const char *text = nullptr;
    if (const int status = getText(call, track, buffer, name, &text))
        return status;

    if (qln_copyIfItFits(text, size, buffer))
        return 0;
    return VN_error(VN_ERR_ERROR, (std::string(call.function) + "Output buffer size is too small").c_str());
}
