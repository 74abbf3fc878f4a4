// The name and prefix of a scene, which are those of the element of its description

#include <string.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/in_scene.h"

using Text = char *VN_DbListNode::*;

// Of the current scene; null if it has none
static const char *nameField(Text text)
{
    // The answer depends on which scene is current, so the functions here call this only from
    // inside qln_inScene.
    const __VN_Elem *scene = VN_edGetElemFromScene(nullptr);
    // The member pointer picks the field, so the same null checks serve both the prefix and the
    // name.
    return scene && scene->listNode ? scene->listNode->*text : nullptr;
}

static int getLength(const QLN_Scene *scene, Text text, int *length)
{
    // The lambda copies the pointer, not the number behind it, so the assignment reaches the
    // caller's variable. A missing element or field counts as length 0 and is still a success.
    // strlen leaves out the terminating null: "Hero" gives 4, and a buffer for it needs 5 bytes.
    return qln_inScene(scene, [=] {
        const char *field = nameField(text);
        *length = field ? int(strlen(field)) : 0;
        return 0;
    });
}

static int getText(const QLN_Scene *scene, Text text, int size, char *out, const char *tooSmall)
{
    // nameField has to run inside the lambda: evaluated as an argument outside, it would read the
    // scene that was current before the switch.
    return qln_inScene(scene, [=] { return qln_copyTextOrClear(nameField(text), size, out, tooSmall); });
}

// A null prefix or name stays as it is
static int rename(const QLN_Scene *scene, const char *prefix, const char *name, const char *refusal)
{
    // Both setters end here, each passing null for the half that it leaves alone. The new texts
    // are local strings, so their c_str() pointers hold only until the lambda returns.
    return qln_inScene(scene, [=] {
        __VN_Elem *elem = VN_edGetElemFromScene(nullptr);
        const int chapter = scene->chapIds.id[VN_CHAP_SCENES];
        // A std::string must not be built from a null pointer, hence the "" in its place. Whether
        // a half changes is decided below by the pointer and not by the converted text, so an
        // empty prefix still counts as a new one.
        const std::string newPrefix = VN_latinFromUtf8(prefix ? prefix : ""),
                          newName = VN_latinFromUtf8(name ? name : "");
        // The dictionary takes prefix and name together, so the half that stays is read back from
        // the element. The test of elem comes first because those arguments dereference it.
        const bool isRenamed =
            elem && VN_elemdictChangeName(vn_currentDict(), chapter, elem,
                                          prefix ? newPrefix.c_str() : elem->listNode->prefix,
                                          name ? newName.c_str() : elem->listNode->name);
        // The caller's refusal text is reported both when the change is turned down and when the
        // scene has no element.
        return isRenamed ? 0 : VN_error(VN_ERR_ERROR, refusal);
    });
}

int QLN_sceneGetPrefixLength(const QLN_Scene *scene, int *length)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetPrefixLength()scn:");
    if (!length)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetPrefixLength()lengthPrefix:");

    return getLength(scene, &VN_DbListNode::prefix, length);
}

int QLN_sceneGetPrefix(const QLN_Scene *scene, int size, char *prefix)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetPrefix()scn:");
    if (!prefix)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetPrefix()prefix:");

    return getText(scene, &VN_DbListNode::prefix, size, prefix,
                   "Buffer is too small for the scene Prefix.\n");
}

int QLN_sceneSetPrefix(const QLN_Scene *scene, const char *prefix)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetPrefix()scn:");
    if (!prefix)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetPrefix()prefix:");

    // An empty prefix is passed on, whereas QLN_sceneSetName turns an empty name away before it
    // gets here.
    return rename(scene, prefix, nullptr, "Given prefix is already in use.");
}

int QLN_sceneGetNameLength(const QLN_Scene *scene, int *length)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetNameLength()scn:");
    if (!length)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetNameLength()lengthName:");

    return getLength(scene, &VN_DbListNode::name, length);
}

int QLN_sceneGetName(const QLN_Scene *scene, int size, char *name)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetName()scn:");
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetName()name:");

    return getText(scene, &VN_DbListNode::name, size, name, "Buffer is too small for the scene Name.\n");
}

int QLN_sceneSetName(const QLN_Scene *scene, const char *name)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetName()scn:");
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetName()name:");
    if (!*name)
        return VN_error(VN_ERR_ERROR, "Empty name is invalid.");

    return rename(scene, nullptr, name, "Given name is already in use.");
}
