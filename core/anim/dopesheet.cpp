/*
 * Builds items for the selection, or for the scene if nothing is selected, lays them out as rows
 * and keeps the zone on one of those rows. An update runs the Builder over the nodes, carries open
 * relations and the zone's row over from the former items, then replaces these and makes new rows.
 * Rows and members refer to items by index, so an index holds only until the next update.
 * VN_dopeIsElemActive and VN_dopeIsRelActive answer from the zone's row and from a set of elements
 * that is found again whenever the zone is shown or laid out.
 */
#include "core/anim/dopesheet.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "core/anim/dopesheet_rows.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/system/process.h"

VN_DopeSheet VN_dopeSh = {/*zoneShown=*/0, /*startFrame=*/0, /*endFrame=*/2, /*requests=*/0,
                          /*nbIgnoring=*/0};
std::vector<vn_DopeItem> vn_dopeItems;
std::vector<vn_DopeRow> vn_dopeRows;
vn_DopeRow vn_dopeZoneRow;

void VN_dopeFlagsSet(int rebuild, int selection, int relations, int fcurves)
{
    // Bits are only added here, so changes made before an update combine: rebuild and fcurves give
    // 1 | 8 = 9.
    VN_dopeSh.requests |= (rebuild ? VN_DOPE_REBUILD : 0) | (selection ? VN_DOPE_NEW_SELECTION : 0) |
                          (relations ? VN_DOPE_NEW_RELATIONS : 0) | (fcurves ? VN_DOPE_NEW_KEYS : 0);
}

// ---- Elements, curves and their names

static uint64_t keyOf(int chapter, int elem)
{
    // The chapter takes the upper 32 bits and the element the lower ones. The inner casts keep a
    // negative element from spreading its sign into the chapter. Chapter 2 and element 5 give
    // 0x200000005.
    return uint64_t(uint32_t(chapter)) << 32 | uint32_t(elem);
}

__VN_Elem *vn_dopeElem(int chapter, int elem)
{
    return vn_elemdictLiveElem(vn_currentDict(), chapter, elem);
}

fcurve *vn_dopeFcurve(const vn_DopeCurve &curve)
{
    // Only elements of the animation chapter are looked up; the other end of a constraint counts
    // as no element.
    const __VN_Elem *elem =
        curve.chapter == chapters::animation ? vn_dopeElem(curve.chapter, curve.elem) : nullptr;
    return vn_curveOf(elem);
}

// The keys of an interest are listed under its camera or spot light.
__VN_Elem *vn_dopeOwner(int chapter, int elem)
{
    __VN_Elem *owner = vn_dopeElem(chapter, elem);
    const VN_GrafType type = owner && owner->grafNode ? owner->grafNode->type : VN_GRAF_ANY;
    if (type == VN_GRAF_CAMERA_INTEREST)
        return vn_dopeElem(chapter, VN_edGetCamFromCamInt(elem));
    if (type == VN_GRAF_SPOT_INTEREST)
        return vn_dopeElem(chapter, VN_edGetLigFromLigInt(elem));
    return owner;
}

std::string vn_dopeName(int chapter, int elem)
{
    const __VN_Elem *owner = vn_dopeOwner(chapter, elem);
    // The result is an empty string if the owner, its list node or the name is missing, so it can
    // be compared without a check.
    return owner && owner->listNode && owner->listNode->name ? owner->listNode->name : "";
}

std::string vn_dopeName(const vn_DopeRelation &relation)
{
    // All clusters share one relation type, whose name couldn't tell them apart, so a cluster goes
    // by the name of its own element.
    return relation.id == VN_REL_MODEL_CLUSTER ? vn_dopeName(relation.chapter, relation.elem)
                                               : VN_reldictGetRelName(&VN_RD, relation.id);
}

bool vn_dopeIsPart(int relation)
{
    // With these relations the curves belong to the related element and not to the model, so
    // findRelations has to go one level deeper for them.
    return relation == VN_REL_SHAPE_ANIMATION || relation == VN_REL_MODEL_CLUSTER ||
           relation == VN_REL_NODE_LATTICE || relation == VN_REL_BRANCH_LATTICE;
}

// An expression or effect has a relation to each argument, but gets a single row.
static bool hasOneRowPerSerial(int relation)
{
    return relation == VN_REL_EXPRESSION_LINK || relation == VN_REL_CLUSTER_CENTRE ||
           relation == VN_REL_CLUSTER_CENTRE_MATRIX;
}

// A model may have many clusters. In other models of the branch, a cluster with the same name corresponds.
bool vn_dopeIsLike(const vn_DopeRelation &relation, const vn_DopeRelation &chosen)
{
    return relation.id == chosen.id && (relation.id != VN_REL_MODEL_CLUSTER || relation.elem == chosen.elem ||
                                        vn_dopeName(relation) == vn_dopeName(chosen));
}

// The place of a curve among those of its type, since other objects may lack some of the curves before it.
static int indexInType(const vn_DopeRelation &relation, size_t curve, int type)
{
    // With curves of types 3, 7 and 3, the last one has index 1 among those of type 3. Curves that
    // no longer exist aren't counted.
    int index = 0;
    for (size_t i = 0; i < curve; ++i)
        if (const fcurve *fcv = vn_dopeFcurve(relation.curves[i]))
            index += fcv->type == type;
    return index;
}

bool vn_dopeIsLike(const vn_DopeRelation &relation, size_t curve, const vn_DopeRelation &chosen,
                   size_t chosenCurve)
{
    const fcurve *one = vn_dopeFcurve(relation.curves[curve]),
                 *other = vn_dopeFcurve(chosen.curves[chosenCurve]);
    // Rows without an f-curve, such as those of constraints, have no type to compare and match by
    // position only. They never match a row that has a curve.
    if (!one || !other)
        return !one && !other && curve == chosenCurve;
    return one->type == other->type &&
           indexInType(relation, curve, one->type) == indexInType(chosen, chosenCurve, one->type);
}

// ---- Items

static vn_DopeRelation *findOrAddRelation(vn_DopeItem *item, int id, int chapter, int elem)
{
    for (vn_DopeRelation &relation : item->relations)
        if (relation.id == id && relation.chapter == chapter && relation.elem == elem)
            return &relation;
    // The pointer leads into item->relations, and the next addition to that vector may invalidate
    // it. Use it before adding another relation to the item.
    return &item->relations.emplace_back(vn_DopeRelation{id, chapter, elem, /*open=*/false, {}});
}

static void addCurve(vn_DopeRelation *relation, const VN_ARelation &rel)
{
    const auto isSame = [&](const vn_DopeCurve &curve) { return curve.serial == rel.serial; };
    // An expression with three arguments arrives as three relations with one serial. The first
    // makes the row and the other two are dropped.
    if (hasOneRowPerSerial(rel.id) && std::any_of(relation->curves.begin(), relation->curves.end(), isSame))
        return;
    relation->curves.push_back({rel.id, rel.chapter, rel.elem, rel.serial});
    // One curve whose element is marked as open is enough to open the whole relation.
    const __VN_Elem *elem = vn_dopeElem(rel.chapter, rel.elem);
    if (elem && rel.chapter == chapters::animation && elem->dopeState == VN_DOPE_RELATION_OPEN)
        relation->open = true;
}

// The relation to a path or to a deforming curve isn't shown, but the f-curves that have the same relation id are.
static bool isShown(const VN_ARelation &rel)
{
    if (reldictGetRelDopeDisp(&VN_RD, rel.id))
        return true;
    // The rules of a relation id lie next to each other in the table, starting at its index. One
    // displayed rule that leads to the animation chapter is enough.
    const VN_RelRule *rules = VN_RD.rules + VN_reldictGetRelIndexFromId(&VN_RD, rel.id);
    return rel.chapter == chapters::animation &&
           std::any_of(rules, rules + VN_reldictGetRelNbRules(&VN_RD, rel.id), [&](const VN_RelRule &rule) {
               return rule.dopeDisp && rule.dstChapter == rel.chapter;
           });
}

template <class Visit>
static void eachShownRelation(const __VN_Elem *elem, Visit visit)
{
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        // Relations to deleted elements are left out, so a visitor may look up the related element
        // without testing for null.
        if (isShown(rel) && vn_dopeElem(rel.chapter, rel.elem))
            visit(rel);
    }
}

static void sortRelations(vn_DopeItem *item)
{
    // Rows follow the order of the relation dictionary. The sort is stable so that relations with
    // the same id, such as several clusters, stay in the order in which they were found.
    std::stable_sort(item->relations.begin(), item->relations.end(),
                     [](const vn_DopeRelation &a, const vn_DopeRelation &b) {
                         return VN_reldictGetRelIndexFromId(&VN_RD, a.id) <
                                VN_reldictGetRelIndexFromId(&VN_RD, b.id);
                     });
}

static void findRelations(vn_DopeItem *item, const __VN_Elem *elem)
{
    eachShownRelation(elem, [&](const VN_ARelation &rel) {
        // The object's own relations are grouped by id under the object itself, while each part
        // below gets a separate entry under its own element.
        if (!vn_dopeIsPart(rel.id))
            return addCurve(findOrAddRelation(item, rel.id, item->chapter, item->elem), rel);
        vn_DopeRelation *relation = findOrAddRelation(item, rel.id, rel.chapter, rel.elem);
        // Only curves are taken from a part, so the search ends at this level. The inner visitor
        // adds nothing to item->relations, which keeps the relation pointer valid.
        eachShownRelation(vn_dopeElem(rel.chapter, rel.elem), [&](const VN_ARelation &ofPart) {
            if (ofPart.chapter == chapters::animation)
                addCurve(relation, ofPart);
        });
    });
    sortRelations(item);
}

namespace
{
// Lists the selection. Nodes that share an element, like a camera and its interest, make one item.
class Builder
{
  public:
    // Members and the map below hold indexes into this vector, so items may only be appended,
    // never removed or reordered.
    std::vector<vn_DopeItem> items;

    void buildScene(const VN_GrafList &list)
    {
        const __VN_Elem *scene = VN_edGetElemFromScene(nullptr);
        if (!scene)
            return;
        // The scene must be item 0, because the loop below makes all items after it its members.
        // This needs a builder that is still empty.
        items.push_back({vn_DopeKind::SCENE,
                         chapters::scenes,
                         scene->index,
                         /*listed=*/true,
                         /*isBranch=*/false,
                         /*open=*/false,
                         {},
                         {}});
        for (__VN_GrafNode *node : vn_nodes(&list))
            if (isObject(node))
                addObject(node, /*listed=*/false);
        for (size_t i = 1; i < items.size(); ++i)
            items[0].members.push_back(int(i));
    }

    // A selected head brings in the nodes below it as members without rows. If one of these is
    // selected itself, it becomes listed when its own turn comes.
    void buildSelection(const VN_GrafList &list)
    {
        for (__VN_GrafNode *node : vn_nodes(&list)) {
            if (node->type == VN_GRAF_SELECTION && node->selected)
                addSelection(node);
            else if (isObject(node) && node->selected == VN_SELECTED_NODE)
                addObject(node, /*listed=*/true);
            else if (isObject(node) && node->selected == VN_SELECTED_HEAD)
                addBranch(node);
        }
    }

    static bool isObject(const __VN_GrafNode *node)
    {
        return node->type != VN_GRAF_SELECTION && node->type != VN_GRAF_SCENE &&
               node->type != VN_GRAF_PICTURE && node->type != VN_GRAF_ANIMATION;
    }

  private:
    // From keyOf to the index in items. Only objects are entered; the scene and selections are
    // appended directly.
    std::unordered_map<uint64_t, int> indexes;

    int addElem(const __VN_Elem *elem, int chapter, int index, bool listed)
    {
        // The size before the append is the index that a new item will get. If the element is
        // known already, emplace changes nothing and entry gives the existing index.
        const auto [entry, isNew] = indexes.emplace(keyOf(chapter, index), int(items.size()));
        if (isNew) {
            items.push_back({vn_DopeKind::OBJECT,
                             chapter,
                             index,
                             /*listed=*/false,
                             /*isBranch=*/false,
                             /*open=*/false,
                             {},
                             {entry->second}});
            items.back().open = elem->dopeState == VN_DOPE_ITEM_OPEN;
            findRelations(&items.back(), elem);
        }
        // An item may be met first as a member and later as a selected object, or the other way
        // round. Once listed, it stays listed.
        items[size_t(entry->second)].listed |= listed;
        return entry->second;
    }

    int addObject(__VN_GrafNode *node, bool listed)
    {
        int chapter = -1, index = -1;
        const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
        // -1 means that the node has no element in the dictionary, and callers leave it out.
        return elem ? addElem(elem, chapter, index, listed) : -1;
    }

    void addBranch(__VN_GrafNode *node)
    {
        const int head = addObject(node, /*listed=*/true);
        if (head < 0)
            return;
        // A set, because several nodes may lead to the same item, and a member must appear only
        // once.
        std::set<int> members = {head};
        // The nbSub nodes after the head in the list form its branch. The loop also ends if the
        // list does.
        for (int left = node->nbSub; left > 0 && node->next; --left) {
            node = node->next;
            const int member = addObject(node, /*listed=*/false);
            if (member >= 0)
                members.insert(member);
        }
        // The reference is taken only after the loop, since addObject may append to items and move
        // them in memory.
        vn_DopeItem &shown = items[size_t(head)];
        // If the nodes below share the head's element or have none, only the head is left and the
        // item is an ordinary object.
        shown.isBranch = members.size() > 1;
        shown.members.assign(members.begin(), members.end());
        addRowsForMembers(&shown);
    }

    // Gives the head of a branch a row for each parameter that is animated anywhere in the branch.
    void addRowsForMembers(vn_DopeItem *head)
    {
        // The ids are collected first because the head is one of its own members: adding to its
        // relations during the loop would invalidate the iteration.
        std::set<int> ids;
        for (const int member : head->members)
            for (const vn_DopeRelation &relation : items[size_t(member)].relations)
                if (!vn_dopeIsPart(relation.id))
                    ids.insert(relation.id);
        // A relation that the head lacks is added without curves; one that it has is found and
        // keeps them. Additions go to the end, hence the new sort.
        for (const int id : ids)
            findOrAddRelation(head, id, head->chapter, head->elem);
        sortRelations(head);
    }

    void addSelection(__VN_GrafNode *node)
    {
        int chapter = -1, index = -1;
        const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
        if (!elem)
            return;
        std::set<int> members;
        for (const VN_ARelation &rel : vn_relations(elem->forward)) {
            // Curves of the selection itself aren't members; only the related elements outside the
            // animation chapter are.
            const __VN_Elem *member =
                rel.chapter == chapters::animation ? nullptr : vn_dopeElem(rel.chapter, rel.elem);
            if (member)
                members.insert(addElem(member, rel.chapter, rel.elem, /*listed=*/false));
        }
        // Appended after the members, as addElem appends too. It has no relations, so it is laid
        // out as a single row.
        items.push_back({vn_DopeKind::SELECTION,
                         chapter,
                         index,
                         /*listed=*/true,
                         /*isBranch=*/false,
                         /*open=*/false,
                         {},
                         {members.begin(), members.end()}});
    }
};
} // namespace

// ---- The zone

// Elements that are animated while the zone is shown; empty if it is that of the scene
static std::unordered_set<uint64_t> activeElems;

static void findActiveElems()
{
    activeElems.clear();
    // For the scene the set can stay empty, since VN_dopeIsElemActive then accepts every element
    // without looking into it.
    if (!VN_dopeSh.zoneShown || vn_itemOf(vn_dopeZoneRow).kind == vn_DopeKind::SCENE)
        return;
    for (const int member : vn_itemOf(vn_dopeZoneRow).members) {
        const vn_DopeItem &item = vn_dopeItems[size_t(member)];
        activeElems.insert(keyOf(item.chapter, item.elem));
        const __VN_Elem *elem = vn_dopeElem(item.chapter, item.elem);
        if (elem)
            for (const VN_ARelation &rel : vn_relations(elem->forward)) {
                // Parts, and the partner of a camera or light, are separate elements. They have to
                // be entered too, or they would stand still while their object moves.
                if (vn_dopeIsPart(rel.id) || rel.id == VN_REL_CAMERA_PAIR || rel.id == VN_REL_LIGHT_PAIR)
                    activeElems.insert(keyOf(rel.chapter, rel.elem));
            }
    }
}

void vn_dopeShowZone(const vn_DopeRow &row, int start, int end)
{
    vn_dopeZoneRow = row;
    VN_dopeSh.startFrame = start;
    VN_dopeSh.endFrame = end;
    // Must be set before the call below, which leaves the set empty while no zone is shown.
    VN_dopeSh.zoneShown = 1;
    findActiveElems();
}

void vn_dopeHideZone()
{
    if (!VN_dopeSh.zoneShown)
        return;
    // The zone is removed before the evaluation, so that the activity tests no longer answer from
    // it.
    VN_dopeSh.zoneShown = 0;
    activeElems.clear();
    vn_dopeEvaluateRest();
}

int VN_dopeIsElemActive(int chapter, int element)
{
    // zoneShown is tested first because the zone's row may hold an invalid index while no zone is
    // shown.
    return VN_dopeSh.zoneShown &&
           (VN_dopeSh.nbIgnoring > 0 || vn_itemOf(vn_dopeZoneRow).kind == vn_DopeKind::SCENE ||
            activeElems.count(keyOf(chapter, element)));
}

int VN_dopeIsRelActive(int relation)
{
    if (!VN_dopeSh.zoneShown)
        return 0;
    const int row = vn_dopeZoneRow.relation;
    // A row for a whole object has relation -1 and accepts every relation. Otherwise the ids are
    // compared, so the same relation of the other members is active too.
    return row < 0 || vn_itemOf(vn_dopeZoneRow).relations[size_t(row)].id == relation;
}

// ---- Rows

// Heights in units of the vertical axis. The name of an item is above its first row.
enum { ITEM_HEIGHT = 4, RELATION_HEIGHT = 3, CURVE_HEIGHT = 2, NAME_HEIGHT = 2 };

void vn_dopeLayOut()
{
    vn_dopeRows.clear();
    // top is the lower edge of what has been placed so far. A closed first item has its name from
    // 0 to -2 and its row from -2 to -6; the name of the next item starts at -6.
    int top = 0;
    const auto add = [&](int item, int relation, int curve, int height) {
        vn_dopeRows.push_back({item, relation, curve, top - height, top});
        top -= height;
    };
    for (size_t i = 0; i < vn_dopeItems.size(); ++i) {
        const vn_DopeItem &item = vn_dopeItems[i];
        if (!item.listed)
            continue;
        top -= NAME_HEIGHT;
        // An open item without relations gets the row of a closed one, so that each listed item
        // has at least one row. Relations without curves are treated likewise below.
        if (!item.open || item.relations.empty()) {
            add(int(i), /*relation=*/-1, /*curve=*/-1, ITEM_HEIGHT);
            continue;
        }
        for (size_t r = 0; r < item.relations.size(); ++r) {
            const vn_DopeRelation &relation = item.relations[r];
            if (!relation.open || relation.curves.empty())
                add(int(i), int(r), /*curve=*/-1, RELATION_HEIGHT);
            else
                for (size_t c = 0; c < relation.curves.size(); ++c)
                    add(int(i), int(r), int(c), CURVE_HEIGHT);
        }
    }

    if (!VN_dopeSh.zoneShown)
        return;
    // If the zone's row was opened, the zone goes to the first row in it; if it was closed, to the row that contains
    // it.
    const vn_DopeRow former = vn_dopeZoneRow;
    // -1 on either side matches. A zone at relation 1, curve 2 moves to the row (1, -1) when the
    // relation is closed, and from there to (1, 0) when it is opened again.
    const auto isSameOrWhole = [](int part, int formerPart) {
        return part < 0 || formerPart < 0 || part == formerPart;
    };
    for (const vn_DopeRow &row : vn_dopeRows)
        if (row.item == former.item && isSameOrWhole(row.relation, former.relation) &&
            isSameOrWhole(row.curve, former.curve)) {
            vn_dopeZoneRow = row;
            return findActiveElems();
        }
    // No row belongs to the object any more. This also handles item -1 from findRowAgain, which no
    // row can match.
    vn_dopeHideZone();
}

const vn_DopeRow *vn_dopeRowAt(float height, bool above)
{
    for (const vn_DopeRow &row : vn_dopeRows) {
        // The test for the very first row comes first, as there is no row before it to read.
        const bool isFirst = &row == vn_dopeRows.data() || (&row)[-1].item != row.item;
        // The bottom belongs to a row and the top doesn't, so adjoining rows never both match.
        // With rows from -6 to -2 and from -12 to -8 of two items, -7 finds nothing, or the second
        // row if above is set.
        if (height >= float(row.bottom) && height < float(row.top + (above && isFirst ? NAME_HEIGHT : 0)))
            return &row;
    }
    return nullptr;
}

// ---- Update

// The index of the same object in the new items, or -1
static int findAgain(const std::vector<vn_DopeItem> &items, const vn_DopeItem &former)
{
    for (size_t i = 0; i < items.size(); ++i)
        if (items[i].listed && items[i].chapter == former.chapter && items[i].elem == former.elem)
            return int(i);
    return -1;
}

static void keepOpen(std::vector<vn_DopeItem> *items, const std::vector<vn_DopeItem> &formerItems)
{
    for (const vn_DopeItem &former : formerItems) {
        // Only the state of relations is carried over here. Whether the item itself is open was
        // read from its element in addElem.
        const int index = former.open ? findAgain(*items, former) : -1;
        if (index < 0)
            continue;
        for (vn_DopeRelation &relation : (*items)[size_t(index)].relations)
            for (const vn_DopeRelation &before : former.relations)
                if (before.open && before.id == relation.id && before.elem == relation.elem)
                    relation.open = true;
    }
}

// The zone's row in the new items; -1 as item if the object is gone
static vn_DopeRow findRowAgain(const std::vector<vn_DopeItem> &items)
{
    // A reference into the former items, so this has to run before they are replaced.
    const vn_DopeItem &former = vn_itemOf(vn_dopeZoneRow);
    vn_DopeRow row = vn_dopeZoneRow;
    row.item = findAgain(items, former);
    if (row.item < 0 || row.relation < 0)
        return row;

    const vn_DopeRelation &relation = former.relations[size_t(row.relation)];
    const std::vector<vn_DopeRelation> &relations = items[size_t(row.item)].relations;
    const auto match = std::find_if(relations.begin(), relations.end(), [&](const vn_DopeRelation &each) {
        return each.id == relation.id && each.chapter == relation.chapter && each.elem == relation.elem;
    });
    // If the relation is gone, the zone falls back to the whole object, and the layout then moves
    // it to the object's first row. The heights are filled in there as well.
    if (match == relations.end())
        return {row.item, /*relation=*/-1, /*curve=*/-1, /*bottom=*/0, /*top=*/0};
    row.relation = int(match - relations.begin());
    if (row.curve < 0)
        return row;

    const vn_DopeCurve &curve = relation.curves[size_t(row.curve)];
    // Stays -1 if the curve is gone, which leaves the zone on its relation.
    row.curve = -1;
    for (size_t i = 0; i < match->curves.size(); ++i)
        if (match->curves[i].elem == curve.elem && match->curves[i].serial == curve.serial)
            row.curve = int(i);
    return row;
}

void VN_dopeItemTableUpdate()
{
    const VN_GrafList *list = vn_currentGrafList();
    // If one of these is missing, the former items, rows and zone are left as they are.
    if (VN_standaloneRenderer || !list || !vn_currentDict() || !VN_addInDictionary)
        return;

    Builder builder;
    builder.buildSelection(*list);
    const auto isListed = [](const vn_DopeItem &item) { return item.listed; };
    if (std::none_of(builder.items.begin(), builder.items.end(), isListed)) {
        // Starts again with an empty builder, as buildScene requires.
        builder = {};
        builder.buildScene(*list);
    }
    keepOpen(&builder.items, vn_dopeItems);

    // This and keepOpen compare with the former items and must come before the move below. Until
    // vn_dopeLayOut has run, the zone's item may be -1 and mustn't be passed to vn_itemOf.
    if (VN_dopeSh.zoneShown)
        vn_dopeZoneRow = findRowAgain(builder.items);
    vn_dopeItems = std::move(builder.items);
    vn_dopeLayOut();
}

void VN_dopeSheetFree()
{
    // Cleared directly and not by vn_dopeHideZone, which would evaluate the scene as well.
    VN_dopeSh.zoneShown = 0;
    activeElems.clear();
    vn_dopeItems.clear();
    vn_dopeRows.clear();
}
