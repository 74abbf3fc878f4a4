/*
 * Widens the selection made in the views to all that a save of it needs, by setting the `selected`
 * marks of further elements. The queries and the constructor start with vn_selectWithInterests,
 * which renews the marks and hierarchies that the later tests rely on. SelectedScene then spreads
 * the marks along relations to parts, from textures to pictures, from owners to animation, and
 * finally decides about expressions. Each step reads marks set by earlier ones, so their order
 * matters. The destructor makes the hidden expressions live again, but leaves the marks as they
 * are.
 */
#include "core/database/scenefile/selected_scene.h"

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/text.h"

// The mark of the hierarchy's root decides, whatever the element's own mark says. In a list of 10,
// an element with hierRoot 3 is judged by element 3, and one with hierRoot -1 by itself.
static bool isSelected(const VN_ElemList &list, const __VN_Elem *elem)
{
    const bool isBelow = elem->hierRoot >= 0 && elem->hierRoot < list.nbElems;
    return (isBelow ? list.elems[elem->hierRoot] : elem)->selected != VN_SELECTED_NOT;
}

// Whether a chapter has objects that belong to others, so that they can't be selected in the views
static bool isPart(VN_ChapKind kind)
{
    switch (kind) {
    case VN_CHAP_MATERIALS:
    case VN_CHAP_TEXTURES2D:
    case VN_CHAP_TEXTURES3D:
    case VN_CHAP_SHAPES:
    case VN_CHAP_CLUSTERS:
    case VN_CHAP_LATTICES:
        return true;
    default:
        return vn_isShaderChapter(kind);
    }
}

// Follows forward relations to parts, and from those to their own parts. Relations to other kinds
// of chapters are skipped, so this never spreads to models that the owner refers to.
static void selectParts(VN_ElemDict *dict, const __VN_Elem *owner)
{
    for (const VN_ARelation &rel : vn_relations(owner->forward)) {
        __VN_Elem *part =
            isPart(vn_chapterKind(rel.chapter)) ? vn_elemdictLiveElem(dict, rel.chapter, rel.elem) : nullptr;
        if (!part || part->selected)
            continue;
        // Must be set before the recursion, since the test above then ends cycles and visits a
        // shared part just once.
        part->selected = VN_SELECTED_NODE;
        selectParts(dict, part);
    }
}

// Pictures are matched with textures by comparing texts, not through relations. It must run after
// selectParts, which marks the textures.
static void selectPictures(VN_ElemDict *dict)
{
    for (__VN_Elem *picture : vn_liveElements(dict->chapters[chapters::pictures])) {
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::textures2D])) {
            const __VN_LclMap *texture = vn_texture2DOf(elem);
            if (elem->selected && texture && vn_textsEqual(texture->fileName, picture->listNode->subdir))
                picture->selected = VN_SELECTED_NODE;
        }
    }
}

static void selectAnimation(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::animation])) {
        int chapter;
        // vn_animFileOwner also fills in `chapter`, which may only be read if an owner was found.
        const __VN_Elem *owner = elem->hierLevel == 0 ? vn_animFileOwner(dict, elem, &chapter) : nullptr;
        if (owner && isSelected(dict->chapters[chapter], owner))
            elem->selected = VN_SELECTED_NODE;
    }
}

namespace
{

// The flags are independent: an expression with both set drives a selected object, but would lack
// something that it reads.
struct Uses {
    bool drivesSelected = false, readsOthers = false;
};

} // namespace

// Whether an expression drives a selected object, and whether it reads objects that aren't selected. The relations of a
// driven object with its expression and with all objects that the expression reads have the same serial number.
static Uses usesOf(VN_ElemDict *dict, const __VN_Elem *formula)
{
    Uses uses;
    // An object that no longer lives counts as not selected, so an expression that reads one gets
    // readsOthers.
    const auto isIn = [=](int chapter, int index) {
        const __VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, index);
        return elem && isSelected(dict->chapters[chapter], elem);
    };
    for (const VN_ARelation &link : vn_relations(formula->backward)) {
        const __VN_Elem *driven = vn_elemdictLiveElem(dict, link.chapter, link.elem);
        // Scenes are skipped as driven objects because the constructor marks all of them.
        // Otherwise an expression that drives only the scene would seem to drive a selected
        // object.
        if (link.id != VN_REL_EXPRESSION_LINK || !driven || link.chapter == chapters::scenes ||
            !isIn(link.chapter, link.elem))
            continue;
        uses.drivesSelected = true;
        const VN_RelList &list = driven->forward.groups[link.group];
        for (const VN_ARelation &read : vn_relations(list)) {
            // If car1 is driven with serial number 4 by an expression that reads road1, car1 has
            // two such relations, one to the expression and one to road1. The first is passed
            // over, as the expression itself has no mark yet; the second sets readsOthers if road1
            // isn't selected.
            if (read.id == link.id && read.serial == link.serial && read.chapter != chapters::expressions &&
                !isIn(read.chapter, read.elem))
                uses.readsOthers = true;
        }
    }
    return uses;
}

void vn_selectWithInterests(VN_ElemDict *dict)
{
    VN_edGetSelectedElements(dict);
    vn_elemdictUpdateHierarchies(dict);
    for (const VN_ChapKind kind : {VN_CHAP_CAMERAS, VN_CHAP_LIGHTS}) {
        const VN_ElemList &list = vn_chapterOfKind(dict, kind);
        for (const __VN_Elem *elem : vn_liveElements(list)) {
            // Marking the root is enough for both objects, since isSelected asks the root. The
            // mark of the other object may stay unset.
            if (elem->selected != VN_SELECTED_NOT && elem->hierRoot >= 0 && elem->hierRoot < list.nbElems)
                list.elems[elem->hierRoot]->selected = VN_SELECTED_NODE;
        }
    }
}

bool vn_isAnySelected(VN_ElemDict *dict)
{
    vn_selectWithInterests(dict);
    bool isAny = false;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            // Only roots that have a grafNode count. A light picked by its interest is found too,
            // as its root was marked above.
            isAny |= elem->grafNode && elem->hierLevel == 0 && elem->selected != VN_SELECTED_NOT;
        }
    return isAny;
}

// Whether the first object of a relation moves or changes with the second one. Simulated movement is in keys.
static bool isFollower(const VN_ARelation &relation)
{
    const VN_ChapKind followed = vn_chapterKind(relation.chapter);
    // Every id between these two counts as simulated, so this depends on the order of the relation
    // ids.
    const bool isSimulated = relation.id >= VN_REL_MODEL_DYNAMICS && relation.id <= VN_REL_DYNAMIC_OBSTACLE;
    return (followed == VN_CHAP_MODELS || followed == VN_CHAP_WAVES) && !isSimulated &&
           relation.id != VN_REL_SELECTIVE_MODELS && relation.id != VN_REL_EXPRESSION_LINK;
}

// Returns the first case found, going through models, then lights, then cameras. Objects below a
// selected root are checked as well, since any of them may follow something outside the hierarchy.
std::string vn_missedBySelection(VN_ElemDict *dict)
{
    vn_selectWithInterests(dict);
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS})
        for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, kind))) {
            if (!isSelected(vn_chapterOfKind(dict, kind), elem))
                continue;
            for (const VN_ARelation &rel : vn_relations(elem->forward)) {
                const __VN_Elem *other =
                    isFollower(rel) ? vn_elemdictLiveElem(dict, rel.chapter, rel.elem) : nullptr;
                if (other && !isSelected(dict->chapters[rel.chapter], other))
                    return std::string(other->listNode->name) + ", which " + elem->listNode->name +
                           " follows";
            }
        }
    return "";
}

// Tests every model and not just roots, so one fitting model deep inside a selected hierarchy is
// enough.
template <class Condition>
static bool isAnySelected(VN_ElemDict *dict, Condition isSuch)
{
    vn_selectWithInterests(dict);
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (const __VN_Elem *elem : vn_liveElements(models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (model && isSuch(model) && isSelected(models, elem))
            return true;
    }
    return false;
}

bool vn_isAnyInstanceSelected(VN_ElemDict *dict)
{
    return isAnySelected(dict, [](const __VN_Model *model) { return model->role == VN_ALGO_INSTANCE; });
}

bool vn_isAnyBentModelSelected(VN_ElemDict *dict)
{
    return isAnySelected(dict, vn_modelHasDeformer);
}

SelectedScene::SelectedScene(VN_ElemDict *dict)
{
    vn_selectWithInterests(dict);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            if (!elem->grafNode) // for example parts of models that aren't selected
                elem->selected = VN_SELECTED_NOT;
        }
    // Needs a loop of its own after the clearing above. In a single loop, parts marked in a later
    // chapter would lose their marks again when that chapter's turn came.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            if (isSelected(dict->chapters[chapter], elem))
                selectParts(dict, elem);
        }
    selectPictures(dict);
    selectAnimation(dict);
    for (__VN_Elem *scene : vn_liveElements(dict->chapters[chapters::scenes])) {
        scene->selected = VN_SELECTED_NODE; // expressions may read the scene's settings
    }

    bool isAny = false;
    const VN_ElemList &formulas = dict->chapters[chapters::expressions];
    for (__VN_Elem *elem : vn_liveElements(formulas)) {
        if (elem->hierLevel == 0)
            continue;
        // There are three outcomes: an expression that drives selected objects and reads nothing
        // else is marked; one that also reads others is hidden and listed in `broken`; one that
        // drives nothing selected is only hidden.
        const Uses uses = usesOf(dict, elem);
        if (uses.drivesSelected && !uses.readsOthers) {
            elem->selected = VN_SELECTED_NODE;
            isAny = true;
            continue;
        }
        elem->deleteState = VN_ELEM_UNWRITTEN;
        // Only live elements get here, so the destructor can set all of them back to VN_ELEM_LIVE
        // without storing their earlier state.
        hidden.push_back(elem);
        if (uses.drivesSelected)
            broken.push_back(elem->listNode->name);
    }
    for (__VN_Elem *elem : vn_liveElements(formulas)) {
        if (elem->hierLevel == 0 && isAny) // represents the file of all expressions
            elem->selected = VN_SELECTED_NODE;
    }
}

// The pointers in `hidden` are used here, so these expressions must not be freed while the object
// exists.
SelectedScene::~SelectedScene()
{
    for (__VN_Elem *elem : hidden)
        elem->deleteState = VN_ELEM_LIVE;
}
