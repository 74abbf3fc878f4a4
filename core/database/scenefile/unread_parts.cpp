/*
 * Takes elements and relations out of the scene, keeps them, and puts them back for as long as a
 * vn_WithUnreadParts exists. takeOut records an element in `parts` and its relations in `ties`,
 * then hides it; takeOutRelations does this for some relations of an element that stays. The
 * constructor of vn_WithUnreadParts revives the elements that still belong to something and then
 * adds their relations, and its destructor undoes both. `ties` owns the data of the stored
 * relations, even while the scene points to the same data, so each step must make sure that it is
 * freed only once.
 */
#include "core/database/scenefile/unread_parts.h"

#include <errno.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/system/latin.h"

// Relations stored without data are passed on as well, with null.
vn_UnreadParts::~vn_UnreadParts()
{
    for (const UnreadRelation &relation : ties)
        vn_relFreeData(relation.id, relation.dest.chapter, relation.dest.index, relation.data);
}

// --- removing parts from the scene

// The source's copy of a relation that has this data; data null: any data
VN_ARelation *vn_UnreadParts::findCopy(VN_ElemDict *dict, const UnreadRelation &relation, const void *data)
{
    const __VN_Elem *source = VN_elemdictGetElem(dict, relation.source.chapter, relation.source.index);
    if (source && relation.source.group < source->forward.nbGroups)
        for (VN_ARelation &rel : vn_relations(source->forward.groups[relation.source.group]))
            if (rel.id == relation.id && rel.serial == relation.serial && rel.group == relation.dest.group &&
                relation.dest.isAt(rel.chapter, rel.elem) && rel.data && (!data || rel.data == data))
                return &rel;
    return nullptr;
}

// Stores the relations on one side of an element and takes over their data. The relations themselves aren't removed.
template <class Meant>
void vn_UnreadParts::storeRelations(VN_ElemDict *dict, int chapter, const __VN_Elem *elem, bool forward,
                                    const std::string &owner, Meant isMeant)
{
    const VN_Relations &side = forward ? elem->forward : elem->backward;
    for (int group = 0; group < side.nbGroups; ++group)
        for (const VN_ARelation &rel : vn_relations(side.groups[group])) {
            if (!isMeant(rel))
                continue;
            const RelationEnd here = {chapter, elem->index, group},
                              there = {rel.chapter, rel.elem, rel.group};
            // Turns the ends so that the source comes first, whichever side was walked. A relation
            // found on the backward side of material 5 and coming from model 2 is stored with
            // model 2 as source and material 5 as destination.
            UnreadRelation relation = {forward ? here : there,
                                       forward ? there : here,
                                       rel.id,
                                       rel.serial,
                                       rel.active,
                                       nullptr,
                                       owner};
            if (VN_ARelation *copy = findCopy(dict, relation, nullptr))
                relation.data = std::exchange(copy->data, nullptr);
            ties.push_back(std::move(relation));
        }
}

static void hide(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    // The slot isn't freed, so that the chapter and index stored in `parts` and `ties` go on to
    // mean this element.
    VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index, /*parent=*/-1, /*keepIfShared=*/0,
                             /*freeSlot=*/0);
    // isWanted accepts only this state, so an element that is hidden again can be shown by the
    // next save.
    elem->deleteState = VN_ELEM_UNREAD;
    elem->data = nullptr;
}

void vn_UnreadParts::takeOut(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *database)
{
    const auto isToItself = [=](const VN_ARelation &rel) {
        return rel.chapter == chapter && rel.elem == elem->index;
    };
    // The relations must be stored before hide() deletes the element. A relation of the element to
    // itself is on both sides, so the second call leaves it out, or it would be in `ties` twice.
    storeRelations(dict, chapter, elem, VN_FORWARD, "", [](const VN_ARelation &) { return true; });
    storeRelations(dict, chapter, elem, VN_BACKWARD, "",
                   [=](const VN_ARelation &rel) { return !isToItself(rel); });
    hide(dict, chapter, elem);
    parts.push_back({chapter, elem->index, database});
}

void vn_UnreadParts::takeOutRelations(VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                      std::initializer_list<int> ids)
{
    // The owner's name is kept because the element stays in the scene and may later be replaced.
    // isFree compares it, so that another element in the same slot doesn't get these relations.
    storeRelations(dict, chapter, elem, VN_FORWARD, elem->listNode->fullName,
                   [=](const VN_ARelation &rel) { return std::ranges::find(ids, rel.id) != ids.end(); });
    for (const int id : ids)
        VN_elemdictRemoveRelationId(dict, &VN_RD, elem->index, id);
}

// Drops all that is stored about an element, including relations in which it is only one of the
// ends. Otherwise they would apply to whatever gets its index next.
void vn_UnreadParts::forget(int chapter, int index)
{
    std::erase_if(parts, [=](const UnreadElement &element) {
        return element.chapter == chapter && element.index == index;
    });
    std::erase_if(ties, [=](const UnreadRelation &relation) {
        if (!relation.source.isAt(chapter, index) && !relation.dest.isAt(chapter, index))
            return false;
        // Freeing within the condition works because std::erase_if calls it exactly once for each
        // relation.
        vn_relFreeData(relation.id, relation.dest.chapter, relation.dest.index, relation.data);
        return true;
    });
}

void vn_UnreadParts::remove(VN_ElemDict *dict, bool onlyNew)
{
    // Goes through a copy, since forget() erases from `parts` during the loop.
    for (const UnreadElement &element : std::vector(parts)) {
        __VN_Elem *elem = VN_elemdictGetElem(dict, element.chapter, element.index);
        if (elem && (!onlyNew || elem->isNew == VN_ELEM_LOADING))
            // Also calls forget()
            VN_elemdictSetDeleteElem(dict, element.chapter, elem, element.index);
    }
}

// --- adding parts to the description

// Whether the relation's source still exists, and has no new relation in place of this one.
bool vn_WithUnreadParts::isFree(const UnreadRelation &relation) const
{
    __VN_Elem *source = vn_elemdictLiveElem(dict, relation.source.chapter, relation.source.index);
    if (!source || (!relation.owner.empty() && relation.owner != source->listNode->fullName))
        return false;
    // Relations of these types are only put back if the source has none of the same type to that
    // chapter, so what the user assigned meanwhile wins. Other types can exist side by side.
    const bool isSingle = !relation.owner.empty() || vn_isAnimFileRelation(relation.id) ||
                          relation.id == VN_REL_SHAPE_ANIMATION;
    return !isSingle ||
           !VN_elemdictRelationCheck(dict, source, VN_FORWARD, relation.id, relation.dest.chapter);
}

// A file that was deleted doesn't count. If the scene is saved into another database, the file isn't copied, so a file
// with the same name there belongs to something else.
bool vn_mayNameUnreadFile(const VN_ElemDict *dict, int chapter, const VN_DbListNode *file, const char *origin,
                          const VN_DbInfo *db)
{
    // No slash is added after `subdir`, so it has to end with one.
    const std::string path = std::string("/") + dict->chapters[chapter].name + "/" +
                             (file->subdir ? file->subdir : "") + file->fullName + "." +
                             VN_edGetSuffixFromChapter(chapter);
    const auto isIn = [&](const std::string &database) {
        // Only ENOENT means that there is no file. With any other error, such as a folder that may
        // not be searched, the file counts as present, so that its name isn't dropped by mistake.
        return access(VN_diskPath(database + path).c_str(), F_OK) == 0 || errno != ENOENT;
    };
    if (!origin || strcmp(origin, db->path) == 0)
        return isIn(db->path);
    if (dict->savedState && dict->savedState->files.knowsContent(VN_diskPath(origin + path)))
        return false; // its readable part is in the scene already
    // True if just one of the two databases has the file. If both have it, the name means
    // something else in the new one; if neither has it, nothing is left to name.
    return isIn(origin) != isIn(db->path);
}

bool vn_WithUnreadParts::isWanted(const UnreadElement &element, const VN_DbInfo *db) const
{
    const __VN_Elem *elem = VN_elemdictGetElem(dict, element.chapter, element.index);
    // Testing the state also ends the loop in the constructor: a part that was shown is live and
    // isn't wanted a second time.
    if (!elem || elem->deleteState != VN_ELEM_UNREAD ||
        !vn_mayNameUnreadFile(dict, element.chapter, elem->listNode, element.database.c_str(), db))
        return false;
    const VN_ChapKind kind = vn_chapterKind(element.chapter);
    const bool standsAlone = kind == VN_CHAP_WAVES || kind == VN_CHAP_SPREADSHEET_SETUP;
    // Other parts need a relation that leads to them from a live source. Without one, nothing in
    // the scene uses them any more.
    return standsAlone || std::ranges::any_of(unread->ties, [&](const UnreadRelation &relation) {
               return relation.dest.isAt(element.chapter, element.index) && isFree(relation);
           });
}

// Copies data that consists of numbers, since writing it frees it
static void *copyOf(int id, const void *data)
{
    int count = 0;
    float *copy = data ? vn_elemdictGenericRelDataAllocate(id, &count) : nullptr;
    if (copy)
        memcpy(copy, data, size_t(count) * sizeof *copy);
    return copy;
}

void vn_WithUnreadParts::show(UnreadRelation *relation)
{
    void *const copy = copyOf(relation->id, relation->data);
    relation->isShown = VN_elemdictAddSerialRelation(
                            dict, &VN_RD, relation->source.chapter, relation->dest.chapter,
                            relation->source.group, relation->dest.group, relation->source.index,
                            relation->dest.index, relation->id, relation->serial, /*rule=*/1, /*position=*/0,
                            copy ? copy : relation->data, relation->active, /*checkFanout=*/0) != 0;
    // The scene didn't take the copy, so it is freed here. The original stays in `ties` in any
    // case.
    if (!relation->isShown && copy)
        vn_relFreeData(relation->id, relation->dest.chapter, relation->dest.index, copy);
    else if (relation->isShown && !copy && !vn_UnreadParts::findCopy(dict, *relation, relation->data))
        relation->data = nullptr; // it couldn't be added, and its data was freed
}

// Whether an object to which the part belongs is selected
bool vn_WithUnreadParts::isSelected(const UnreadElement &element) const
{
    return std::ranges::any_of(unread->ties, [&](const UnreadRelation &relation) {
        const __VN_Elem *source = vn_elemdictLiveElem(dict, relation.source.chapter, relation.source.index),
                        *root = source ? VN_elemdictGetElem(dict, relation.source.chapter, source->hierRoot)
                                       : nullptr;
        return relation.dest.isAt(element.chapter, element.index) && root && root->selected;
    });
}

vn_WithUnreadParts::vn_WithUnreadParts(VN_ElemDict *sceneDict, const VN_DbInfo *db)
    : dict(sceneDict), unread(sceneDict->savedState ? &sceneDict->savedState->unread : nullptr)
{
    if (!unread)
        return;

    // Repeats until no more parts are added, since some belong to other parts, which must be there first.
    for (bool isAnyNew = true; isAnyNew;) {
        isAnyNew = false;
        for (const UnreadElement &element : unread->parts)
            if (isWanted(element, db)) {
                __VN_Elem *elem = VN_elemdictGetElem(dict, element.chapter, element.index);
                elem->deleteState = VN_ELEM_LIVE;
                elem->selected = isSelected(element);
                shown.push_back(element);
                isAnyNew = true;
            }
    }
    // All relations are chosen before the first one is added, since a model may have several of one type.
    std::vector<UnreadRelation *> wanted;
    for (UnreadRelation &relation : unread->ties)
        if (isFree(relation) && vn_elemdictLiveElem(dict, relation.dest.chapter, relation.dest.index))
            wanted.push_back(&relation);
    for (UnreadRelation *relation : wanted)
        show(relation);
}

vn_WithUnreadParts::~vn_WithUnreadParts()
{
    if (!unread)
        return;

    // Must come before any relation is removed, because removal would free data that `ties` still
    // needs. Relations that were added with a copy aren't found here, as their pointer differs, so
    // the scene frees the copies itself.
    for (const UnreadRelation &relation : unread->ties)
        if (VN_ARelation *copy = relation.isShown && relation.data
                                     ? vn_UnreadParts::findCopy(dict, relation, relation.data)
                                     : nullptr)
            copy->data = nullptr; // the data still belongs to `ties`
    // Only relations with an owner are removed one by one, since both of their ends stay in the
    // scene. The others have a hidden part at one end and go with it below.
    for (UnreadRelation &relation : unread->ties)
        if (std::exchange(relation.isShown, false) && !relation.owner.empty())
            VN_elemdictRemoveRelationId(dict, &VN_RD, relation.source.index, relation.id);
    for (const UnreadElement &element : shown)
        hide(dict, element.chapter, VN_elemdictGetElem(dict, element.chapter, element.index));
}
