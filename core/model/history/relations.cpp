// Undo for relations, which end with the objects that they connect or are removed by a command. They come back in their
// old order, since surfaces refer to their curves by number.

#include "core/model/history/relations.h"

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <map>
#include <utility>

#include "core/construction/surface_zip.h"
#include "core/database/relation.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/reconnect.h"
#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/tokens.h"

using namespace history;

// Saves relations between elements in a form that outlives the elements, and makes them again.
// Relations::add() notes each end as a RelationEnd, the settings as text, and the place in the
// list. restore() finds both ends, adds what is absent and moves it towards its old place.
// replace() leads from the present relations of an element to the saved ones: it removes those
// whose ids differ and then calls restore(). An end whose element may come back under another
// index is found by its owner, serial number or name instead.
static __VN_Model *ownerBy(const __VN_Elem *elem, int relation)
{
    for (const VN_ARelation &rel : vn_relations(elem->backward))
        if (rel.id == relation)
            if (const __VN_Elem *owner = vn_elementAt(vn_currentDict(), rel))
                return vn_modelOf(owner);
    return nullptr;
}

RelationEnd::RelationEnd(int ofChapter, int ofIndex, void *ofObject)
    : chapter(ofChapter), index(ofIndex), object(ofObject)
{
    const bool isCluster = chapter == chapters::clusters, isCurve = chapter == chapters::animation,
               isSelection = chapter == chapters::selections;
    // Only in these four chapters is the element looked up for a further mark to find it by. In
    // other chapters index and object are enough.
    const __VN_Elem *elem = isCluster || isCurve || isSelection || chapter == chapters::lattices
                                ? vn_elemdictLiveElem(vn_currentDict(), chapter, index)
                                : nullptr;
    if (!elem || !object || elem->data != object)
        return;
    if (isCurve) {
        noteCurve(elem);
        return;
    }
    if (isSelection) {
        selection = vn_selectionOf(elem)->serial;
        return;
    }
    if (isCluster) {
        model = ownerBy(elem, VN_REL_MODEL_CLUSTER);
        const kluster *own = vn_clusterOf(elem);
        cluster = own->serial;
        name = own->name ? own->name : "";
        return;
    }
    for (const int relation : {VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE})
        if (__VN_Model *owner = ownerBy(elem, relation)) {
            model = owner;
            lattice = relation;
        }
}

// Does nothing for animation files without a hierarchy, since they drive no element.
void RelationEnd::noteCurve(const __VN_Elem *elem)
{
    if (elem->hierLevel < 1)
        return;
    // The first live element that refers to the curve is taken as the driven one. A named
    // selection is passed over, since it only lists the curve as a member.
    for (const VN_ARelation &back : vn_relations(elem->backward))
        if (const __VN_Elem *owner =
                back.id != VN_REL_SELECTION_MEMBER ? vn_elementAt(vn_currentDict(), back) : nullptr) {
            // The driven element is a RelationEnd itself, so if it is a cluster, it is found by
            // its own serial number or name.
            driven = std::make_shared<RelationEnd>(back.chapter, back.elem, owner->data);
            curve = vn_curveOf(elem)->type;
            return;
        }
}

// The curve with the old index, or else the first one
__VN_Elem *RelationEnd::findCurve() const
{
    __VN_Elem *result = nullptr;
    if (const __VN_Elem *owner = driven->find())
        for (const VN_ARelation &relation : vn_relations(owner->forward)) {
            __VN_Elem *elem = relation.chapter == chapter
                                  ? vn_elemdictLiveElem(vn_currentDict(), chapter, relation.elem)
                                  : nullptr;
            // With the old index 9 and matching curves 7, 9 and 12, the loop first takes 7,
            // replaces it by 9, and 12 changes nothing.
            if (elem && elem->hierLevel > 0 && elem->data && vn_curveOf(elem)->type == curve &&
                (!result || elem->index == index))
                result = elem;
        }
    return result;
}

__VN_Elem *RelationEnd::findSelection() const
{
    for (__VN_Elem *elem : vn_liveElements(vn_elemdictChapter(vn_currentDict(), chapter)))
        if (const VN_NamedSelection *own = vn_selectionOf(elem); own && own->serial == selection)
            return elem;
    return nullptr;
}

__VN_Elem *RelationEnd::find() const
{
    VN_ElemDict *dict = vn_currentDict();
    // The special marks are tested first. An end that has none of them, or a selection with serial
    // number 0, goes by index and object below.
    if (driven)
        return findCurve();
    if (selection)
        return findSelection();
    if (model) {
        // Must come before model->klusters is read, since the pointer may outlast the model's
        // place in the scene.
        if (!vn_elementOf(model))
            return nullptr;
        if (lattice)
            return VN_edGetElemFromLattice(model, lattice == VN_REL_BRANCH_LATTICE, /*index=*/nullptr);
        kluster *match = model->klusters;
        while (match && match->serial != cluster)
            match = match->next;
        match = match ? match : VN_klusterGetByName(model, name.c_str());
        return vn_elementOf(match);
    }
    // The index may belong to another element by now, so it counts only with the same object.
    // Otherwise the chapter is searched for the object.
    __VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, index);
    return elem && elem->data == object ? elem : VN_elemdictGetElemFromData(dict, chapter, object, nullptr);
}

bool RelationEnd::isSame(const RelationEnd &other) const
{
    if (chapter != other.chapter || model != other.model)
        return false;
    // A curve that was made again has a new object. The old index is then enough, if it drives the
    // same element and has the same type.
    if (driven && other.driven)
        return driven->isSame(*other.driven) && curve == other.curve &&
               (object == other.object || index == other.index);
    if (!model)
        return selection ? selection == other.selection : object == other.object;
    return lattice == other.lattice && (cluster == other.cluster || name == other.name);
}

// The data of a relation as scene files store it. This includes settings of deformations, which are kept in the models
static std::string textOf(int chapter, __VN_Elem *elem, VN_ARelation *rel)
{
    VN_elemdictStoreRelationData(chapter, elem, rel);
    char *text = nullptr;
    size_t size = 0;
    if (FILE *file = open_memstream(&text, &size)) {
        VN_elemdictWriteRelationData(file, chapter, rel);
        // The stream must be closed first, since text and size are valid only after a flush or
        // close. The buffer then belongs to the caller, who frees it.
        fclose(file);
    }
    std::string data(text ? text : "", size);
    free(text);
    return data;
}

void Relations::add(__VN_Elem *source, int chapter, int group, int index)
{
    VN_ARelation *rel = source->forward.groups[group].rels[index];
    const __VN_Elem *other = vn_elementAt(vn_currentDict(), *rel);
    // A relation whose other end is not live is left out. The set keeps a relation from being
    // saved twice when several calls reach it.
    if (other && added.insert({source, group, index}).second)
        relations.push_back({{chapter, source->index, source->data},
                             {rel->chapter, other->index, other->data},
                             group,
                             rel->group,
                             rel->id,
                             rel->serial,
                             Switch(rel),
                             textOf(chapter, source, rel),
                             index});
}

// A negative serial takes the relations of this id with any serial number.
void Relations::addAll(__VN_Elem *source, int chapter, int id, int serial)
{
    for (int group = 0; group < source->forward.nbGroups; ++group)
        for (int i = 0; i < source->forward.groups[group].nbRels; ++i)
            if (const VN_ARelation *rel = source->forward.groups[group].rels[i];
                rel->id == id && (serial < 0 || rel->serial == serial))
                add(source, chapter, group, i);
}

// The index of the n-th equal relation between two elements, since one curve may cut a surface several times. -1: there
// is none
static int indexOf(const Relations::SavedRelation &relation, const __VN_Elem *from, const __VN_Elem *to,
                   int n)
{
    if (relation.fromGroup >= from->forward.nbGroups)
        return -1;
    const VN_RelList &list = from->forward.groups[relation.fromGroup];
    for (int i = 0; i < list.nbRels; ++i) {
        const VN_ARelation *rel = list.rels[i];
        // The count n is tested last, so it goes down only at a match. With n = 1 the first match
        // makes it 0 and is passed over, and the second is returned.
        if (rel->id == relation.id && rel->chapter == relation.to.chapter && rel->elem == to->index &&
            rel->group == relation.toGroup && rel->serial == relation.serial && n-- == 0)
            return i;
    }
    return -1;
}

// The settings of a relation; null: it has none
static void *readData(const Relations::SavedRelation &relation)
{
    if (relation.data.empty())
        return nullptr;
    FILE *file = fmemopen(const_cast<char *>(relation.data.data()), relation.data.size(), "r");
    if (!file)
        return nullptr;
    VN_fileTokenRead(file); // the keyword that begins the block
    void *data = VN_elemdictReadRelationData(file, relation.id);
    fclose(file);
    return data;
}

// earlier: the restored relations that had a lower place, and stay in front of this one
static void restoreOne(Relations::SavedRelation &relation, __VN_Elem *from, const __VN_Elem *to, int n,
                       std::set<const VN_ARelation *> &earlier)
{
    int index = indexOf(relation, from, to, n);
    // A relation that is already present is not added again. It still counts as earlier, so that
    // later ones are not moved in front of it.
    if (index >= 0)
        return (void)earlier.insert(from->forward.groups[relation.fromGroup].rels[index]);

    void *data = readData(relation);
    // The settings go to the relation with this call. If it fails, they are freed here.
    if (!VN_elemdictAddSerialRelation(vn_currentDict(), &VN_RD, relation.from.chapter, relation.to.chapter,
                                      relation.fromGroup, relation.toGroup, from->index, to->index,
                                      relation.id, relation.serial,
                                      /*rule=*/1, /*position=*/0, data, /*active=*/1, /*checkFanout=*/0))
        return vn_relFreeData(relation.id, relation.to.chapter, to->index, data);

    // The call above tells only of success, so the place has to be looked up.
    index = indexOf(relation, from, to, n);
    if (index < 0)
        return;
    VN_ARelation **rels = from->forward.groups[relation.fromGroup].rels;
    relation.relationSwitch.apply(rels[index], from, relation.from.chapter);
    // Take A, C, B with equal ids, where B was just added at 2 and had index 1: one swap gives A,
    // B, C. The move also stops at a relation of another id or at one restored before. Only
    // pointers are swapped, so the addresses in earlier stay valid.
    for (; index > relation.index && rels[index - 1]->id == relation.id && !earlier.contains(rels[index - 1]);
         --index)
        std::swap(rels[index], rels[index - 1]);
    earlier.insert(rels[index]);
}

// Marks the points of surfaces at which they are zipped.
static void markZips(const std::vector<Relations::SavedRelation> &relations)
{
    for (const Relations::SavedRelation &relation : relations)
        if (relation.id == VN_REL_SURFACE_ZIP)
            for (const RelationEnd *end : {&relation.from, &relation.to})
                if (const __VN_Elem *elem = end->find())
                    vn_zipMarkPoints(vn_modelOf(elem));
}

void Relations::restore()
{
    // Lower places come first, so that a relation finds those that belong in front of it already
    // restored.
    std::stable_sort(relations.begin(), relations.end(),
                     [](const SavedRelation &a, const SavedRelation &b) { return a.index < b.index; });
    // If one curve cuts a surface twice, both relations have the same key. The first gets 0 and
    // the second 1, so if just one of them is still present, the second is not found and is added.
    std::map<std::tuple<const __VN_Elem *, const __VN_Elem *, int, int, int, int>, int> counts;
    std::set<const VN_ARelation *> restored;
    for (SavedRelation &relation : relations) {
        __VN_Elem *from = relation.from.find(), *to = relation.to.find();
        if (from && to)
            restoreOne(
                relation, from, to,
                counts[{from, to, relation.fromGroup, relation.toGroup, relation.id, relation.serial}]++,
                restored);
    }
    markZips(relations);
    vn_elemdictSetChanged(vn_currentDict());
}

// ---- Relations that a command removes, adds or changes

// The settings of a relation without the place where a limit constraint has left its model.
static std::string withoutSettledPlace(const Relations::SavedRelation &relation)
{
    std::string text = relation.data;
    const size_t start = text.find("SETTLED ");
    if (start != text.npos) {
        // In "SETTLED 1 2 3 rest" end moves to the start of "rest", and all before it is cut from
        // start on. If a blank is absent, find() returns npos, and npos + 1 wraps to 0, which ends
        // the loop. With start above 0, end - start is then so large that erase() cuts to the end
        // of the text.
        size_t end = text.find(' ', start) + 1;
        for (int number = 0; number < 3 && end != text.npos + 1; ++number)
            end = text.find(' ', end) + 1;
        text.erase(start, end - start);
    }
    return text;
}

bool Relations::SavedRelation::joinsSame(const SavedRelation &other) const
{
    // The from end is not compared, so both relations must come from the same element.
    return to.isSame(other.to) && id == other.id && serial == other.serial && toGroup == other.toGroup &&
           relationSwitch == other.relationSwitch;
}

bool Relations::SavedRelation::operator==(const SavedRelation &other) const
{
    return joinsSame(other) &&
           (data == other.data || withoutSettledPlace(*this) == withoutSettledPlace(other));
}

// For these ids replace() calls vn_useRelated() once the relations are back. The two ranges follow
// the numeric order of the constants, so a new constant between their bounds is included.
bool history::isKnownToObject(int id)
{
    switch (id) {
    case VN_REL_MODEL_PATH:
    case VN_REL_NODE_WAVE:
    case VN_REL_BRANCH_WAVE:
    case VN_REL_WAVE_PATH:
    case VN_REL_CAMERA_PATH:
    case VN_REL_INTEREST_PATH:
    case VN_REL_LIGHT_PATH:
    case VN_REL_LIGHT_INTEREST_PATH:
    case VN_REL_SELECTIVE_MODELS:
        return true;
    default:
        return (id >= VN_REL_NODE_CURVE_FITTING && id <= VN_REL_BRANCH_SURFACE_FITTING) ||
               (id >= VN_REL_DEFAULT_GRAVITY && id <= VN_REL_DYNAMIC_OBSTACLE);
    }
}

// Compares the relations with this id in the order of the lists. The same relations in another
// order count as different, so that replace() also brings back the order.
static bool isSame(const std::vector<Relations::SavedRelation> &a,
                   const std::vector<Relations::SavedRelation> &b, int id)
{
    const auto isOther = [id](const Relations::SavedRelation &relation) { return relation.id != id; };
    auto first = a.begin(), second = b.begin();
    for (;; ++first, ++second) {
        first = std::find_if_not(first, a.end(), isOther);
        second = std::find_if_not(second, b.end(), isOther);
        if (first == a.end() || second == b.end())
            return first == a.end() && second == b.end();
        if (!(*first == *second))
            return false;
    }
}

static void removeSwitches(__VN_Elem *elem, int chapter, const std::set<int> &ids)
{
    std::vector<VN_ARelation *> switched; // collected first, since removing a switch removes relations
    for (VN_ARelation &rel : vn_relations(elem->forward)) {
        if (rel.fcvElem >= 0 && ids.count(rel.id))
            switched.push_back(&rel);
    }
    for (VN_ARelation *rel : switched)
        vn_edRemoveSwitchCurve(rel, elem->data, chapter);
}

void Relations::replace(__VN_Elem *elem, int chapter, const Relations &now)
{
    VN_ElemDict *dict = vn_currentDict();
    std::set<int> ids;
    for (const std::vector<SavedRelation> *list : {&now.relations, &std::as_const(relations)})
        for (const SavedRelation &relation : *list)
            ids.insert(relation.id);
    // Ids whose relations are equal in both lists are dropped, so these relations are not removed
    // below, and restore() finds them in place.
    std::erase_if(ids, [&](int id) { return isSame(now.relations, relations, id); });

    // Curves that drive the values of a relation are related by its serial number, and stay. Only its switch is
    // removed.
    removeSwitches(elem, chapter, ids);
    for (const SavedRelation &relation : now.relations) {
        const __VN_Elem *to = ids.count(relation.id) ? relation.to.find() : nullptr;
        // Relations with a serial number have several ends, which are removed together
        if (to && relation.serial >= 0)
            VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, elem->index, relation.id, relation.serial);
        else if (to)
            VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, chapter, relation.to.chapter, elem->index,
                                               to->index, relation.id, /*rule=*/0, /*unused=*/0,
                                               /*serial=*/-1);
    }
    restore();
    // restore() marks the surfaces of the saved zips. Those whose zip was just removed have to be
    // marked as well.
    markZips(now.relations);
    for (const int id : ids)
        if (isKnownToObject(id))
            vn_useRelated(dict, elem, chapter, id);
}
