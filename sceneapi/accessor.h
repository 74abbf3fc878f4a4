#pragma once

#include <stdint.h>

#include <initializer_list>

#include "core/database/chapters.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"

// Functions that read, write or animate attributes of an element work through these. Each kind of element has hundreds
// of them, and they differ in little more than the numbers of the attributes:
//
//     int QLN_cameraGetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float *aspect)
//     {
//         return qln_attributesGet<float>(
//             {"QLN_cameraGetAspectRatio(): ", qln_cameraVerify, scene, element},
//             {{VN_FCV_CAMERA_ASPECT, aspect, "cmaspr:"}});
//     }
//
// A vector is three attributes in one call, one for each component. If a component fails, those before it are already
// written.

struct QLN_DVector;
struct QLN_Vector;

struct qln_Argument {
    const void *pointer;
    const char *name;
};

// Returns VN_ERR_BAD_ARGUMENT and prints both texts of the first argument that is null, else returns 0
int qln_refuseNull(const char *function, std::initializer_list<qln_Argument> arguments);

// Returns VN_ERR_BAD_ARGUMENT if a number is infinite or NaN, else 0. Weights are checked if the type of geometry has
// them
int qln_refuseInfinite(const char *function, int64_t count, const float *numbers);
int qln_refuseInfinite(const char *function, int64_t count, const QLN_DVector *vertices,
                       VN_ModelType type = VN_MODELTYPE_NULL);
int qln_refuseInfinite(const char *function, int64_t count, const QLN_Vector *vectors);

// Returns QLN_ERR_ELEMENT_KIND with `complaint` if checks are on for this kind and the element is in another chapter
int qln_kindVerify(const QLN_Scene *scene, const QLN_Elem *element, int verifyFlag, int chapter,
                   const char *complaint);

// The record of a live element of a kind. The kind is checked even while checks are off, since the caller works on
// the record itself. QLN_ERR_OTHER_SCENE: an element of another scene, QLN_ERR_ELEMENT_KIND with `complaint`: another
// kind, VN_ERR_ELEMENT: deleted or without record
int qln_elementOfKind(const QLN_Scene *scene, const QLN_Elem *element, VN_ChapKind kind,
                      const char *complaint, __VN_Elem **elem);

struct qln_Accessor {
    const char *function; // its name in messages, such as "QLN_chainGetType(): "
    int (*verify)(const QLN_Scene *, const QLN_Elem *);
    const QLN_Scene *scene;
    const QLN_Elem *element;
};

template <class Value>
struct qln_AttributeTarget {
    int track;
    Value *value;
    const char *name;
};

template <class Value>
struct qln_AttributeSource {
    int track;
    Value value;
};

// One attribute of an element, with its scene current
int qln_elementReadAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track,
                             QLN_AttributeValue *value);

// The same, converted to the type of `value`. A text is borrowed and may be null
int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, float *value);
int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t *value);
int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t *value);
int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, const char **value);

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, float value);
int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t value);
int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t value);
int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, const char *value);

// Calls work(track, value) for each component until one fails
template <class Value, class Work>
int qln_eachAttribute(const qln_Accessor &call, std::initializer_list<qln_AttributeTarget<Value>> components,
                      Work work)
{
    if (const int status =
            qln_refuseNull(call.function, {{call.scene, "scene:"}, {call.element, "element:"}}))
        return status;
    for (const auto &component : components)
        if (const int status = qln_refuseNull(call.function, {{component.value, component.name}}))
            return status;

    return qln_inScene(call.scene, [&] {
        int status = call.verify(call.scene, call.element);
        for (const auto &component : components)
            if (status == 0)
                status = work(component.track, component.value);
        return status;
    });
}

template <class Value>
int qln_attributesGet(const qln_Accessor &call, std::initializer_list<qln_AttributeTarget<Value>> components)
{
    return qln_eachAttribute(call, components, [&](int track, Value *value) {
        return qln_attributeRead(call.scene, call.element, track, value);
    });
}

// `fcurveOf` is QLN_fcurveCreate or QLN_fcurveGet
inline int qln_attributesFcurves(const qln_Accessor &call,
                                 int (*fcurveOf)(const QLN_Scene *, const QLN_Elem *, int, QLN_Elem *),
                                 std::initializer_list<qln_AttributeTarget<QLN_Elem>> components)
{
    return qln_eachAttribute(call, components, [&](int track, QLN_Elem *fcurve) {
        return fcurveOf(call.scene, call.element, track, fcurve);
    });
}

// VN_ERR_WARNING: all values are written, but at least one had to be converted
template <class Value>
int qln_attributesSet(const qln_Accessor &call, std::initializer_list<qln_AttributeSource<Value>> components)
{
    if (const int status =
            qln_refuseNull(call.function, {{call.scene, "scene:"}, {call.element, "element:"}}))
        return status;

    return qln_inScene(call.scene, [&] {
        if (const int status = call.verify(call.scene, call.element))
            return status;

        int converted = 0;
        for (const auto &component : components) {
            const int status = qln_attributeWrite(call.scene, call.element, component.track, component.value);
            if (status == VN_ERR_WARNING)
                converted = status;
            else if (status)
                return status;
        }
        return converted;
    });
}

// The length of a text, and its copy in the caller's buffer. VN_ERR_ERROR: the text doesn't fit, and the buffer stays
// as it is
int qln_attributeLength(const qln_Accessor &call, int track, int *length, const char *name);
int qln_attributeText(const qln_Accessor &call, int track, int size, char *buffer, const char *name);

// Calls work(element's record) for a handle, with the scene made current.
template <class Work>
int qln_withElement(const QLN_Scene *scene, const QLN_Elem *element, Work work)
{
    return qln_inScene(scene, [&] {
        if (const int status = qln_elementVerify(scene, element))
            return status;

        __VN_Elem *elem;
        const int status = QLN_elemQLN2VANT(element, &elem);
        return status ? status : work(elem);
    });
}
