#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;

// Finds the users of materials and textures. Relations lead from the user to the material or texture:
// VN_REL_MODEL_MATERIAL, and the VN_REL_GLOBAL_ and VN_REL_LOCAL_ textures of models and of materials.

// The objects that use the material or texture of this element in the current scene. `kind` is the chapter of the users
// and Object their record. Empty for a null element.
template <class Object>
std::vector<Object *> vn_usersOf(const __VN_Elem *elem, VN_RelationType relation, VN_ChapKind kind)
{
    std::vector<Object *> objects;
    if (elem)
        for (const __VN_Elem *user :
             vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, relation, VN_cid.id[kind]))
            if (auto *object = static_cast<Object *>(user->data))
                objects.push_back(object);

    return objects;
}

// Whether any object uses the material or texture of this element. The search stops at the first user, since scenes
// are emptied model by model, and thousands of models may share a material.
inline bool vn_isUsed(const __VN_Elem *elem, VN_RelationType relation, VN_ChapKind kind)
{
    if (!elem || elem->backward.nbGroups <= VN_RELGR_PARAM)
        return false;

    const VN_RelList &users = elem->backward.groups[VN_RELGR_PARAM];
    return std::any_of(users.rels, users.rels + users.nbRels, [=](const VN_ARelation *rel) {
        const __VN_Elem *user = rel->id == relation && rel->chapter == VN_cid.id[kind]
                                    ? vn_elementAt(vn_currentDict(), *rel)
                                    : nullptr;
        return user && user->data;
    });
}

void vn_materialRemoveNode(__VN_Elem *elem); // removes a material from the views; its element stays

// Removes a material from a model, and deletes it if no other model uses it. False: it stays, as the first of several
// does
bool vn_modelRemoveMaterial(__VN_Model *model, __VN_Material *material);

// Replace the materials or textures of a model, with the relations. Polygons keep the indexes of their materials; an
// index beyond the new list becomes 0
void vn_modelSetMaterials(__VN_Model *model, std::span<__VN_Material *const> materials);
void vn_modelSetTextures(__VN_Model *model, std::span<__VN_LclMap *const> textures);
