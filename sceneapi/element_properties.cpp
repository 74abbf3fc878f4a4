// The names of an element, and its looks in the schematic: attributes with functions of their own

#include "core/anim/fcurve_types.h"
#include "core/system/latin.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"

// --- names

static int setName(const qln_Accessor &call, VN_FcurveType attribute, const char *name)
{
    // The converted string needs a variable of its own, because the attribute call gets a pointer
    // into it. Null is replaced by an empty string just for the conversion: the call below still
    // passes null on, so null and an empty name stay different requests.
    const std::string latin = VN_latinFromUtf8(name ? name : "");
    return qln_attributesSet<const char *>(call, {{attribute, name ? latin.c_str() : nullptr}});
}

int QLN_elementGetPrefixLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    // The braces build the qln_Accessor: the text that opens messages, the function that checks
    // the element, the scene and the handle. The length functions use the text of the matching
    // name function, so an error from here mentions QLN_elementGetPrefix().
    return qln_attributeLength({"QLN_elementGetPrefix(): ", qln_elementVerify, scene, el},
                               VN_FCV_ELEMENT_PREFIX, length, "prfxLength:");
}

int QLN_elementGetPrefix(const QLN_Scene *scene, const QLN_Elem *el, int size, char *prefix)
{
    // The size goes along with the buffer, so that the attribute code knows how much room the
    // caller has.
    return qln_attributeText({"QLN_elementGetPrefix(): ", qln_elementVerify, scene, el},
                             VN_FCV_ELEMENT_PREFIX, size, prefix, "prfx:");
}

int QLN_elementSetPrefix(const QLN_Scene *scene, const QLN_Elem *el, const char *prefix)
{
    // Goes through setName, as the text comes in as UTF-8 and the attribute takes Latin.
    return setName({"QLN_elementSetPrefix(): ", qln_elementVerify, scene, el}, VN_FCV_ELEMENT_PREFIX, prefix);
}

int QLN_elementGetNameLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    return qln_attributeLength({"QLN_elementGetName(): ", qln_elementVerify, scene, el}, VN_FCV_ELEMENT_NAME,
                               length, "nameLength:");
}

int QLN_elementGetName(const QLN_Scene *scene, const QLN_Elem *el, int size, char *name)
{
    return qln_attributeText({"QLN_elementGetName(): ", qln_elementVerify, scene, el}, VN_FCV_ELEMENT_NAME,
                             size, name, "name:");
}

int QLN_elementSetName(const QLN_Scene *scene, const QLN_Elem *el, const char *name)
{
    return setName({"QLN_elementSetName(): ", qln_elementVerify, scene, el}, VN_FCV_ELEMENT_NAME, name);
}

int QLN_elementGetRevision(const QLN_Scene *scene, const QLN_Elem *el, int *revision)
{
    // Each entry of the list joins an attribute, the pointer that receives its value and the label
    // of that argument for messages.
    return qln_attributesGet<int>({"QLN_elementGetRevision(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_ELEMENT_REVISION, revision, "rev:"}});
}

// --- its place

int QLN_elementGetChapter(const QLN_Scene *scene, const QLN_Elem *el, int *chapter)
{
    // The pointers are tested here because the branch for held curves doesn't go through
    // qln_attributesGet: it reads el and writes chapter directly.
    if (const int status = qln_refuseNull("QLN_elementGetChapter(): ",
                                          {{scene, "scene:"}, {el, "element:"}, {chapter, "chptyp:"}}))
        return status;
    // Ordinary elements take the same path as the other getters. A held curve is checked by
    // qln_fcurveVerify instead and gives the chapter from its handle.
    if (!qln_isHeldFcurve(el))
        return qln_attributesGet<int>({"QLN_elementGetChapter(): ", qln_elementVerify, scene, el},
                                      {{VN_FCV_CHAPTER, chapter, "chptyp:"}});

    return qln_inScene(scene, [&] {
        const int status = qln_fcurveVerify(scene, el);
        // Written only after the check has passed, so after an error the caller's variable keeps
        // its value.
        if (status == 0)
            *chapter = el->chapid;
        return status;
    });
}

int QLN_elementGetHierarchyLevel(const QLN_Scene *scene, const QLN_Elem *el, int *level)
{
    return qln_attributesGet<int>({"QLN_elementGetHierarchyLevel(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_HIERARCHY_LEVEL, level, "hierlv:"}});
}

int QLN_elementGetSelectionType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return qln_attributesGet<int>({"QLN_elementGetSelectionType(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_ELEMENT_SELECTION, type, "sel:"}});
}

// --- its looks

int QLN_elementGetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int *colour)
{
    return qln_attributesGet<int>({"QLN_elementGetWireColor(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_WIRE_COLOUR, colour, "wrcol:"}});
}

int QLN_elementSetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int colour)
{
    // Setters pass the value itself, so their entries have no label for a pointer. The number
    // isn't tested for its range here but handed on as given.
    return qln_attributesSet<int>({"QLN_elementSetWireColor(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_WIRE_COLOUR, colour}});
}

int QLN_elementGetWireType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return qln_attributesGet<int>({"QLN_elementGetWireType(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_WIRE_STATE, type, "wrtyp:"}});
}

int QLN_elementSetWireType(const QLN_Scene *scene, const QLN_Elem *el, int type)
{
    // Must name the same attribute as QLN_elementGetWireType, VN_FCV_WIRE_STATE, or a value that
    // was set couldn't be read back.
    return qln_attributesSet<int>({"QLN_elementSetWireType(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_WIRE_STATE, type}});
}

int QLN_elementGetSchematicPosition(const QLN_Scene *scene, const QLN_Elem *el, float *x, float *y)
{
    // Both coordinates are asked for in one call, so a single status covers the pair. The template
    // argument is float here, matching the pointers, where the other numeric getters use int.
    return qln_attributesGet<float>({"QLN_elementGetSchematicPosition(): ", qln_elementVerify, scene, el},
                                    {{VN_FCV_SCHEMATIC_X, x, "schpx:"}, {VN_FCV_SCHEMATIC_Y, y, "schpy:"}});
}

int QLN_elementGetSchematicCollapsed(const QLN_Scene *scene, const QLN_Elem *el, int *collapsed)
{
    return qln_attributesGet<int>({"QLN_elementGetSchematicCollapsed(): ", qln_elementVerify, scene, el},
                                  {{VN_FCV_SCHEMATIC_CLOSED, collapsed, "schcol:"}});
}
