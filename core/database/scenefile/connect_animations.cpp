// Connects the curves of an animation file with the elements that they animate, and writes the values of structure keys
// to their elements.

#include <algorithm>
#include <string>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

namespace
{

// Links the contents of animation files to the elements they animate. For each file that a load is
// adding, VN_elemdictSetAnimationRelations calls VN_elemdictSetAnimRelation, which finds the root
// of the hierarchy, then the target of each entry by its name, and passes the items to
// connectItem. A curve becomes a relation between target and curve, or its keys go into a curve
// that is there already; a static value is written straight to the target. Connection carries the
// settings that hold for the whole file. VN_elemdictMapStructKey writes static values only and
// takes its targets from the entries.
struct Connection {
    VN_ElemDict *dict;
    VN_RelDict *rels;
    int chapter;   // of the animated elements
    int file;      // element of ANIMATION that contains the curves; -1: none
    bool asStored; // false: the hierarchy may be animated already
    float offset;  // in seconds
};

// Keeps only the name proper from the entry's full name, so that version, prefix or suffix don't
// disturb a comparison with the name of a model part.
std::string nameOf(const VN_HierAnimElem &entry)
{
    char prefix[1024], name[1024], version[1024], precision[1024], suffix[1024];
    dbfilenameExpand(entry.name, prefix, name, version, precision, suffix);
    return name;
}

// An element without a grafNode can't be selected at all and therefore doesn't count as
// unselected.
bool isUnselected(const __VN_Elem *elem)
{
    return elem->grafNode && elem->grafNode->selected == VN_SELECTED_NOT;
}

// Gives the index in ANIMATION of the element whose object is this curve; negative if there is
// none.
int curveElement(VN_ElemDict *dict, void *curve)
{
    return VN_elemdictFindElemByData(dict, chapters::animation, curve);
}

// Deletes a curve and its element, and removes it from the file's record.
void dropCurve(VN_ElemDict *dict, VN_HierAnimElem &entry, int item)
{
    auto *curve = static_cast<fcurve *>(entry.data[item]);
    // Static values, empty items and curves without an element give -1 and stay as they are.
    // Callers can therefore pass any item of an entry.
    const int index = curve && entry.kind[item] == VN_HIERITEM_CURVE ? curveElement(dict, curve) : -1;
    if (index < 0)
        return;

    // The element goes first, while the curve that it refers to still exists.
    VN_elemdictSetDeleteElem(dict, chapters::animation, VN_elemdictGetElem(dict, chapters::animation, index),
                             index);
    VN_fcurveRemove(&curve);
    // connectItem skips items without data, so the deleted curve can't be reached through the
    // record again.
    entry.data[item] = nullptr;
}

// The source is the index of the ANIMATION element that the value comes from, or -1 if there is
// none.
void writeStaticValue(__VN_Elem *target, int chapter, const void *data, int source)
{
    const auto *stored = static_cast<const VN_HaStaticVal *>(data);
    const VN_FcvAccessInfo access = {};
    VN_AttributeValue value = {};
    value.type = VN_TYP_FLOAT;
    value.value.f = stored->value;
    VN_edElementStaticValueSet(target, chapter, stored->type, &access, &value, source,
                               /*customName=*/nullptr);
}

// --- connecting one curve. False: the curve doesn't count as connected

fcurve *curveOfSameType(__VN_Elem *target, int relation, int type)
{
    int group = 0;
    VN_reldictGetRelChapGrp(&VN_RD, relation, &group);
    // Curves of one relation can differ in type, so the search goes on until the type matches too.
    // VN_edFindNextFcv gets no position and continues what VN_edFindFcv began; don't start another
    // search inside this loop.
    fcurve *result = VN_edFindFcv(target, group, relation);
    while (result && result->type != type)
        result = VN_edFindNextFcv(target, group, relation);
    return result;
}

// Makes the curve switch another relation of the element.
void connectSwitch(const Connection &connection, __VN_Elem *target, int relation, int occurrence, int index)
{
    // Ordinary relations are found by their kind and occurrence. For expression links the
    // occurrence is the curve's identifier instead, and VN_FCV_CUSTOM_VALUE stands for no link, so
    // nothing is switched then.
    VN_ARelation *switched = nullptr;
    if (relation != VN_REL_EXPRESSION_LINK)
        switched = VN_elemdictGetRelation(connection.dict, target, relation, /*chapter=*/-1, occurrence);
    else if (occurrence != VN_FCV_CUSTOM_VALUE)
        switched = VN_edExprRelGetFromFcvID(connection.dict, target, occurrence);
    if (!switched)
        return;

    // The connection is recorded twice: the switched relation notes the index of its curve, and
    // the element gets an activation relation with that curve.
    switched->fcvElem = index;
    VN_elemdictAddUnCompleteRelation(connection.dict, connection.rels, connection.chapter,
                                     chapters::animation, target->index, index, VN_REL_ACTIVATION_CURVE);
}

bool connectCurve(const Connection &connection, __VN_Elem *target, VN_HierAnimElem &entry, int item,
                  int index)
{
    auto *curve = static_cast<fcurve *>(entry.data[item]);
    int relation, group, rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, curve->type, &relation, &group, &rule, &component);
    // For an activation curve the entry names the relation to be switched. The result is false
    // even if that succeeds, so such curves don't appear in the count.
    if (relation == VN_REL_ACTIVATION_CURVE) {
        connectSwitch(connection, target, entry.relid[item], entry.occid[item], index);
        return false;
    }
    // This type of curve belongs to no relation. It counts as connected, but nothing is added.
    if (relation == 0)
        return true;

    curve->owner = target->data;
    if (!connection.asStored) {
        // The element has such a curve already, so the keys are inserted into that one, shifted by
        // the offset. Only then may the file's own curve be deleted, as it is the source of the
        // keys.
        if (fcurve *present = curveOfSameType(target, relation, curve->type)) {
            VN_fcvSimplePasteInsert(curve, present, connection.offset, connection.offset);
            dropCurve(connection.dict, entry, item);
            return true;
        }
        constexpr float allTime = 1e10f;
        // The range is meant to take in the whole curve, so that it moves by the offset without
        // changing its shape.
        VN_fcvMoveKeyTime(curve, -allTime, allTime, connection.offset, VN_ALL_KEYS);
        // The file may be an earlier one of the same hierarchy. The curve has to move under it, or
        // it would still belong to the file it was read from.
        if (connection.file >= 0)
            VN_elemdictGetElem(connection.dict, chapters::animation, index)->hierRoot = connection.file;
    }
    // A load restores the stored state; curves that are added to a hierarchy later start switched
    // on.
    const int active = connection.asStored ? entry.act[item] : 1;
    curve->active = curve->shown = active; // files contain this state only in the relation
    VN_elemdictAddUnCompleteRelation(connection.dict, connection.rels, connection.chapter,
                                     chapters::animation, target->index, index, relation, rule, component,
                                     /*data=*/nullptr, active);
    return true;
}

bool connectItem(const Connection &connection, __VN_Elem *target, VN_HierAnimElem &entry, int item)
{
    void *data = entry.data[item];
    if (!data)
        return false;
    // A load ignores the selection and takes all items. Otherwise the user's choice counts, and a
    // curve left out is deleted together with its element.
    if (!connection.asStored && !entry.sel[item]) {
        dropCurve(connection.dict, entry, item);
        return false;
    }
    if (entry.kind[item] == VN_HIERITEM_STATIC_VALUE) {
        writeStaticValue(target, connection.chapter, data, connection.file);
        return true;
    }
    // An item of another kind, or a curve without an element in ANIMATION, gives -1 and isn't
    // connected.
    const int index = entry.kind[item] == VN_HIERITEM_CURVE ? curveElement(connection.dict, data) : -1;
    return index >= 0 && connectCurve(connection, target, entry, item, index);
}

// --- the root of the animated hierarchy

int relatedRoot(VN_ElemDict *dict, __VN_Elem *file, int chapter, int relation)
{
    // The relation leads from the hierarchy's root to the file, hence the search backwards. The
    // result is -1 if the file belongs to no hierarchy of this chapter.
    int index = -1;
    const __VN_Elem *root = VN_elemdictFindRelatedElem(dict, file, VN_BACKWARD, VN_RELGR_PARAM, relation,
                                                       chapter, nullptr, nullptr);
    if (root)
        index = root->index;
    return index;
}

// Relates the file with a hierarchy that the user has selected. Returns the hierarchy's animation file, which may be an
// earlier one.
int tieToRoot(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *file, __VN_Elem *root, int chapter,
              int relation)
{
    // A file that has a root in this chapter keeps it, even if that is a different one, and gets
    // no second relation.
    if (relatedRoot(dict, file, chapter, relation) < 0)
        VN_elemdictAddRelation(dict, rels, root->hierRoot, file->index, relation);
    // Must follow the step above: a root that had no animation finds the file that has just been
    // related with it. The result is -1 if the file was already tied to another hierarchy and this
    // one has none.
    const __VN_Elem *present = VN_elemdictFindRelatedElem(dict, root, VN_FORWARD, VN_RELGR_PARAM, relation,
                                                          chapters::animation, nullptr, nullptr);
    return present ? present->index : -1;
}

} // namespace

// Finds a part of another copy of the animated model. A load adds numbers to names that the scene has already, as in
// "wheel_2". Parts that have an entry of their own are left out.
static __VN_Model *findNumbered(__VN_Model *top, const VN_HierAnim *anim, const std::string &name)
{
    const std::string start = name + "_";
    for (__VN_Model *node = top; node; node = VN_modelNextSon(top, node)) {
        const std::string ownName = node->name ? node->name : "";
        // At least one character must follow the underscore, and digits only. For "wheel", the
        // name "wheel_2" fits, but "wheel_" and "wheel_2b" don't. If the record has an entry
        // "wheel_2" as well, that part is left to it. The first part that fits is taken.
        if (ownName.size() > start.size() && ownName.starts_with(start) &&
            ownName.find_first_not_of("0123456789", start.size()) == ownName.npos &&
            std::none_of(anim->elems, anim->elems + anim->nbElems,
                         [&](const VN_HierAnimElem &entry) { return nameOf(entry) == ownName; }))
            return node;
    }
    return nullptr;
}

// Returns an index in the record's chapter, or -1 if a model part isn't found. For scenes it is 0,
// without a look at the name.
int VN_elemdictGetElemFromHierAnim(VN_ElemDict *dict, VN_HierAnim *anim, VN_HierAnimElem *entry,
                                   __VN_Elem *root, int rootIndex)
{
    if (anim->chapid == chapters::scenes)
        return 0;

    const std::string name = nameOf(*entry);
    // Only a model given as root has a tree of parts to search. In other cases the name is looked
    // up in the dictionary, with rootIndex to tell the hierarchy.
    if (!root || anim->chapid != chapters::models)
        return VN_elemdictFindElemByNameOnly(dict, anim->chapid, /*skip=*/nullptr, name.c_str(), rootIndex,
                                             /*loadedOnly=*/0);

    __VN_Model *top = vn_modelOf(root);
    // Searching inside the given model finds the part of this copy, even if another model has a
    // part of the same name. Numbered names are tried only after the exact one.
    __VN_Model *node = top ? vn_modelFindNodeByName(dict, top, name.c_str()) : nullptr;
    if (top && !node)
        node = findNumbered(top, anim, name);
    return node ? VN_elemdictFindElemByData(dict, anim->chapid, node) : -1;
}

int VN_elemdictSetAnimRelation(VN_ElemDict *dict, VN_RelDict *rels, __VN_Elem *file, int index,
                               __VN_Elem *root, int selectedOnly, int asStored, int firstOnly, int offset)
{
    VN_HierAnim *anim = vn_animationOf(file);
    const int relation = anim ? VN_relGetAnimFRelFromChapter(anim->chapid) : -1;
    // Works on the element of a whole file, at level 0, and not on those of its single curves. A
    // missing record or a chapter that has no animation relation also ends here with 0.
    if (file->hierLevel != 0 || relation < 0)
        return 0;

    // The offset comes in frames and is converted to float before the division: 12 frames at a
    // rate of 24 give 0.5 seconds.
    Connection connection = {dict, rels, anim->chapid, index, asStored != 0, float(offset) / VN_frameRate};
    int rootIndex;
    if (root) {
        connection.file = tieToRoot(dict, rels, file, root, connection.chapter, relation);
        const bool isPair = connection.chapter == chapters::lights || connection.chapter == chapters::cameras;
        // For lights and cameras hierRoot is already the index that is needed. For other chapters
        // the root may come from elsewhere, so the element with the same object is looked up.
        rootIndex = isPair ? root->hierRoot : VN_elemdictFindElemByData(dict, connection.chapter, root->data);
    } else {
        rootIndex = relatedRoot(dict, file, connection.chapter, relation);
        if (rootIndex < 0)
            return 0;
    }

    int count = 0;
    // With firstOnly at most one entry is used: 5 entries give 1 pass, and an empty record gives
    // none.
    for (int i = 0; i < (firstOnly ? std::min(anim->nbElems, 1) : anim->nbElems); ++i) {
        VN_HierAnimElem &entry = anim->elems[i];
        // Entries without items are skipped before the search, so a missing element is reported
        // only if something was to be connected.
        if (entry.nbItems == 0)
            continue;
        // With a given root and firstOnly, the entry goes to the root whatever its name is, so
        // animation can be moved to an element with another name.
        const int elemIndex = root && firstOnly
                                  ? rootIndex
                                  : VN_elemdictGetElemFromHierAnim(dict, anim, &entry, root, rootIndex);
        __VN_Elem *target = VN_elemdictGetElem(dict, connection.chapter, elemIndex);
        if (!target) {
            vn_printMessage(VN_SEVERITY_ERROR, "No element [%s] found to connect fcurve", entry.name);
            // Curves without a target would stay in the dictionary unconnected, so they are
            // deleted with their elements. An unselected target, below, is only passed over and
            // its curves remain.
            for (int item = 0; item < entry.nbItems; ++item)
                dropCurve(dict, entry, item);
            continue;
        }
        if (selectedOnly && isUnselected(target))
            continue;
        // Each item adds 0 or 1. An entry with a connected curve, a static value and an activation
        // curve adds 2.
        for (int item = 0; item < entry.nbItems; ++item)
            count += connectItem(connection, target, entry, item);
    }
    return count;
}

void VN_elemdictSetAnimationRelations(VN_ElemDict *dict, VN_RelDict *rels, int selectedOnly)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::animation]))
        if (elem->isNew == VN_ELEM_LOADING && elem->hierLevel == 0)
            VN_elemdictSetAnimRelation(dict, rels, elem, elem->index, /*root=*/nullptr, selectedOnly,
                                       /*asStored=*/1, /*firstOnly=*/0, /*offset=*/0);
}

// Returns how many values were written. The targets are the elements noted in the entries, not
// looked up by name, so entries without one are passed over.
int VN_elemdictMapStructKey(VN_ElemDict *, VN_RelDict *, __VN_Elem *key, int index, __VN_Elem *root,
                            int selectedOnly, int single)
{
    const VN_HierAnim *anim = vn_animationOf(key);
    if (key->hierLevel != 0 || !anim)
        return 0;

    int count = 0;
    for (int i = 0; i < anim->nbElems; ++i) {
        const VN_HierAnimElem &entry = anim->elems[i];
        // With single and exactly one entry, the value goes to the given root in place of the
        // element that was stored. With two or more entries single has no effect.
        __VN_Elem *target = single && anim->nbElems == 1 ? root : entry.elem;
        if (!target || (selectedOnly && isUnselected(target)))
            continue;
        for (int item = 0; item < entry.nbItems; ++item) {
            // Curves in the record are ignored here, and of the static values only the selected
            // ones are written.
            if (!entry.sel[item] || entry.kind[item] != VN_HIERITEM_STATIC_VALUE)
                continue;
            writeStaticValue(target, anim->chapid, entry.data[item], index);
            ++count;
        }
    }
    return count;
}
