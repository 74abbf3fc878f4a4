#include "sceneapi/accessor.h"

#include <string>

#include "sceneapi/types.h"

int qln_refuseNull(const char *function, std::initializer_list<qln_Argument> arguments)
{
    for (const qln_Argument &argument : arguments)
        if (!argument.pointer)
            return VN_error(VN_ERR_BAD_ARGUMENT, (std::string(function) + argument.name).c_str());
    return 0;
}

int qln_kindVerify(const QLN_Scene *scene, const QLN_Elem *element, int bit, int chapter,
                   const char *complaint)
{
    if (!qln_verifyFlagGet(bit))
        return 0;
    if (const int status = qln_elementCheck(scene, element))
        return status;

    return element->chapid == chapter ? 0 : VN_error(QLN_ERR_ELEMENT_KIND, complaint);
}

// --- one attribute

static int read(const QLN_Scene *scene, const QLN_Elem *element, int track, int type,
                QLN_AttributeValue *value)
{
    if (const int status = QLN_elementGetAttribute(scene, element, track, value))
        return status;
    return QLN_attributeValueConvert(type, value);
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, float *value)
{
    QLN_AttributeValue attribute = {};
    const int status = read(scene, element, track, QLN_TYPE_FLOAT, &attribute);
    if (status == 0)
        *value = attribute.value.f;
    return status;
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t *value)
{
    QLN_AttributeValue attribute = {};
    const int status = read(scene, element, track, QLN_TYPE_INTEGER, &attribute);
    if (status == 0)
        *value = attribute.value.i;
    return status;
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t *value)
{
    QLN_AttributeValue attribute = {};
    const int status = read(scene, element, track, QLN_TYPE_BOOLEAN, &attribute);
    if (status == 0)
        *value = attribute.value.h;
    return status;
}

int qln_attributeRead(const QLN_Scene *scene, const QLN_Elem *element, int track, const char **value)
{
    QLN_AttributeValue attribute = {};
    const int status = read(scene, element, track, QLN_TYPE_STRING, &attribute);
    if (status == 0)
        *value = attribute.value.s;
    return status;
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, float value)
{
    QLN_AttributeValue attribute = {QLN_TYPE_FLOAT, {}};
    attribute.value.f = value;
    return QLN_elementSetAttribute(scene, element, track, &attribute);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int32_t value)
{
    QLN_AttributeValue attribute = {QLN_TYPE_INTEGER, {}};
    attribute.value.i = value;
    return QLN_elementSetAttribute(scene, element, track, &attribute);
}

int qln_attributeWrite(const QLN_Scene *scene, const QLN_Elem *element, int track, int16_t value)
{
    QLN_AttributeValue attribute = {QLN_TYPE_BOOLEAN, {}};
    attribute.value.h = value;
    return QLN_elementSetAttribute(scene, element, track, &attribute);
}

// --- curves

int qln_attributesFcurves(const qln_Accessor &call,
                          int (*work)(const QLN_Scene *, const QLN_Elem *, int, QLN_Elem *),
                          std::initializer_list<qln_AttributeTarget<QLN_Elem>> components)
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
                status = work(call.scene, call.element, component.track, component.value);
        return status;
    });
}
