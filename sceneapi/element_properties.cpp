// What an element is called and how the schematic shows it: attributes that have functions of their own

#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"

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

// --- names

int QLN_elementGetPrefixLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    return qln_attributeLength({"QLN_elementGetPrefix(): ", qln_elementVerify, scene, el}, PREFIX, length,
                               "prfxLength:");
}

int QLN_elementGetPrefix(const QLN_Scene *scene, const QLN_Elem *el, int size, char *prefix)
{
    return qln_attributeText({"QLN_elementGetPrefix(): ", qln_elementVerify, scene, el}, PREFIX, size, prefix,
                             "prfx:");
}

int QLN_elementSetPrefix(const QLN_Scene *scene, const QLN_Elem *el, const char *prefix)
{
    return qln_attributesSet<const char *>({"QLN_elementSetPrefix(): ", qln_elementVerify, scene, el},
                                           {{PREFIX, prefix}});
}

int QLN_elementGetNameLength(const QLN_Scene *scene, const QLN_Elem *el, int *length)
{
    return qln_attributeLength({"QLN_elementGetName(): ", qln_elementVerify, scene, el}, NAME, length,
                               "nameLength:");
}

int QLN_elementGetName(const QLN_Scene *scene, const QLN_Elem *el, int size, char *name)
{
    return qln_attributeText({"QLN_elementGetName(): ", qln_elementVerify, scene, el}, NAME, size, name,
                             "name:");
}

int QLN_elementSetName(const QLN_Scene *scene, const QLN_Elem *el, const char *name)
{
    return qln_attributesSet<const char *>({"QLN_elementSetName(): ", qln_elementVerify, scene, el},
                                           {{NAME, name}});
}

int QLN_elementGetRevision(const QLN_Scene *scene, const QLN_Elem *el, int *revision)
{
    return qln_attributesGet<int>({"QLN_elementGetRevision(): ", qln_elementVerify, scene, el},
                                  {{REVISION, revision, "rev:"}});
}

// --- its place

int QLN_elementGetChapter(const QLN_Scene *scene, const QLN_Elem *el, int *chapter)
{
    if (const int status = qln_refuseNull("QLN_elementGetChapter(): ",
                                          {{scene, "scene:"}, {el, "element:"}, {chapter, "chptyp:"}}))
        return status;
    if (!qln_isHeldFcurve(el))
        return qln_attributesGet<int>({"QLN_elementGetChapter(): ", qln_elementVerify, scene, el},
                                      {{CHAPTER, chapter, "chptyp:"}});

    return qln_inScene(scene, [&] {
        const int status = qln_fcurveVerify(scene, el);
        if (status == 0)
            *chapter = el->chapid;
        return status;
    });
}

int QLN_elementGetHierarchyLevel(const QLN_Scene *scene, const QLN_Elem *el, int *level)
{
    return qln_attributesGet<int>({"QLN_elementGetHierarchyLevel(): ", qln_elementVerify, scene, el},
                                  {{HIERARCHY_LEVEL, level, "hierlv:"}});
}

int QLN_elementGetSelectionType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return qln_attributesGet<int>({"QLN_elementGetSelectionType(): ", qln_elementVerify, scene, el},
                                  {{SELECTION_TYPE, type, "sel:"}});
}

// --- its looks

int QLN_elementGetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int *colour)
{
    return qln_attributesGet<int>({"QLN_elementGetWireColor(): ", qln_elementVerify, scene, el},
                                  {{WIRE_COLOUR, colour, "wrcol:"}});
}

int QLN_elementSetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int colour)
{
    return qln_attributesSet<int>({"QLN_elementSetWireColor(): ", qln_elementVerify, scene, el},
                                  {{WIRE_COLOUR, colour}});
}

int QLN_elementGetWireType(const QLN_Scene *scene, const QLN_Elem *el, int *type)
{
    return qln_attributesGet<int>({"QLN_elementGetWireType(): ", qln_elementVerify, scene, el},
                                  {{WIRE_TYPE, type, "wrtyp:"}});
}

int QLN_elementSetWireType(const QLN_Scene *scene, const QLN_Elem *el, int type)
{
    return qln_attributesSet<int>({"QLN_elementSetWireType(): ", qln_elementVerify, scene, el},
                                  {{WIRE_TYPE, type}});
}

int QLN_elementGetSchematicPosition(const QLN_Scene *scene, const QLN_Elem *el, float *x, float *y)
{
    return qln_attributesGet<float>({"QLN_elementGetSchematicPosition(): ", qln_elementVerify, scene, el},
                                    {{SCHEMATIC_X, x, "schpx:"}, {SCHEMATIC_Y, y, "schpy:"}});
}

int QLN_elementGetSchematicCollapsed(const QLN_Scene *scene, const QLN_Elem *el, int *collapsed)
{
    return qln_attributesGet<int>({"QLN_elementGetSchematicCollapsed(): ", qln_elementVerify, scene, el},
                                  {{SCHEMATIC_COLLAPSED, collapsed, "schcol:"}});
}
