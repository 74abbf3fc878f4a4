// Finds the objects of a list by their names. Models and sub-models count as one kind, and so do all lights; other
// kinds have no name here.

#include <cstring>

#include "core/database/chapters.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/system/thread.h"

// Both sides of a comparison pass through this, so a sun in the list matches a query for
// VN_GRAF_POINT: both become VN_GRAF_SPOT. The interest of a spotlight stays a kind of its own.
static VN_GrafType kindOf(VN_GrafType type)
{
    switch (type) {
    case VN_GRAF_SUBMODEL:
        return VN_GRAF_MODEL;
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
    case VN_GRAF_SUN:
        return VN_GRAF_SPOT;
    default:
        return type;
    }
}

static bool isOfKind(const __VN_GrafNode *node, VN_GrafType type)
{
    return type == VN_GRAF_ANY || kindOf(node->type) == kindOf(type);
}

// Returns 1 if the name is free and 0 if a node of a matching kind has it. A null name counts as
// free.
int graflistCheckUniqueName(VN_GrafList *list, const char *name, VN_GrafType type)
{
    if (!name)
        return 1;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        const VN_GrafType kind = kindOf(node->type);
        const bool isNamed = kind == VN_GRAF_MODEL || kind == VN_GRAF_CAMERA || kind == VN_GRAF_SPOT ||
                             kind == VN_GRAF_SPOT_INTEREST;
        const char *taken = isNamed && isOfKind(node, type) ? VN_grafnodeGetName(node) : nullptr;
        // Comparing the pointers first leaves out the node whose own name string was passed in, so
        // that an object doesn't clash with itself.
        if (taken && taken != name && strcmp(taken, name) == 0)
            return 0;
    }
    return 1;
}

// Returns the first match in list order. Cameras are left out, unlike in the check for unique
// names.
__VN_GrafNode *VN_grafnodeGetByName(VN_GrafList *list, const char *name, VN_GrafType type)
{
    if (!name)
        return nullptr;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        const VN_GrafType kind = kindOf(node->type);
        const bool isNamed = kind == VN_GRAF_MODEL || kind == VN_GRAF_SPOT || kind == VN_GRAF_SPOT_INTEREST;
        const char *own = isNamed && isOfKind(node, type) ? VN_grafnodeGetName(node) : nullptr;
        if (own && strcmp(own, name) == 0)
            return node;
    }
    return nullptr;
}

void *VN_itemGetByName(VN_GrafList *list, const char *name, VN_GrafType type)
{
    // The search below skips cameras, so they are answered here, whatever the name and the list.
    if (vn_kindOfNode(type) == VN_CHAP_CAMERAS)
        return VN_procData->camera;

    const __VN_GrafNode *node = VN_grafnodeGetByName(list, name, type);
    return node ? node->data : nullptr;
}

const char *VN_grafnodeTypeString(VN_GrafType kind)
{
    return vn_namesOfNode(kind).title;
}
