// Lists the elements of a scene by kinds

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/element_files.h"
#include "sceneapi/scene.h"
#include "sceneapi/types.h"

// Counts the elements of one kind in a scene and gives out handles to them. A macro makes the two
// public functions for a kind, and both end in the same walk over the kind's chapter, so the count
// fits a later listing as long as the scene doesn't change in between. The scene isn't made
// current for this: its dictionary is reached through the handle. A client asks for the number,
// makes room for as many handles and then fetches them.
static int report(int code, const char *function, const char *text)
{
    return VN_error(code, (std::string(function) + text).c_str());
}

// Fills at most `capacity` handles, and returns how many elements there are.
static int listElements(const QLN_Scene *scene, VN_ChapKind kind, int capacity, QLN_Elem *els)
{
    // The handle's index is used unchecked, so count() and fill() make sure beforehand that the
    // scene exists.
    VN_ElemDict *dict = VN_elemDicts[scene->dictIndex];
    const int chapter = scene->chapIds.id[kind];
    // Has to come before the walk, which reads hierLevel.
    qln_updateHierarchyInfo(dict, chapter);

    int result = 0;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
        const bool isOnlyFile = kind == VN_CHAP_EXPRESSIONS && elem->hierLevel == 0; // the file that holds all expressions
        if (isOnlyFile || !qln_elementValidateInterest(scene, chapter, elem->index))
            continue;
        // With room for two and three elements, two handles are written and 3 is returned. A
        // capacity of 0 writes none, so els may then be null.
        if (result < capacity)
            QLN_elemInit(&els[result], scene->dictIndex, chapter, elem->index, /*groupid=*/-1);
        ++result;
    }
    return result;
}

static int count(const QLN_Scene *scene, VN_ChapKind kind, int *nb, const char *function)
{
    if (!scene)
        return report(VN_ERR_BAD_ARGUMENT, function, "(): scn:");
    if (!nb)
        return report(VN_ERR_BAD_ARGUMENT, function, "(): nb:");
    // The list itself isn't needed. Getting one shows that the handle belongs to a scene.
    if (!qln_sceneGetUpdateList(scene))
        return report(QLN_ERR_SCENE, function, "(): Invalid Scene referenced");

    *nb = listElements(scene, kind, /*capacity=*/0, nullptr);

    return 0;
}

static int fill(const QLN_Scene *scene, VN_ChapKind kind, int nb, QLN_Elem *els, const char *function)
{
    if (!scene)
        return report(VN_ERR_BAD_ARGUMENT, function, "(): scn:");
    if (!els)
        return report(VN_ERR_BAD_ARGUMENT, function, "(): els:");
    if (!qln_sceneGetUpdateList(scene))
        return report(QLN_ERR_SCENE, function, "(): Invalid Scene referenced");

    // The handles are written before the numbers are compared. With nb 5 and three elements, the
    // first three are filled, the last two stay as they were, and the call gives QLN_ERR_COUNT.
    if (listElements(scene, kind, nb, els) != nb)
        return VN_error(QLN_ERR_COUNT, "Incorrect number of elements expected.");

    return 0;
}

// Kind becomes part of the function names and of the texts in their messages, so the two can't
// differ. LIST(Models, ...) gives QLN_sceneGetNbModels and QLN_sceneGetModels. A further kind
// needs a line below and two declarations in scene.h.
#define LIST(Kind, chapter)                                                                                  \
    int QLN_sceneGetNb##Kind(const QLN_Scene *scene, int *nb)                                                \
    {                                                                                                        \
        return count(scene, chapter, nb, "QLN_sceneGetNb" #Kind);                                            \
    }                                                                                                        \
    int QLN_sceneGet##Kind(const QLN_Scene *scene, int nb, QLN_Elem *els)                                    \
    {                                                                                                        \
        return fill(scene, chapter, nb, els, "QLN_sceneGet" #Kind);                                          \
    }

LIST(Models, VN_CHAP_MODELS)
LIST(Materials, VN_CHAP_MATERIALS)
LIST(Texture2D, VN_CHAP_TEXTURES2D)
LIST(Texture3D, VN_CHAP_TEXTURES3D)
LIST(Lights, VN_CHAP_LIGHTS)
LIST(Cameras, VN_CHAP_CAMERAS)
LIST(Waves, VN_CHAP_WAVES)
LIST(Clusters, VN_CHAP_CLUSTERS)
LIST(Expressions, VN_CHAP_EXPRESSIONS)
