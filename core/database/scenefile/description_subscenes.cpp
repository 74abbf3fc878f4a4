/*
 * Fills in the scenes that a scene description includes. An included scene is read from its own
 * file, unless one of the same name is known to be expanded already; then that one's elements are
 * copied. expandSubScenes does this while elements are added, and relateCopiedSubScenes later
 * gives the copies their relations, so it must run once the originals have theirs. Between the two
 * steps a copied scene keeps workFlag at 0, and copies are matched with originals by chapter and
 * dscId.
 */
#include <stdio.h>

#include <string>
#include <unordered_map>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/description.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Real scenes have up to some hundred thousand elements, but a few lines in a file could ask for any number of copies.
static const int mostElements = 2000000;

namespace
{
// The elements that were added with each scene of this load, by the scene's index.
struct Member {
    int chapter, index;
};
using Members = std::unordered_map<int, std::vector<Member>>;

// The scenes that a description lists, by the index of their element.
struct SubScenes {
    std::vector<int> waiting;                      // those whose elements weren't added yet
    std::unordered_map<std::string, int> expanded; // by name: a scene whose elements were added
};
} // namespace

static VN_ElemList *scenesOf(VN_ElemDict *dict)
{
    return &dict->chapters[VN_elemdictFindListByName(dict, "SCENES")];
}

// If several expanded scenes share a name, try_emplace keeps the first as the source of copies.
// Waiting scenes are limited to those with `including` as their scene, whereas expanded ones may
// belong to any scene.
static SubScenes findSubScenes(VN_ElemDict *dict, int including)
{
    SubScenes result;
    for (const __VN_Elem *elem : vn_liveElements(scenesOf(dict))) {
        if (!elem->listNode)
            continue;
        if (elem->workFlag) // its description was read
            result.expanded.try_emplace(elem->listNode->fullName, elem->index);
        else if (elem->sceneId == including)
            result.waiting.push_back(elem->index);
    }
    return result;
}

// A scene without new elements gets no entry. Copies carry the loading mark too, so the same
// search finds originals and copies.
static Members findMembers(const VN_ElemDict *dict)
{
    Members members;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->isNew == VN_ELEM_LOADING && elem->listNode)
                members[elem->sceneId].push_back({chapter, elem->index});
    return members;
}

// --- elements

static bool hasRoomFor(const VN_ElemDict *dict, const std::vector<Member> &copies)
{
    // Uses 64 bits so that the sum can't overflow before the comparison. With 1999990 elements, 10
    // copies still fit and 11 don't.
    int64_t count = int64_t(copies.size());
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        count += dict->chapters[chapter].nbElems;
    return count <= mostElements;
}

// A copy takes the original's dscId, by which relateCopies finds it again, and `to` as its scene,
// by which findMembers groups it.
static void copyElements(VN_ElemDict *dict, const std::vector<Member> &members, int to)
{
    const char *alias = scenesOf(dict)->elems[to]->listNode->extra;
    for (const auto [chapter, i] : members) {
        const __VN_Elem *elem = dict->chapters[chapter].elems[i];
        VN_DbListNode *node = VN_dbScnGetListNode(elem->listNode->fullName, alias, /*cutSuffix=*/0);
        const int index =
            VN_elemdictAddElem(dict, chapter, node, /*data=*/nullptr, /*grafNode=*/nullptr, to, elem->dscId);
        if (__VN_Elem *copy = VN_elemdictGetElem(dict, chapter, index)) {
            VN_elemCopyPlacement(elem, copy);
            copy->isNew = VN_ELEM_LOADING;
            copy->hierLevel = elem->hierLevel;
        }
    }
}

// Returns false if a description was found but reading it gave 0. A missing file doesn't change
// the result.
bool expandSubScenes(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, int depth)
{
    SubScenes scenes = findSubScenes(dict, scene);
    Members copied;
    bool isWhole = true;
    for (const int i : scenes.waiting) {
        __VN_Elem *elem = scenesOf(dict)->elems[i];
        const std::string name = elem->listNode->fullName;
        const auto expanded = scenes.expanded.find(name);
        if (expanded == scenes.expanded.end()) {
            // Without a file, workFlag stays 0 and the name isn't stored, so the next scene of
            // that name tries again.
            const int read = VN_elemdictExpandDscFile(db, dict, rd, i, elem, depth + 1);
            if (elem->workFlag) { // its file was found
                scenes.expanded.emplace(name, i);
                isWhole &= read != 0;
            }
            continue;
        }

        const auto [members, isNew] = copied.try_emplace(expanded->second);
        // The search goes through all chapters, so its result is kept for further copies of the
        // same scene.
        if (isNew)
            members->second = findMembers(dict)[expanded->second];
        if (!hasRoomFor(dict, members->second)) {
            vn_printMessage(VN_SEVERITY_ERROR, "The scene has too many copies of %s", name.c_str());
            return isWhole;
        }
        copyElements(dict, members->second, i);
    }
    return isWhole;
}

// --- relations

// Copies relations without their data. Relations that can't work without data are left out.
static void copyRelations(VN_ElemDict *dict, VN_RelDict *rd, const ElementNumbers &copies, int chapter,
                          const __VN_Elem *elem, int copy)
{
    for (int group = 0; group < elem->forward.nbGroups; ++group) {
        const VN_RelList &relations = elem->forward.groups[group];
        for (const VN_ARelation &rel : vn_relations(relations)) {
            const __VN_Elem *end = vn_elementAt(dict, rel);
            // Only relations whose other end has a copy are repeated. If originals 40 and 41 have
            // the copies 90 and 91, the relation from 40 to 41 becomes one from 90 to 91.
            const int copiedEnd = end ? copies.find(rel.chapter, end->dscId) : -1;
            if (copiedEnd < 0 || rel.id == VN_REL_EXPRESSION_LINK)
                continue;
            const int rule = vn_reldictGetRelSub(rd, rel.id, chapter, rel.chapter, group, rel.group, nullptr);
            VN_elemdictAddUnCompleteRelation(dict, rd, chapter, rel.chapter, copy, copiedEnd, rel.id, rule);
        }
    }
}

static void relateCopies(VN_ElemDict *dict, VN_RelDict *rd, const std::vector<Member> &originals,
                         const std::vector<Member> &copies)
{
    if (copies.empty())
        return;

    // All numbers are collected first, since a relation may lead to an element that comes later in
    // the list.
    ElementNumbers numbers;
    for (const auto [chapter, i] : copies)
        numbers.add(chapter, dict->chapters[chapter].elems[i]->dscId, i);

    for (const auto [chapter, i] : originals) {
        const __VN_Elem *elem = dict->chapters[chapter].elems[i];
        const int copy = numbers.find(chapter, elem->dscId);
        if (copy < 0)
            continue;
        VN_elemCopyPlacement(elem, dict->chapters[chapter].elems[copy]);
        copyRelations(dict, rd, numbers, chapter, elem, copy);
    }
}

void relateCopiedSubScenes(VN_ElemDict *dict, VN_RelDict *rd, int scene)
{
    const SubScenes scenes = findSubScenes(dict, scene);
    if (scenes.waiting.empty())
        return;

    Members members = findMembers(dict);
    for (const int i : scenes.waiting) {
        const auto expanded = scenes.expanded.find(scenesOf(dict)->elems[i]->listNode->fullName);
        if (expanded == scenes.expanded.end())
            continue;
        // Either lookup may insert an empty list, but references into an unordered_map stay valid
        // when entries are added.
        relateCopies(dict, rd, members[expanded->second], members[i]);
        // From now on the scene counts as expanded, so a second call won't add its relations
        // twice.
        scenesOf(dict)->elems[i]->workFlag = 1;
    }
}
