// Finds related elements. Each relation group contains its own iterator: a cursor with the index of the relation found
// last, which is also marked as current. New relations and the update sort depend on these marks, so the marks stay
// when a search ends.

#include "core/database/relation.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

// The public functions pass `fwd` as an int, which turns into a bool here, so any value but 0
// selects the forward relations.
static VN_Relations *sideOf(__VN_Elem *elem, bool fwd)
{
    return fwd ? &elem->forward : &elem->backward;
}

// null: no element, no groups, or a bad group
static VN_RelList *groupOf(__VN_Elem *elem, bool fwd, int group)
{
    VN_Relations *side = elem ? sideOf(elem, fwd) : nullptr;
    // The group is checked against the count of the chosen side, because the two sides of an
    // element have separate counts.
    return side && group >= 0 && group < side->nbGroups ? &side->groups[group] : nullptr;
}

// The cursor counts from 1, with 0 for "nothing found". The range check is needed because
// VN_elemdictSetCurRelationIndex stores any number. Only the mark goes; the cursor stays, so that
// findNext and findSeries can still continue from it.
static void clearMark(VN_RelList *list)
{
    if (list->cursor > 0 && list->cursor <= list->nbRels)
        list->rels[list->cursor - 1]->current = 0;
}

// Sets cursor and mark together: index 2 becomes cursor 3. An earlier mark in the group isn't
// removed here, so a function that wants to move the mark calls clearMark first, while the cursor
// still points to the old relation.
static void makeCurrent(VN_RelList *list, int i)
{
    list->cursor = i + 1;
    list->rels[i]->current = 1;
}

namespace
{
// The conditions of a search; -1 as chapter, group or serial number matches any.
struct SearchConditions {
    // Both limits are included; a search for one type passes the same id twice.
    int minId, maxId;
    int chapter;
    // The defaults let callers give just {minId, maxId, chapter} and leave the other two
    // conditions open.
    int otherGroup = -1;
    int serial = -1;

    bool fits(const VN_ARelation *rel) const
    {
        // Any negative value switches a condition off, not just -1. The limits of the id have no
        // such value and apply in each search.
        return rel->id >= minId && rel->id <= maxId && (chapter < 0 || rel->chapter == chapter) &&
               (otherGroup < 0 || rel->group == otherGroup) && (serial < 0 || rel->serial == serial);
    }
};
} // namespace

// The next matching relation from index `from` on whose other element exists; it becomes the current one.
static VN_ARelation *findFrom(VN_ElemDict *dict, VN_RelList *list, int from, const SearchConditions &wanted)
{
    // Relations whose other element is missing are passed over like those that don't match, so a
    // relation returned from here has an element at its end.
    for (int i = from; i < list->nbRels; ++i) {
        VN_ARelation *rel = list->rels[i];
        if (wanted.fits(rel) && vn_elementAt(dict, *rel)) {
            makeCurrent(list, i);
            return rel;
        }
    }

    // Without a match the cursor returns to 0, so another findNext would begin again at the first
    // relation. A loop must therefore stop at the first null.
    list->cursor = 0;
    return nullptr;
}

static VN_ARelation *findFirst(VN_ElemDict *dict, VN_RelList *list, const SearchConditions &wanted)
{
    // A new search starts at index 0 whatever the cursor says, and it doesn't remove the mark of
    // an earlier search.
    return list ? findFrom(dict, list, 0, wanted) : nullptr;
}

static VN_ARelation *findNext(VN_ElemDict *dict, VN_RelList *list, const SearchConditions &wanted)
{
    if (!list)
        return nullptr;

    clearMark(list);
    // The cursor is one higher than the index, so it is also the index of the following relation:
    // after a hit at index 2 the cursor is 3, and the search goes on at index 3. A negative cursor
    // starts at 0; one beyond the end finds nothing and is reset.
    return findFrom(dict, list, list->cursor < 0 ? 0 : list->cursor, wanted);
}

// The element at the other end. `first` gets the relation's chapter, or its id if a range of ids was searched.
template <class Number>
static __VN_Elem *otherEnd(VN_ElemDict *dict, const VN_ARelation *rel, Number VN_ARelation::*reported,
                           int *first, int *index)
{
    // Without a relation the outputs keep their old values, so a caller must test the returned
    // element before using them.
    if (!rel)
        return nullptr;

    if (first)
        *first = rel->*reported;
    if (index)
        *index = rel->elem;
    return vn_elementAt(dict, *rel);
}

// Starts a search that VN_elemdictFindNextRelatedElem continues. Its state is in the relation
// group of `elem`, not with the caller, so a second search in the same group, nested in the first,
// moves the cursor of both.
__VN_Elem *VN_elemdictFindRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                      int chapter, int *outChapter, int *outIndex)
{
    const VN_ARelation *rel = findFirst(dict, groupOf(elem, fwd, group), {id, id, chapter});
    return otherEnd(dict, rel, &VN_ARelation::chapter, outChapter, outIndex);
}

__VN_Elem *VN_elemdictFindNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                          int chapter, int *outChapter, int *outIndex)
{
    // The conditions aren't remembered between calls. The caller has to pass the same ones again,
    // or the search goes on from the same place with the new ones.
    const VN_ARelation *rel = findNext(dict, groupOf(elem, fwd, group), {id, id, chapter});
    return otherEnd(dict, rel, &VN_ARelation::chapter, outChapter, outIndex);
}

__VN_Elem *VN_elemdictFindRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int otherGroup,
                                       int id, int chapter, int *outChapter, int *outIndex)
{
    // `otherGroup` is compared with the group number stored in the relation, while `group` selects
    // the list that is searched.
    const VN_ARelation *rel = findFirst(dict, groupOf(elem, fwd, group), {id, id, chapter, otherGroup});
    return otherEnd(dict, rel, &VN_ARelation::chapter, outChapter, outIndex);
}

__VN_Elem *VN_elemdictFindRangeRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int minId,
                                           int maxId, int chapter, int *outId, int *outIndex)
{
    const VN_ARelation *rel = findFirst(dict, groupOf(elem, fwd, group), {minId, maxId, chapter});
    // With a range each hit can have a different type, so the id is reported here instead of the
    // chapter.
    return otherEnd(dict, rel, &VN_ARelation::id, outId, outIndex);
}

__VN_Elem *VN_elemdictFindRangeNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                               int minId, int maxId, int chapter, int *outId, int *outIndex)
{
    const VN_ARelation *rel = findNext(dict, groupOf(elem, fwd, group), {minId, maxId, chapter});
    return otherEnd(dict, rel, &VN_ARelation::id, outId, outIndex);
}

__VN_Elem *VN_elemdictFindRangeNextRelatedElem2(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int otherGroup, int minId, int maxId, int chapter, int *outId,
                                                int *outIndex)
{
    const VN_ARelation *rel = findNext(dict, groupOf(elem, fwd, group), {minId, maxId, chapter, otherGroup});
    return otherEnd(dict, rel, &VN_ARelation::id, outId, outIndex);
}

__VN_Elem *VN_elemdictFindRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                            int chapter, int *outChapter, int *outIndex, int serial)
{
    // The names skip otherGroup, which keeps its -1; a plain list would have put the serial number
    // there.
    const VN_ARelation *rel = findFirst(dict, groupOf(elem, fwd, group),
                                        {.minId = id, .maxId = id, .chapter = chapter, .serial = serial});
    return otherEnd(dict, rel, &VN_ARelation::chapter, outChapter, outIndex);
}

__VN_Elem *VN_elemdictFindNextRelatedElemSerial(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group,
                                                int id, int chapter, int *outChapter, int *outIndex,
                                                int serial)
{
    const VN_ARelation *rel = findNext(dict, groupOf(elem, fwd, group),
                                       {.minId = id, .maxId = id, .chapter = chapter, .serial = serial});
    return otherEnd(dict, rel, &VN_ARelation::chapter, outChapter, outIndex);
}

// Collects all matches at once and uses neither the cursor nor the marks, so it can run in the
// middle of a Find/FindNext loop over the same group. An element appears once for each matching
// relation, so it can be in the result several times.
std::vector<__VN_Elem *> vn_relatedElems(VN_ElemDict *dict, const __VN_Elem *elem, bool fwd, int group,
                                         int id, int chapter)
{
    std::vector<__VN_Elem *> related;
    const SearchConditions wanted = {id, id, chapter};
    // The same checks as in groupOf, repeated because that function takes an element that isn't
    // const.
    const VN_Relations *side = !elem ? nullptr : fwd ? &elem->forward : &elem->backward;
    if (!side || group < 0 || group >= side->nbGroups)
        return related;

    const VN_RelList &list = side->groups[group];
    for (const VN_ARelation &rel : vn_relations(list)) {
        __VN_Elem *other = wanted.fits(&rel) ? vn_elementAt(dict, rel) : nullptr;
        if (other)
            related.push_back(other);
    }
    return related;
}

std::vector<__VN_Elem *> vn_relationTargets(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id,
                                            int chapter)
{
    return vn_relatedElems(dict, elem, VN_FORWARD, group, id, chapter);
}

std::vector<__VN_Elem *> vn_relationSources(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id,
                                            int chapter)
{
    return vn_relatedElems(dict, elem, VN_BACKWARD, group, id, chapter);
}

// `related` is also set at the end of a search, to null. A caller needs it to tell an element
// without an object from the end, since both return null.
static void *objectOf(__VN_Elem *elem, __VN_Elem **related)
{
    if (related)
        *related = elem;
    return elem ? elem->data.object : nullptr;
}

void *VN_elemdictGetFirstRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                     int chapter, __VN_Elem **related, int *cursor)
{
    __VN_Elem *relatedElem =
        VN_elemdictFindRelatedElem(dict, elem, fwd, group, id, chapter, nullptr, nullptr);
    // The cursor is read after the search, so it already belongs to the relation found: 1 for the
    // first in the group, 0 if there was no match, -1 if there is no such group.
    if (cursor)
        *cursor = VN_elemdictGetCurRelationIndex(elem, fwd, group);

    return objectOf(relatedElem, related);
}

void *VN_elemdictGetNextRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int fwd, int group, int id,
                                    int chapter, __VN_Elem **related, int *cursor)
{
    // Putting the caller's cursor back first lets the loop continue in its own place, even if
    // another search has used this group since the last call. Without `cursor`, the search relies
    // on what the group contains.
    if (cursor)
        VN_elemdictSetCurRelationIndex(elem, fwd, group, *cursor);
    __VN_Elem *relatedElem =
        VN_elemdictFindNextRelatedElem(dict, elem, fwd, group, id, chapter, nullptr, nullptr);
    if (cursor)
        *cursor = VN_elemdictGetCurRelationIndex(elem, fwd, group);

    return objectOf(relatedElem, related);
}

// `n` counts from 0: with n = 2, one search for the first match and two further steps give the
// third. Too few matches give null, and a negative `n` gives the first. The cursor and mark of the
// group move along.
void *VN_elemdictGetNthRelatedElem(VN_ElemDict *dict, __VN_Elem *elem, int n, int fwd, int group, int id,
                                   int chapter, __VN_Elem **related)
{
    __VN_Elem *relatedElem =
        VN_elemdictFindRelatedElem(dict, elem, fwd, group, id, chapter, nullptr, nullptr);
    for (; relatedElem && n > 0; --n)
        relatedElem = VN_elemdictFindNextRelatedElem(dict, elem, fwd, group, id, chapter, nullptr, nullptr);

    return objectOf(relatedElem, related);
}

VN_ARelation *VN_elemdictGetCurRelation(VN_ElemDict *, __VN_Elem *elem, int fwd, int group)
{
    const VN_RelList *list = groupOf(elem, fwd, group);
    // Without a cursor this falls back to index 0. A result therefore doesn't prove that a search
    // has found something; it can just be the first relation of the group.
    const int i = list && list->cursor > 0 ? list->cursor - 1 : 0;
    return list && i < list->nbRels ? list->rels[i] : nullptr;
}

int VN_elemdictGetCurRelationIndex(__VN_Elem *elem, int fwd, int group)
{
    const VN_RelList *list = groupOf(elem, fwd, group);
    // -1 means that there is no such group, 0 that the group has no relation found last.
    return list ? list->cursor : -1;
}

// `value` counts from 1 like the cursor. It is stored as it is and the marks don't change, so the
// functions that use the cursor check its range themselves.
void VN_elemdictSetCurRelationIndex(__VN_Elem *elem, int fwd, int group, int value)
{
    if (VN_RelList *list = groupOf(elem, fwd, group))
        list->cursor = value;
}

// The reverse of a search: it derives the cursor from a mark that is still set. Returns 1 and the
// group for the first marked forward relation of this type; otherwise 0, with the group at -1.
int VN_elemdictSetCurrRelPointer(VN_ElemDict *, __VN_Elem *elem, int id, int *group)
{
    *group = -1;
    if (!elem)
        return 0;

    // All cursors are reset before the search, because the second loop returns at a match and
    // wouldn't reach the later groups. Afterwards one forward group at most has a cursor.
    for (int g = 0; g < elem->forward.nbGroups; ++g)
        elem->forward.groups[g].cursor = 0;
    for (int g = 0; g < elem->forward.nbGroups; ++g) {
        VN_RelList &list = elem->forward.groups[g];
        for (int i = 0; i < list.nbRels; ++i)
            if (list.rels[i]->id == id && list.rels[i]->current) {
                list.cursor = i + 1;
                *group = g;
                return 1;
            }
    }

    return 0;
}

// The cursors of all forward groups are reset, but only relations of the given type lose their
// marks.
void VN_elemdictResetCurrFlag(__VN_Elem *elem, int id)
{
    for (int group = 0; elem && group < elem->forward.nbGroups; ++group) {
        VN_RelList &list = elem->forward.groups[group];
        list.cursor = 0;
        for (VN_ARelation &relation : vn_relations(list))
            if (relation.id == id)
                relation.current = 0;
    }
}

// Finds the next series with the same serial number in a group. Returns the index of its first relation, or -1.
static int findSeries(VN_ElemDict *dict, VN_RelList *list, const SearchConditions &wanted, bool forward,
                      bool restart)
{
    // A relation with the serial number of `last` belongs to the series returned before and is
    // skipped. Null: start at the edge of the group and skip nothing.
    const VN_ARelation *last = nullptr;
    int i = forward ? 0 : list->nbRels - 1;
    if (!restart && list->cursor > 0 && list->cursor <= list->nbRels) {
        clearMark(list);
        last = list->rels[list->cursor - 1];
        // With cursor 3 the last relation has index 2, so the search goes on at index 3 forward,
        // or at index 1 backward.
        i = forward ? list->cursor : list->cursor - 2;
    }

    for (; i >= 0 && i < list->nbRels; i += forward ? 1 : -1) {
        const VN_ARelation *rel = list->rels[i];
        if (!wanted.fits(rel) || (last && rel->serial == last->serial))
            continue;
        // Backward, the loop meets a series at its last relation and has to walk to its first.
        // With the serial numbers 5 5 7 7 it starts at index 3 and moves to 2; the next call
        // starts at index 1 and moves to 0.
        while (!forward && i > 0 && wanted.fits(list->rels[i - 1]) &&
               list->rels[i - 1]->serial == rel->serial)
            --i;
        if (vn_elementAt(dict, *list->rels[i]))
            return i;
    }

    return -1;
}

VN_ARelation *VN_elemdictFindSerialRelation(VN_ElemDict *dict, __VN_Elem *elem, int id, int *group,
                                            int chapter, int forward, int restart)
{
    if (!elem)
        return nullptr;

    const int nbGroups = elem->forward.nbGroups;
    // `*group` is only read if the search continues, and must then still contain the group of the
    // previous result. A number out of range ends the search at once.
    int g = !restart ? *group : forward ? 0 : nbGroups - 1;
    for (; g >= 0 && g < nbGroups; g += forward ? 1 : -1) {
        VN_RelList *list = &elem->forward.groups[g];
        const int index = findSeries(dict, list, {id, id, chapter}, forward, restart);
        if (index >= 0) {
            makeCurrent(list, index);
            *group = g;
            return list->rels[index];
        }
        // A finished group loses its cursor, so that a search that comes back to it, for instance
        // in the other direction, starts at its edge.
        list->cursor = 0;
    }

    return nullptr;
}

VN_ARelation *VN_elemdictSetRelToSerialid(VN_ElemDict *dict, __VN_Elem *elem, int id, int serial, int fwd)
{
    if (!elem)
        return nullptr;

    const VN_Relations *side = sideOf(elem, fwd);
    // The marks are removed in all groups of the side beforehand, since the loop below returns at
    // the match and would leave those in later groups.
    for (int group = 0; group < side->nbGroups; ++group)
        clearMark(&side->groups[group]);
    for (int group = 0; group < side->nbGroups; ++group) {
        VN_RelList *list = &side->groups[group];
        for (int i = 0; i < list->nbRels; ++i) {
            VN_ARelation *rel = list->rels[i];
            if (rel->id == id && rel->serial == serial && vn_elementAt(dict, *rel)) {
                makeCurrent(list, i);
                return rel;
            }
        }
        // Groups before the match lose their cursors; groups after it aren't visited and keep
        // theirs.
        list->cursor = 0;
    }

    return nullptr;
}

// `n` counts from 0 within a run of adjacent matches, not within the whole group. Cursor and marks
// aren't used.
VN_ARelation *VN_elemdictGetRelation(VN_ElemDict *, __VN_Elem *elem, int id, int chapter, int n)
{
    int group;
    VN_reldictGetRelChapGrp(&VN_RD, id, &group);
    const VN_RelList *list = groupOf(elem, VN_FORWARD, group);

    const SearchConditions wanted = {id, id, chapter};
    int index = -1; // in the series of adjacent relations of the type
    for (int i = 0; list && i < list->nbRels; ++i) {
        // A relation that doesn't match starts the count again. For type 4 in a group with the ids
        // 4 4 9 4, the index runs 0, 1, -1, 0, so n = 1 gives the second relation and n = 2 gives
        // null.
        index = wanted.fits(list->rels[i]) ? index + 1 : -1;
        if (index >= 0 && index == n)
            return list->rels[i];
    }

    return nullptr;
}

VN_ARelation *VN_elemdictGetRelationFromIds(VN_ElemDict *, __VN_Elem *elem, int id, int chapter, int index,
                                            int serial)
{
    if (!elem)
        return nullptr;

    // An expression may use any group; each other type has one.
    int onlyGroup;
    VN_reldictGetRelChapGrp(&VN_RD, id, &onlyGroup);
    for (int group = 0; group < elem->forward.nbGroups; ++group) {
        const VN_RelList &list = elem->forward.groups[group];
        if (id != VN_REL_EXPRESSION_LINK && group != onlyGroup)
            continue;
        for (VN_ARelation &rel : vn_relations(list)) {
            // The chapter must be equal here: -1 isn't a wildcard, unlike in the searches above.
            // Only the serial number can be left open.
            if (rel.id == id && rel.chapter == chapter && rel.elem == index &&
                (serial < 0 || rel.serial == serial))
                return &rel;
        }
    }

    return nullptr;
}

// Finds the copy of a relation that the element at its source contains. A backward relation names
// that source and the group there; `chapter` is the one of `elem`, because the copy points back to
// it.
VN_ARelation *VN_elemdictFindSourceRelation(VN_ElemDict *dict, __VN_Elem *elem, int chapter)
{
    if (elem)
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            // For a missing source groupOf gets null and returns null, which findFirst turns into
            // an empty loop.
            VN_RelList *forward = groupOf(vn_elementAt(dict, rel), VN_FORWARD, rel.group);
            const SearchConditions wanted = {rel.id, rel.id, chapter};
            // This uses the cursor and marks of the source's group, so it disturbs a search that
            // is under way there. On success the copy remains its current relation.
            for (VN_ARelation *copy = findFirst(dict, forward, wanted); copy;
                 copy = findNext(dict, forward, wanted))
                if (vn_elementAt(dict, *copy) == elem)
                    return copy;
        }

    return nullptr;
}

// Looks through all groups of the side, and doesn't ask whether the other element still exists.
int VN_elemdictRelationCheck(VN_ElemDict *, __VN_Elem *elem, int fwd, int id, int chapter)
{
    const SearchConditions wanted = {id, id, chapter};
    const VN_Relations *side = elem ? sideOf(elem, fwd) : nullptr;
    if (side)
        for (VN_ARelation &relation : vn_relations(*side))
            if (wanted.fits(&relation))
                return 1;

    return 0;
}

int VN_edCheckGroupRelations(__VN_Elem *elem, int, int group)
{
    const VN_RelList *list = groupOf(elem, VN_FORWARD, group);
    return list && list->nbRels > 0;
}

// Relations to missing elements count too, so the result can be higher than the number of elements
// that a search returns.
static int count(const VN_RelList *list, const SearchConditions &wanted)
{
    int result = 0;
    if (list)
        for (const VN_ARelation &rel : vn_relations(*list))
            result += wanted.fits(&rel);

    return result;
}

int VN_elemdictRelationsCount(VN_ElemDict *, __VN_Elem *elem, int fwd, int group, int otherGroup, int id,
                              int chapter)
{
    return count(groupOf(elem, fwd, group), {id, id, chapter, otherGroup});
}

int VN_elemdictRangeRelationsCount(VN_ElemDict *, __VN_Elem *elem, int fwd, int group, int minId, int maxId,
                                   int chapter)
{
    return count(groupOf(elem, fwd, group), {minId, maxId, chapter});
}

// A series is a run of relations of this type with the same serial number; other types in between
// don't end it. Serial numbers 3 3 5 make two series.
int VN_elemdictSerialRelCount(VN_ElemDict *, __VN_Elem *elem, int id, VN_ARelation *rel, int *index)
{
    if (!elem || elem->forward.nbGroups == 0)
        return 0;

    // `index` counts from 1 and remains 0 unless `rel` is the first relation of a series. With 3 3
    // 5, the third relation gives 2 but the second gives 0.
    if (index)
        *index = 0;
    int nbSeries = 0;
    const VN_ARelation *last = nullptr;
    for (VN_ARelation &relation : vn_relations(elem->forward)) {
        if (relation.id != id || (last && last->serial == relation.serial))
            continue;
        last = &relation;
        ++nbSeries;
        if (index && last == rel)
            *index = nbSeries;
    }

    return nbSeries;
}

// An element counts as used if a relation leads to it. With `ignoreHierarchy`, links to parents
// and envelopes in the transformation group don't count, but the same ids in other groups do.
int VN_elemdictIsElemUsed(__VN_Elem *elem, int ignoreHierarchy)
{
    for (int group = 0; elem && group < elem->backward.nbGroups; ++group) {
        const VN_RelList &list = elem->backward.groups[group];
        for (VN_ARelation &relation : vn_relations(list)) {
            const bool isHierarchy = group == VN_RELGR_TRANSFO && (relation.id == VN_REL_PARENT_LINK ||
                                                                   relation.id == VN_REL_MODEL_ENVELOPE);
            if (!ignoreHierarchy || !isHierarchy)
                return 1;
        }
    }

    return 0;
}

void *vn_relCustomData(VN_ElemDict *dict, VN_ARelation *rel)
{
    if (!rel || rel->data)
        return rel ? rel->data : nullptr;

    // A relation without data can be the copy at the other end, so the data is looked up in the
    // forward group that the relation names. Id and serial number identify it there; the first
    // match decides, even if its data is null.
    const VN_RelList *list = groupOf(vn_elementAt(dict, *rel), VN_FORWARD, rel->group);
    if (list)
        for (const VN_ARelation &copy : vn_relations(*list))
            if (copy.id == rel->id && copy.serial == rel->serial)
                return copy.data;

    return nullptr;
}

void *VN_elemdictCusGetRelData(VN_ARelation *rel)
{
    return vn_relCustomData(vn_currentDict(), rel);
}

// Returns the index in the group, from 0. A missing group and a missing relation both give -1.
int vn_relCheck(const VN_Relations *side, int group, int id)
{
    if (!side || group < 0 || group >= side->nbGroups)
        return -1;

    for (int i = 0; i < side->groups[group].nbRels; ++i)
        if (side->groups[group].rels[i]->id == id)
            return i;

    return -1;
}

// Side and group must exist; unlike vn_relCheck, this doesn't test them.
void vn_relGroupDump(const VN_Relations *side, int group)
{
    const VN_RelList &list = side->groups[group];
    fprintf(stderr, "  |  |  |  |Group %d ------------------ vis[%d] --\n", group, list.visit);
    for (int i = 0; i < list.nbRels; ++i) {
        const VN_ARelation *rel = list.rels[i];
        // The data is shown as an address only; the casts give it the width that %lld expects.
        fprintf(stderr, "  |  |  |  |%d relid[%d] activ[%d] grp[%d] chp[%d] elem[%d] data[%lld]", i, rel->id,
                rel->active, rel->group, rel->chapter, rel->elem,
                static_cast<long long>(reinterpret_cast<intptr_t>(rel->data)));
        // A negative number means that the relation has none, so it is left out of the line.
        if (rel->serial >= 0)
            fprintf(stderr, " serialid[%d]", rel->serial);
        if (rel->fcvElem >= 0)
            fprintf(stderr, " actfcv[%d]", rel->fcvElem);
        fprintf(stderr, "\n");
    }
}
