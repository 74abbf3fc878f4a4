// What an element is called and how the schematic shows it: attributes that have functions of their own

#include <string.h>

#include <string>

#include "core/system/errors.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/element.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/types.h"

namespace
{
enum Track {
    CHAPTER = 260,
    PREFIX,
    NAME,
    REVISION,
    SELECTION_TYPE = 265,
    HIERARCHY_LEVEL,
    WIRE_COLOUR,
    WIRE_TYPE,
    SCHEMATIC_X,
    SCHEMATIC_Y,
    SCHEMATIC_COLLAPSED
};
}

static int missing(const char *function, const char *argument)
{
    return VN_error(VN_ERR_BAD_ARGUMENT, (std::string(function) + "(): " + argument + ":").c_str());
}

static int checkHandles(const QLN_Scene *scene, const QLN_Elem *el, const char *function)
{
    if (!scene)
        return missing(function, "scene");
    return el ? 0 : missing(function, "element");
}

// --- reading

static int read(const QLN_Scene *scene, const QLN_Elem *el, int track, int type, QLN_AttributeValue *value)
{
    if (const int status = QLN_elementGetAttribute(scene, el, track, value))
        return status;
    return QLN_attributeValueConvert(type, value);
}

// Hands the value of an element's attribute to `take`, converted to that type.
template <class Take>
static int withValue(const QLN_Scene *scene, const QLN_Elem *el, int track, int type, Take take)
{
    return qln_inScene(scene, [&] {
        if (const int status = qln_elementVerify(scene, el))
            return status;

        QLN_AttributeValue value;
        const int status = read(scene, el, track, type, &value);
        return status ? status : take(value);
    });
}

static int getInt(const QLN_Scene *scene, const QLN_Elem *el, int track, int *out, const char *function,
                  const char *argument)
{
    if (const int status = checkHandles(scene, el, function))
        return status;
    if (!out)
        return missing(function, argument);

    return withValue(scene, el, track, QLN_TYPE_INTEGER, [&](const QLN_AttributeValue &value) {
        *out = value.value.i;
        return 0;
    });
}

static int getLength(const QLN_Scene *scene, const QLN_Elem *el, int track, int *out, const char *function,
                     const char *argument)
{
    if (const int status = checkHandles(scene, el, function))
        return status;
    if (!out)
        return missing(function, argument);

    return withValue(scene, el, track, QLN_TYPE_STRING, [&](const QLN_AttributeValue &value) {
        *out = value.value.s ? int(strlen(value.value.s)) : 0;
        return 0;
    });
}

static int getText(const QLN_Scene *scene, const QLN_Elem *el, int track, int size, char *out,
                   const char *function, const char *argument, const char *tooSmall)
{
    if (const int status = checkHandles(scene, el, function))
        return status;
    if (!out)
        return missing(function, argument);

    return withValue(scene, el, track, QLN_TYPE_STRING, [&](const QLN_AttributeValue &value) {
        return qln_copyText(value.value.s, size, out, tooSmall);
    });
}

int QLN_elementGetPrefixLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    return getLength(scene, el, PREFIX, length, "QLN_elementGetPrefix", "prfxLength");
}

int QLN_elementGetPrefix(const QLN_Scene *scene, const QLN_Elem *el, int size, char *prefix)
{
    return getText(scene, el, PREFIX, size, prefix, "QLN_elementGetPrefix", "prfx",
                   "QLN_elementGetPrefix(): Output buffer size is too small");
}

int QLN_elementGetNameLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    return getLength(scene, el, NAME, length, "QLN_elementGetName", "nameLength");
}

int QLN_elementGetName(const QLN_Scene *scene, const QLN_Elem *el, int size, char *name)
{
    return getText(scene, el, NAME, size, name, "QLN_elementGetName", "name",
                   "QLN_elementGetName(): Output buffer size is too small");
}

int QLN_elementGetRevision(const QLN_Scene *scene, const QLN_Elem *el, int *revision)
{
    return getInt(scene, el, REVISION, revision, "QLN_elementGetRevision", "rev");
}

int QLN_elementGetSelectionType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return getInt(scene, el, SELECTION_TYPE, type, "QLN_elementGetSelectionType", "sel");
}

int QLN_elementGetHierarchyLevel(const QLN_Scene *scene, const QLN_Elem *el, int *level)
{
    return getInt(scene, el, HIERARCHY_LEVEL, level, "QLN_elementGetHierarchyLevel", "hierlv");
}

int QLN_elementGetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int *colour)
{
    return getInt(scene, el, WIRE_COLOUR, colour, "QLN_elementGetWireColor", "wrcol");
}

int QLN_elementGetWireType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return getInt(scene, el, WIRE_TYPE, type, "QLN_elementGetWireType", "wrtyp");
}

int QLN_elementGetSchematicCollapsed(const QLN_Scene *scene, const QLN_Elem *el, int *collapsed)
{
    return getInt(scene, el, SCHEMATIC_COLLAPSED, collapsed, "QLN_elementGetSchematicCollapsed", "schcol");
}

int QLN_elementGetSchematicPosition(const QLN_Scene *scene, const QLN_Elem *el, float *x, float *y)
{
    if (const int status = checkHandles(scene, el, "QLN_elementGetSchematicPosition"))
        return status;
    if (!x)
        return missing("QLN_elementGetSchematicPosition", "schpx");
    if (!y)
        return missing("QLN_elementGetSchematicPosition", "schpy");

    return withValue(scene, el, SCHEMATIC_X, QLN_TYPE_FLOAT, [&](QLN_AttributeValue &value) {
        *x = value.value.f;
        const int status = read(scene, el, SCHEMATIC_Y, QLN_TYPE_FLOAT, &value);
        if (status == 0)
            *y = value.value.f;
        return status;
    });
}

int QLN_elementGetChapter(const QLN_Scene *scene, const QLN_Elem *el, int *chapter)
{
    if (el && el->chapid >= 200 && el->chapid <= 209 && scene && chapter)
        return qln_inScene(scene, [&] {
            const int status = qln_fcurveVerify(scene, el);
            if (status == 0)
                *chapter = el->chapid;
            return status;
        });

    return getInt(scene, el, CHAPTER, chapter, "QLN_elementGetChapter", "chptyp");
}

// --- writing

static int set(const QLN_Scene *scene, const QLN_Elem *el, int track, const QLN_AttributeValue &value,
               const char *function)
{
    if (const int status = checkHandles(scene, el, function))
        return status;

    return qln_inScene(scene, [&] {
        const int status = qln_elementVerify(scene, el);
        return status ? status : QLN_elementSetAttribute(scene, el, track, &value);
    });
}

static QLN_AttributeValue textValue(const char *text)
{
    QLN_AttributeValue value = {QLN_TYPE_STRING, {}};
    value.value.s = text;
    return value;
}

static QLN_AttributeValue intValue(int number)
{
    QLN_AttributeValue value = {QLN_TYPE_INTEGER, {}};
    value.value.i = number;
    return value;
}

int QLN_elementSetPrefix(const QLN_Scene *scene, const QLN_Elem *el, const char *prefix)
{
    return set(scene, el, PREFIX, textValue(prefix), "QLN_elementSetPrefix");
}

int QLN_elementSetName(const QLN_Scene *scene, const QLN_Elem *el, const char *name)
{
    return set(scene, el, NAME, textValue(name), "QLN_elementSetName");
}

int QLN_elementSetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int colour)
{
    return set(scene, el, WIRE_COLOUR, intValue(colour), "QLN_elementSetWireColor");
}

int QLN_elementSetWireType(const QLN_Scene *scene, const QLN_Elem *el, int type)
{
    return set(scene, el, WIRE_TYPE, intValue(type), "QLN_elementSetWireType");
}
