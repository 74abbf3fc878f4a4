// The curves of a hierarchy are saved together in the animation file of its root. In the scene, the file is an element
// of ANIMATION with a node in the graph list, and the elements of its curves have it as root.

#include "core/anim/element_anim.h"

#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

static VN_ElemList *animationList(VN_ElemDict *dict)
{
    return &dict->chapters[chapters::animation];
}

// The animation file of a root element, or null.
static __VN_Elem *fileOf(VN_ElemDict *dict, const __VN_Elem *owner, int relid)
{
    __VN_Elem *file = nullptr;
    if (owner)
        vn_anyRelated(dict, owner, chapters::animation,
                      [&](__VN_Elem *other, const VN_ARelation &rel, int group) {
                          if (group == VN_RELGR_PARAM && rel.id == relid)
                              file = other;
                          return file != nullptr;
                      });
    return file;
}

// Calls visit(curve's element) for all curves of a file.
template <class Visit>
static void forEachMember(VN_ElemDict *dict, const __VN_Elem *file, Visit visit)
{
    const VN_ElemList *list = animationList(dict);
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem != file && elem->hierRoot == file->index)
            visit(elem);
}

// --- names

static std::string textOf(const char *text)
{
    return text ? text : "";
}

// null: the prefix or the name stays
static void setNames(__VN_Elem *elem, const char *prefix, const char *name)
{
    VN_DbListNode *node = elem->listNode;
    if (!node)
        return;

    if (prefix)
        VN_strSet(&node->prefix, prefix);
    vn_dbListNodeSetName(node, name ? name : textOf(node->name).c_str());
}

// The file has the name of its owner. For other owners than models, clusters, lattices and shapes, three letters for
// the kind follow, since a model may have the same name.
static std::string fileName(const char *ownerName, int relid)
{
    const bool plain = relid == VN_REL_MOD_ANIMATION || relid == VN_REL_CLU_ANIMATION ||
                       relid == VN_REL_LAT_ANIMATION || relid == VN_REL_SHP_ANIMATION;
    return textOf(ownerName) + (plain ? "" : textOf(VN_reldictGetRelName(&VN_RD, relid)).substr(0, 3));
}

static void nameFile(VN_ElemDict *dict, __VN_Elem *file, const char *prefix, const char *ownerName, int relid)
{
    setNames(file, prefix, nullptr);
    std::string name = fileName(ownerName, relid);
    if (VN_elemdictFindElemByPrjName(dict, chapters::animation, file, file->listNode->prefix, name.c_str()) >=
        0)
        name = VN_elemdictGetNewName(dict, chapters::animation, name.c_str());
    setNames(file, nullptr, name.c_str());
}

void VN_edChapterAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                                    const char *name)
{
    VN_ElemDict *dict = vn_currentDict();
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    if (!dict || !elem || relid < 0)
        return;

    const bool isRoot = elem->hierLevel == 0;
    __VN_Elem *file = fileOf(dict, isRoot ? elem : VN_elemdictGetElem(dict, chapter, elem->hierRoot), relid);
    if (!file)
        return;

    if (isRoot)
        nameFile(dict, file, prefix, name, relid);
    if (!oldName)
        return;
    const size_t length = strlen(oldName);
    forEachMember(dict, file, [&](__VN_Elem *curve) {
        const char *owner = curve->listNode ? curve->listNode->prefix : nullptr;
        if (owner && strncmp(owner, oldName, length) == 0)
            setNames(curve, name, nullptr);
    });
    vn_anyCurve(dict, elem, [&](fcurve *curve) {
        if (*curve->name) // only curves that were in the curve editor have a name
            VN_getFcurveDname(curve, name); // writes curve->name
        return false;
    });
}

// The name of an element for a model's shapes, cluster or lattice, which follows from the model's name.
static std::string partName(const VN_ModelPart &part, const char *modelName)
{
    const std::string name = textOf(modelName);
    switch (part.relid) {
    case VN_REL_SHAPE_ANIMATION:
        return name + "Shp";
    case VN_REL_NODE_LATTICE:
        return name + "NLat";
    case VN_REL_BRANCH_LATTICE:
        return name + "BLat";
    default: {
        const kluster *cluster = vn_clusterOf(part.elem);
        return name + textOf(cluster ? cluster->name : nullptr);
    }
    }
}

void vn_edAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                             const char *name)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem)
        return;

    if (chapter == chapters::models)
        vn_forEachModelPart(dict, elem, [&](const VN_ModelPart &part) {
            const std::string former = partName(part, oldName), now = partName(part, name);
            setNames(part.elem, prefix, now.c_str());
            VN_edChapterAnimElemChangeName(part.elem, part.chapter, former.c_str(), prefix, now.c_str());
        });

    light *lamp = vn_lightOf(elem, chapter);
    const bool isInterest = elem->grafNode && elem->grafNode->type == VN_GRAF_SPOT_INTEREST;
    if (!lamp || lamp->type != VN_LIGHT_SPOT || isInterest) {
        VN_edChapterAnimElemChangeName(elem, chapter, oldName, prefix, name);
        return;
    }

    // The curves of a spot light belong to the element of its interest, which vn_elementOf() returns for the light.
    if (__VN_Elem *interest = vn_elementOf(lamp)) {
        const std::string former = textOf(interest->listNode ? interest->listNode->name : nullptr);
        VN_edChapterAnimElemChangeName(interest, chapter, former.c_str(), prefix,
                                       (textOf(name) + "_int").c_str());
    }
}

// --- adding and removing

__VN_Elem *vn_edFindOrAddAnimFile(__VN_Elem *elem, int chapter, int onlyIfAnimated, int *index)
{
    VN_ElemDict *dict = vn_currentDict();
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    __VN_Elem *owner = dict && relid >= 0 ? VN_elemdictGetElem(dict, chapter, elem->hierRoot) : nullptr;
    if (!owner)
        return nullptr;

    __VN_Elem *file = fileOf(dict, owner, relid);
    if (!file) {
        if (onlyIfAnimated &&
            !VN_edIsElementAnimated(dict, chapter, owner, VN_ELEMENT_WITH_OTHERS, VN_WITH_INTEREST))
            return nullptr;

        VN_HierAnim *anim = VN_hieranimAllocate(chapter);
        VN_DbListNode *node = VN_dbListNodeAllocate();
        const int added = anim && node ? VN_elemdictAddElem(dict, chapters::animation, node, anim) : -1;
        file = VN_elemdictGetElem(dict, chapters::animation, added);
        if (!file) {
            if (anim)
                VN_hieranimDispose(anim);
            free(anim);
            return nullptr;
        }

        const VN_DbListNode *names = owner->listNode;
        nameFile(dict, file, names ? names->prefix : nullptr, names ? names->name : nullptr, relid);
        file->grafNode = VN_graflistAddData(vn_currentGrafList(), anim, VN_GRAF_ANIMATION, VN_ADD_UNSELECTED);
        VN_elemdictAddRelation(dict, &VN_RD, owner->index, added, relid, /*rule=*/1, /*position=*/0);
        if (!vn_schematicNoRefreshFlag)
            VN_schematicHierOperation(nullptr, dict, elem, chapter, VN_SCHEMATIC_LINKED);
    }

    if (index)
        *index = file->index;
    return file;
}

// Frees a file with its record and, if it has one, its node. The caller handles the curves.
static void disposeFile(VN_ElemDict *dict, __VN_Elem *file, int chapter, int owner, bool keepIfShared)
{
    VN_HierAnim *anim = vn_animationOf(file);
    VN_elemdictSetDeleteElem(dict, chapters::animation, file, file->index, owner, keepIfShared,
                             /*freeSlot=*/1, chapter);
    if (file->deleteState == VN_ELEM_LIVE || !anim) // other elements share it
        return;

    // Unlinks the node here, since VN_graflistDeleteGrafnode would free the file a second time.
    VN_GrafList *list = vn_currentGrafList();
    if (__VN_GrafNode *node = list ? VN_findGlData(list, anim, VN_GRAF_ANIMATION) : nullptr) {
        VN_graflistRemoveGrafnode(list, node);
        free(node);
    }
    VN_hieranimDispose(anim);
    free(anim);
}

static bool hasCurve(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return elem && vn_anyCurve(dict, elem, [](fcurve *) { return true; });
}

// Whether the hierarchy still has curves for the file. Hierarchies are mostly cleared in order or in reverse order, so
// this checks models after `elem` and models from the root on in turn, to find a curve early.
static bool isStillNeeded(VN_ElemDict *dict, int chapter, const __VN_Elem *owner, const __VN_Elem *elem)
{
    if (hasCurve(dict, owner))
        return true;
    if (chapter != chapters::models)
        return false;

    __VN_Model *root = vn_modelOf(owner), *behind = vn_modelOf(elem);
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        behind = behind ? VN_modelNextSon(root, behind) : nullptr;
        if (hasCurve(dict, vn_elementOf(model)) || (behind && hasCurve(dict, vn_elementOf(behind))))
            return true;
    }
    return false;
}

int VN_edCheckAnimFileDispose(__VN_Elem *elem, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem || elem->hierRoot < 0)
        return 0;

    __VN_Elem *owner = VN_elemdictGetElem(dict, chapter, elem->hierRoot);
    __VN_Elem *file = fileOf(dict, owner, VN_relGetAnimFRelFromChapter(chapter));
    if (file && !isStillNeeded(dict, chapter, owner, elem))
        disposeFile(dict, file, chapter, owner->index, /*keepIfShared=*/true);

    vn_elemlistHierChanged(animationList(dict));
    return 1;
}

int VN_edDisposeAnimFile(__VN_GrafNode *node)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !node || !node->data)
        return 0;

    __VN_Elem *file = vn_elementOf(vn_animationOf(node));
    if (!file)
        return 0;

    bool empty = true;
    forEachMember(dict, file, [&](__VN_Elem *) { empty = false; });
    const bool owned = file->backward.nbGroups > 0 && file->backward.groups[0].nbRels > 0;
    if (!empty && owned) {
        VN_statusDisplayMessage("Delete using Reset in Motion.", VN_SEVERITY_MESSAGE);
        return 0;
    }

    forEachMember(dict, file, [&](__VN_Elem *curve) {
        fcurve *fcv = vn_curveOf(curve);
        VN_elemdictSetDeleteElem(dict, chapters::animation, curve, curve->index);
        VN_fcurveRemove(&fcv);
    });

    // The caller is deleting the node, so it isn't removed here.
    VN_HierAnim *anim = vn_animationOf(file);
    VN_elemdictSetDeleteElem(dict, chapters::animation, file, file->index);
    VN_hieranimDispose(anim);
    free(anim);
    vn_elemlistHierChanged(animationList(dict));
    return 1;
}

// --- hierarchies that are joined or cut

int vn_edMergeAnimFiles(int chapter, int kept, int merged)
{
    VN_ElemDict *dict = vn_currentDict();
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, kept);
    __VN_Elem *former = relid >= 0 ? fileOf(dict, VN_elemdictGetElem(dict, chapter, merged), relid) : nullptr;
    if (!elem || !former)
        return 0;

    __VN_Elem *file = vn_edFindOrAddAnimFile(elem, chapter, /*onlyIfAnimated=*/0);
    if (!file || file == former)
        return 0;

    forEachMember(dict, former, [&](__VN_Elem *curve) { curve->hierRoot = file->index; });
    disposeFile(dict, former, chapter, /*owner=*/-1, /*keepIfShared=*/false);
    vn_elemlistHierChanged(animationList(dict));
    return 1;
}

// Whether the curve animates a model of the hierarchy with this root.
static bool animatesUnder(VN_ElemDict *dict, const __VN_Elem *curve, int root)
{
    for (VN_ARelation &relation : vn_relations(curve->backward)) {
        const __VN_Elem *elem = relation.chapter == chapters::models
                                    ? VN_elemdictGetElem(dict, chapters::models, relation.elem)
                                    : nullptr;
        if (elem && elem->hierRoot == root)
            return true;
    }
    return false;
}

int vn_edSeparateAnimFiles(int chapter, int oldRoot, int newRoot, __VN_GrafNode *)
{
    VN_ElemDict *dict = vn_currentDict();
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    __VN_Elem *oldElem = VN_elemdictGetElem(dict, chapter, oldRoot);
    __VN_Elem *newElem = VN_elemdictGetElem(dict, chapter, newRoot);
    __VN_Elem *former = relid >= 0 ? fileOf(dict, oldElem, relid) : nullptr;
    if (!former || !VN_edIsElementAnimated(dict, chapter, newElem, VN_ELEMENT_WITH_OTHERS, VN_WITH_INTEREST))
        return 0;

    __VN_Elem *file = vn_edFindOrAddAnimFile(newElem, chapter, /*onlyIfAnimated=*/0);
    if (!file || file == former)
        return 0;

    forEachMember(dict, former, [&](__VN_Elem *curve) {
        if (animatesUnder(dict, curve, newRoot))
            curve->hierRoot = file->index;
    });
    VN_edCheckAnimFileDispose(oldElem, chapter);
    return 1;
}
