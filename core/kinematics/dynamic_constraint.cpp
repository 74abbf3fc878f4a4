/*
 * Keeps, for each simulated body, a linked list of the models that act on it, sorted by falling
 * priority. Allocating an entry also registers it under its model; inserting it then hands it to
 * the owner's list, and removal unlinks it, ends its relation and frees it. Two tables run beside
 * the lists, each with its own mutex: one leads from a model to its entries in any list, so that
 * deleting the model can clear them, the other from an owner to the models it may hold, so that
 * most failing searches end early.
 */
#include "core/kinematics/dynamic_constraint.h"

#include <mutex>
#include <stdlib.h>
#include <unordered_map>
#include <unordered_set>

#include "core/database/sceneelem.h"
#include "core/kinematics/dynamic_constraint/constraint_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Includes types that no longer have an icon, since lists of old scenes can contain them.
int VN_conslistFindPriority(int type)
{
    // The order differs from the type numbers: the default gravity (type 10) gets -3 and sorts
    // behind gravity at 0, while a fan (13) gets 7, between nails at 8 and wind at 6.
    switch (type) {
    case VN_DYNCONS_OBSTACLE:
        return 10;
    case 8:
        return 9;
    case VN_DYNCONS_NAIL:
        return 8;
    case VN_DYNCONS_FAN:
        return 7;
    case 12:
        return -1;
    case 11:
        return -2;
    case VN_DYNCONS_DEF_GRAVITY:
        return -3;
    default:
        // Types 0 to 6 are their own priority. An unknown type gets -9, behind all known ones.
        return type >= 0 && type <= VN_DYNCONS_WIND ? type : -9;
    }
}

// ---- The entries of each model, so that none refers to a model that was deleted

static std::mutex usersMutex;
static std::unordered_map<const __VN_Model *, __VN_DynaConstrInfo *> users; // first entry for each model

// Puts the entry at the head of its model's chain. It relies on a zeroed entry, since the head's
// sameModelBefore must be null and isn't set here.
static void noteUser(__VN_DynaConstrInfo *entry)
{
    if (!entry->model)
        return;
    const std::lock_guard lock(usersMutex);
    __VN_DynaConstrInfo *&first = users[entry->model];
    entry->sameModel = first;
    if (first)
        first->sameModelBefore = entry;
    first = entry;
}

// Closes the gap in the chain. If A, B and C are chained and A goes, B becomes the head in the
// table; when the last entry goes, so does the key.
static void dropUser(const __VN_DynaConstrInfo *entry)
{
    // Also the case after vn_dynaConstraintForget, which leaves outdated chain links in the entry
    // that must not be followed.
    if (!entry->model)
        return;
    const std::lock_guard lock(usersMutex);
    if (entry->sameModel)
        entry->sameModel->sameModelBefore = entry->sameModelBefore;
    if (entry->sameModelBefore)
        entry->sameModelBefore->sameModel = entry->sameModel;
    else if (entry->sameModel)
        users[entry->model] = entry->sameModel;
    else
        users.erase(entry->model);
}

// Only nulls the pointers. The entries stay in their owners' lists until a removal such as
// VN_modeldynaConstrListClean frees them.
void vn_dynaConstraintForget(const __VN_Model *model)
{
    const std::lock_guard lock(usersMutex);
    const auto first = users.find(model);
    if (first == users.end())
        return;
    for (__VN_DynaConstrInfo *entry = first->second; entry; entry = entry->sameModel)
        entry->model = nullptr;
    users.erase(first);
}

// ---- Entries

static VN_SurfOfContact *newContact()
{
    auto *contact = static_cast<VN_SurfOfContact *>(VN_calloc(1, sizeof(VN_SurfOfContact)));
    if (!contact)
        return nullptr;

    // Zeroed memory would mean a sphere and a frame without axes.
    contact->obstacleKind = VN_OBSTACLE_PLANE;
    VN_matrixCopy(VN_identite, contact->frame);
    return contact;
}

__VN_DynaConstrInfo *VN_conslistConstrAllocate(int type, int priority, __VN_Model *model)
{
    auto *entry = static_cast<__VN_DynaConstrInfo *>(VN_calloc(1, sizeof(__VN_DynaConstrInfo)));
    if (!entry)
        return nullptr;

    // The default gravity's own -3 also takes the lookup, with the same result.
    entry->priority = priority < 0 ? VN_conslistFindPriority(type) : priority;
    entry->type = type;
    entry->active = 1;
    entry->model = model;
    if (type == VN_DYNCONS_OBSTACLE)
        entry->surfContact = newContact();
    // A model that already acts on another body keeps its present state.
    if (model && !model->kineInfo && (type == VN_DYNCONS_OBSTACLE || type == VN_DYNCONS_NAIL))
        model->kineInfo = VN_modelKineStateAllocate();
    noteUser(entry);
    return entry;
}

void vn_conslistConstrFree(__VN_DynaConstrInfo *entry)
{
    if (!entry)
        return;

    // Must precede the freeing, since neighbours in the chain point to this entry.
    dropUser(entry);
    if (VN_SurfOfContact *contact = entry->surfContact) {
        free(contact->points);
        free(contact->edgeNormals);
        free(contact->pointModels);
        free(contact);
    }
    free(entry);
}

// ---- Lists

// The models in each list, since lists can be long and usually don't contain the model that is searched for. Models
// that were removed may still be in the set; the list is then searched without need.
static std::mutex heldMutex;
static std::unordered_map<const __VN_Model *, std::unordered_set<const __VN_Model *>> held; // key: owner

static bool mayHold(const __VN_Model *owner, const __VN_Model *model)
{
    if (!owner->consList)
        return false;

    const std::lock_guard lock(heldMutex);
    const auto [known, isNew] = held.try_emplace(owner);
    // The set is built from the list at the first search; from then on noteHeld extends it.
    if (isNew)
        for (const __VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next)
            known->second.insert(entry->model);
    return known->second.contains(model);
}

static void noteHeld(const __VN_Model *owner, const __VN_Model *model)
{
    const std::lock_guard lock(heldMutex);
    if (const auto known = held.find(owner); known != held.end())
        known->second.insert(model);
}

// Discards the whole set, since the model of a removed entry may still be held by an entry of
// another type. The next search rebuilds it.
static void forgetHeld(const __VN_Model *owner)
{
    const std::lock_guard lock(heldMutex);
    held.erase(owner);
}

// Without a match, returns the last entry whose priority is at least the given one, or null if
// there is none.
__VN_DynaConstrInfo *VN_conslistFindPrevConstraint(__VN_Model *owner, int priority, int type,
                                                   __VN_Model *model, int match, int *found)
{
    *found = 0;
    __VN_DynaConstrInfo *before = nullptr;
    for (__VN_DynaConstrInfo *entry = owner->consList; entry && entry->priority >= priority;
         before = entry, entry = entry->next)
        if (match && entry->priority == priority && entry->type == type && entry->model == model) {
            *found = 1;
            break;
        }
    return before;
}

// Inserts an entry after all others of its priority. lastAlike skips from the first entry of a priority to the last.
static void insert(__VN_Model *owner, __VN_DynaConstrInfo *entry)
{
    __VN_DynaConstrInfo **link = &owner->consList, *first = nullptr;
    // With priorities 10, 10, 8 and a new 10, one step jumps from the first 10 past the second;
    // the 8 ends the loop and the new entry goes before it.
    while (*link && (*link)->priority >= entry->priority) {
        first = *link;
        link = &first->lastAlike->next;
    }
    entry->next = *link;
    *link = entry;
    entry->lastAlike = entry;
    if (first && first->priority == entry->priority)
        first->lastAlike = entry;
    noteHeld(owner, entry->model);
}

__VN_DynaConstrInfo *vn_conslistFind(__VN_Model *owner, int type, __VN_Model *model)
{
    // Null finds entries of deleted models. It must bypass the set, which isn't told when a model
    // is forgotten.
    if (model && !mayHold(owner, model))
        return nullptr;

    int found;
    __VN_DynaConstrInfo *before =
        VN_conslistFindPrevConstraint(owner, VN_conslistFindPriority(type), type, model, /*match=*/1, &found);
    if (!found)
        return nullptr;
    return before ? before->next : owner->consList;
}

int VN_conslistAddConstraint(__VN_Model *owner, __VN_DynaConstrInfo *entry, int checkDuplicate)
{
    int found = 0;
    if (checkDuplicate)
        VN_conslistFindPrevConstraint(owner, entry->priority, entry->type, entry->model, /*match=*/1, &found);
    if (found) {
        VN_statusDisplayMessage("Constraint already exits !!", VN_SEVERITY_MESSAGE);
        return 0;
    }

    insert(owner, entry);
    return 1;
}

bool vn_dynaConstraintLink(__VN_Model *owner, int type, __VN_Model *model, int obstacleKind)
{
    // The search has excluded a duplicate, so insert can be called directly below.
    __VN_DynaConstrInfo *entry = vn_conslistFind(owner, type, model)
                                     ? nullptr
                                     : VN_conslistConstrAllocate(type, /*priority=*/-1, model);
    if (!entry)
        return false;

    if (entry->surfContact)
        entry->surfContact->obstacleKind = obstacleKind;
    insert(owner, entry);
    VN_edSelectDynaConstraint(owner, model, type);
    return true;
}

// Frees the entries that `drop` selects, and removes their relations, unless the model was deleted.
template <class Drop>
static int removeWhere(__VN_Model *owner, Drop drop)
{
    int removed = 0;
    __VN_DynaConstrInfo *first = nullptr; // first entry of the present priority
    for (__VN_DynaConstrInfo **link = &owner->consList; *link;) {
        __VN_DynaConstrInfo *entry = *link;
        if (!drop(*entry)) {
            // Rebuilds lastAlike among the entries that stay. If the first of three alike is
            // removed, the second takes over its role and points to the third; insert depends on
            // this.
            if (!first || first->priority != entry->priority)
                first = entry;
            first->lastAlike = entry;
            link = &entry->next;
            continue;
        }
        *link = entry->next;
        // Needs the entry's model and type, so it comes before the freeing.
        if (entry->model)
            VN_edRelaxDynaConstraint(owner, entry->model, entry->type);
        vn_conslistConstrFree(entry);
        ++removed;
    }
    if (removed)
        forgetHeld(owner);
    return removed;
}

int vn_conslistRemoveConstraint(__VN_Model *owner, int type, __VN_Model *model)
{
    const int removed = removeWhere(owner, [=](const __VN_DynaConstrInfo &entry) {
        return entry.type == type && (!model || entry.model == model);
    });
    return model && removed;
}

void VN_conslistDispose(__VN_Model *owner, int everyType, int type)
{
    removeWhere(owner, [=](const __VN_DynaConstrInfo &entry) { return everyType || entry.type == type; });
}

int VN_dynaConstraintRelaxFromData(__VN_Model *owner, __VN_Model *model)
{
    // A model whose role has no icon is taken for an obstacle.
    const vn_ConstraintIcon *icon = vn_constraintIconOfRole(model->role);
    return vn_conslistRemoveConstraint(owner, icon ? icon->type : VN_DYNCONS_OBSTACLE, model);
}

void VN_modeldynaConstrListClean(__VN_Model *owner)
{
    if (owner)
        removeWhere(owner, [](const __VN_DynaConstrInfo &entry) { return !entry.model; });
}
