// The commands on instances: turning them into real models, and replacing their master.

#include <cstdlib>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/deform_order.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/opensyst/scene_hooks.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate/copy_in_scene.h"
#include "editor/model/duplicate/master_motion.h"
#include "editor/model/instance_edit.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

static __VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

// --- Replacing an instance by a copy of its master

namespace
{
// Gives the master the instance's own materials and textures for as long as this object lives, so that a copy takes
// them over. Polygons refer to materials by number.
class ShowInstanceLook
{
  public:
    ShowInstanceLook(__VN_Model *master, const __VN_Model *instance)
        : master(master), materials(master->mtrl), nbMaterials(master->nbMtrl), current(master->curMtrl),
          pictures(master->txt), picture(master->gTxt), nbPictures(master->nbTxt), solid(master->txt3D)
    {
        if (instance->nbMtrl > 0 && master->type != VN_MODELTYPE_METABALL)
            exchangeMaterials(instance->mtrl, instance->nbMtrl, instance->curMtrl);
        if (instance->txt)
            exchangeMaterials(instance->txt, instance->gTxt, instance->nbTxt);
        if (instance->txt3D)
            master->txt3D = instance->txt3D;
    }
    ~ShowInstanceLook()
    {
        exchangeMaterials(materials, nbMaterials, current);
        exchangeMaterials(pictures, picture, nbPictures);
        master->txt3D = solid;
    }
    ShowInstanceLook(const ShowInstanceLook &) = delete;

  private:
    void exchangeMaterials(__VN_Material **list, int count, int current)
    {
        master->mtrl = list;
        master->nbMtrl = count;
        vn_modelMakeMaterialCurrent(master, current);
    }
    void exchangeMaterials(__VN_LclMap *first, __VN_LclMap *current, int count)
    {
        master->txt = first;
        master->gTxt = current;
        master->nbTxt = count;
    }

    __VN_Model *const master;
    __VN_Material **const materials;
    const int32_t nbMaterials, current;
    __VN_LclMap *const pictures, *const picture;
    const int32_t nbPictures;
    __VN_Texture3D *const solid;
};
} // namespace

static void copyLattices(__VN_Model *instance, __VN_Model *copy)
{
    if (!VN_modelTreeLattice(instance))
        return;

    VN_modelRemoveLattice(copy, /*branch=*/1, /*updateDependents=*/1);
    vn_copyBranchLattice(instance, copy);
}

// Takes over a colour only if the user has chosen it: the default colour of instances isn't for copies.
static void copyColour(const __VN_GrafNode *from, __VN_GrafNode *to)
{
    if (vn_hasDefaultColour(from))
        return;
    for (int remaining = to->nbSub; to && remaining >= 0; --remaining, to = to->next)
        to->colour = from->colour;
}

// Hides the parts of the copy that the instance doesn't show.
static void hideUnseenParts(__VN_Model *instance, __VN_Model *master, __VN_Model *copy)
{
    const vn_InstanceSight sight = {vn_isDisplayed(instance), vn_isDisplayed(master) ? nullptr : master};
    __VN_Model *own = copy;
    for (__VN_Model *part = master; part && own;
         part = VN_modelNextSon(master, part), own = VN_modelNextSon(copy, own))
        if (__VN_GrafNode *node = nodeOf(own); node && !sight.shows(part, vn_isDisplayed(part)))
            node->display = VN_SHOW_HIDDEN;
}

static void moveChildren(__VN_Model *from, __VN_GrafNode *to)
{
    char reason[256];
    while (__VN_Model *child = from->son) {
        __VN_GrafNode *node = nodeOf(child);
        if (!node) {
            VN_modelCutFather(child);
            VN_modelCreateParentship(vn_modelOf(to), child);
            continue;
        }
        if (!VN_modelCut(node, reason)) {
            // The user may not cut a part of a chain, but here it moves together with the rest of the chain.
            VN_modelSaveHistoryParenting(node, nodeOf(from), VN_SAVE_CUT);
            vn_modelCutFromFather(node);
        }
        VN_modelSaveHistoryParenting(node, to, VN_SAVE_JOIN);
        VN_modelCreateParent(to, node, VN_KEEP_SELECTION);
    }
}

namespace
{
// Sets the duplication options so that everything of the master is copied, whatever the user has chosen. Deformations
// by a curve or surface aren't copied, as they would put the copy where the master is: the copy keeps its current
// shape.
class WholeCopies
{
  public:
    WholeCopies()
    {
        VN_DuplicSettings &options = VN_glbDuplic;
        for (int32_t *option :
             {&options.materialAnim, &options.txt2dLclAnim, &options.txt3dLclAnim, &options.txt2dGlbAnim,
              &options.txt3dGlbAnim, &options.txt2dLclDup, &options.txt2dGlbDup, &options.latticeDup,
              &options.latticeAnim, &options.klusterDup, &options.klusterAnim, &options.shapeAnim,
              &options.copyDeformed})
            *option = 1;
        options.materialDup |= !options.materialShr;
        options.txt3dLclDup |= !options.txt3dLclShr;
        options.txt3dGlbDup |= !options.txt3dGlbShr;
        options.transfoAnim = 0; // vn_MasterMotion copies the motion
        options.deformAnim = 0;
    }

  private:
    const TemporaryValue<VN_DuplicSettings> former{VN_glbDuplic};
};
} // namespace

// Returns the new node, or null.
static __VN_GrafNode *addExpandedCopy(__VN_Model *master, __VN_Model *instance, __VN_Model *copy,
                                      vn_MasterMotion &motion)
{
    VN_envelopRebuild(copy, /*afterLoad=*/0, /*oldFormat=*/0);
    if (master->type == VN_MODELTYPE_META_SYSTEM)
        VN_metaGroupCopy(copy, master);

    VN_Vector rotation = {0.0f, 0.0f, 0.0f};
    VN_matrixExtractXyzRotation(instance->grot, &rotation);
    VN_modelSetState(copy, &instance->gscl, &rotation, &instance->gtrs);

    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *node = nodeOf(instance),
                  *copyNode = VN_graflistAddData(list, copy, VN_GRAF_MODEL, VN_ADD_SELECTED);
    VN_copyInstanceRelation(master, copy, /*siblings=*/0);
    {
        const ShowInstanceLook look(master, instance);
        VN_modelCopyFromSetup(master, copy);
    }
    if (copy->nbMtrl < master->nbMtrl) // polygons with a missing material use the first one
        vn_modelSetMaterials(copy, std::vector(copy->mtrl, copy->mtrl + copy->nbMtrl));

    copyLattices(instance, copy);
    motion.animate(instance, master, copy);
    if (!node || !copyNode)
        return copyNode;

    copyColour(node, copyNode);
    hideUnseenParts(instance, master, copy);
    if (instance->father)
        vn_modelJoinInPlace(nodeOf(instance->father), copyNode);
    // The world matrix loses mirroring, shear and the exact angles, and keys of single axes depend on these angles.
    VN_classicModelCompInfoCopy(instance, copy);
    VN_modelSetState(copy, &instance->scal, &instance->vrot, &instance->trans);
    vn_keepInherited(copy, master->father, VN_glbDuplic.materialDup);
    moveChildren(instance, copyNode);
    VN_graflistDeleteSelection(list, node);
    // The update visits the whole scene, so it is left out where there are no bodies.
    if (vn_modelHasBodies(VN_modelRoot(copy)))
        VN_dynamicChainsUpdate();
    return copyNode;
}

static void collectInstances(__VN_Model *root, std::vector<__VN_Model *> &instances)
{
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        if (model->role == VN_ALGO_INSTANCE)
            instances.push_back(model);
}

static __VN_GrafNode *expand(__VN_Model *instance, bool all, vn_MasterMotion &motion)
{
    __VN_Model *root = nullptr;
    __VN_GrafNode *newNode = nullptr;
    std::vector<__VN_Model *> open{instance};
    while (!open.empty()) {
        instance = open.back();
        open.pop_back();
        __VN_Model *master = VN_modelMasterFromInstance(instance);
        // In a damaged scene, a master can contain an instance of itself: expanding it would never end.
        if (!master || (root && vn_instanceCheckCycle(master, master, nullptr)))
            continue;
        if (!motion.read({instance}))
            break;
        const WholeCopies wholeCopies;
        __VN_Model *copy = VN_modelCopy(master, nullptr);
        if (!copy)
            continue;

        if (all)
            collectInstances(copy, open); // before the copy gets the children of the instance
        const bool isRoot = !root || root == instance;
        __VN_GrafNode *node = addExpandedCopy(master, instance, copy, motion);
        if (isRoot) {
            root = copy;
            newNode = node;
        }
    }

    if (root && vn_branchHasLattice(root))
        VN_modelUpdateDependency(root, nullptr);
    return newNode;
}

__VN_GrafNode *VN_modelExpandInstance(__VN_Model *instance, int all)
{
    vn_MasterMotion motion;
    return expand(instance, all, motion);
}

// Warns about what gives a master its shape in each frame, but not the copies.
static void warnOfFixedShapes(const std::vector<__VN_Model *> &masters)
{
    for (__VN_Model *master : masters)
        for (__VN_Model *part = master; part; part = VN_modelNextSon(master, part))
            if (int branch; part->waves || VN_modelSplineFitting(part, &branch) ||
                            VN_modelPatchFitting(part, &branch) || VN_quickStretchActive(part) ||
                            vn_hasHeldClusters(part) || vn_cusEffectOn(part) || VN_modelHasModellingRel(part))
                return vn_printMessage(VN_SEVERITY_WARNING, "The copy keeps the present shape of \"%s\".",
                                       part->name);
}

// Returns the name of an object with a constraint or formula that refers to the instance, or an empty text. Such
// relations can't be passed on to the copy. The name is returned as a copy because a material of the instance will be
// deleted.
static std::string followerOf(__VN_Model *instance, const std::vector<__VN_Model *> &expanded)
{
    const __VN_Elem *elem = vn_elementOf(instance);
    if (elem && elem->backward.nbGroups > VN_RELGR_TRANSFO)
        for (const VN_ARelation &relation : vn_relations(elem->backward.groups[VN_RELGR_TRANSFO])) {
            const __VN_Elem *other = vn_elementAt(vn_currentDict(), relation);
            // Other instances that are expanded keep their motion.
            if (relation.id != VN_REL_PARENT_LINK && other &&
                !std::ranges::count(expanded, vn_modelOf(other, relation.chapter)))
                return other->listNode->name;
        }
    return "";
}

void VN_expandInstance(int all)
{
    const vn_LongWork work("Expanding");
    const TemporaryValue atOnce(VN_schemSlideItem, 0);

    // Collected first, as each expansion changes the list.
    std::vector<__VN_Model *> instances;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        const bool isModel = vn_graftypeIsModel(node->type);
        if (isModel && node->selected && vn_modelOf(node)->role == VN_ALGO_INSTANCE)
            instances.push_back(vn_modelOf(node));
    }
    std::vector<__VN_GrafNode *> copies;
    std::vector<__VN_Model *> masters;
    std::string leftBehind, covered;
    vn_MasterMotion motion;
    const bool isRead = motion.read(instances);
    for (__VN_Model *instance : instances) {
        if (!isRead || vn_isWorkStopped())
            break;
        __VN_Model *master = VN_modelMasterFromInstance(instance);
        const std::string follower = followerOf(instance, instances);
        const vn_Look former = vn_looksOf(instance)[0];
        if (__VN_GrafNode *node = expand(instance, all, motion)) {
            copies.push_back(node);
            masters.push_back(master);
            leftBehind = leftBehind.empty() ? follower : leftBehind;
            const vn_Look newLook = vn_looksOf(vn_modelOf(node))[0];
            const __VN_Model *owner = newLook.pictureOwner ? newLook.pictureOwner : newLook.solidOwner;
            // Parts of a hierarchy never showed the textures of an instance.
            const bool showedThem = !master->son && (former.pictureOwner || former.solidOwner);
            if (owner && owner != newLook.shown && !showedThem)
                covered = "\"" + std::string(newLook.shown->name) + "\" now shows the textures of \"" +
                          owner->name + "\".";
        }
    }
    vn_selectMade(copies);
    vn_checkScene();

    if (instances.empty())
        VN_statusDisplayMessage("An instance must be selected.", VN_SEVERITY_WARNING);
    warnOfFixedShapes(masters);
    if (!leftBehind.empty())
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" no longer follows the instance.", leftBehind.c_str());
    if (!covered.empty()) // instances don't show inherited textures
        vn_printMessage(VN_SEVERITY_WARNING, "%s", covered.c_str());
}

// --- Replacing the master

void edSwapMaster(__VN_Model *former, __VN_Model *master)
{
    VN_ElemDict *dict = vn_currentDict();
    for (const __VN_Elem *elem : vn_relationSources(dict, vn_elementOf(former), VN_RELGR_CUSTOM,
                                                    VN_REL_INSTANCE_MASTER, chapters::models)) {
        __VN_Model *instance = vn_modelOf(elem);
        VN_elemdictRemoveRelationId(dict, &VN_RD, elem->index, VN_REL_INSTANCE_MASTER);
        VN_instSetRelation(instance, master);
    }
}

static void refuse(const char *message)
{
    VN_statusDisplayMessage(message, VN_SEVERITY_WARNING);
    VN_mdlStatusMessages();
}

// Waits for a click on the new master. Returns null if the user cancels, or after a message if the model can't be a
// master.
static __VN_Model *pickMaster(__VN_Model *former)
{
    VN_displayMouse("Pick new master", "Pick new master", "Cancel");
    while (const VN_Event *event = vn_nextPick()) {
        const __VN_GrafNode *node = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data));
        if (!node || !vn_graftypeIsModel(node->type))
            continue;

        __VN_Model *model = vn_modelOf(node);
        if (vn_instanceCheckCycle(former, model, nullptr)) {
            VN_dialogRequest("This operation would lead to a cycle", "in an instantiation structure.",
                             "A master cannot be parent of one of its instances.", "Ok");
            VN_mdlStatusMessages();
        } else if (model->father) {
            refuse("A ROOT model must be selected.");
        } else if (model->role == VN_ALGO_INSTANCE) {
            refuse("You can't swap with an instance.");
        } else {
            return model;
        }
        return nullptr;
    }
    if (!VN_gotcha)
        VN_mdlStatusMessages();
    return nullptr;
}

void VN_swapMaster()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    if (list->multiSelect) {
        VN_systemNotice("To swap a master object,", "you must be in single selection mode.", "");
        return;
    }

    const __VN_GrafNode *node = list->lastSelected;
    __VN_Model *former = vn_modelOf(node);
    if (!former || !VN_modelIsMaster(former)) {
        refuse("A master must be selected.");
        return;
    }
    __VN_Model *master = pickMaster(former);
    if (!master)
        return;
    edSwapMaster(former, master);
    vn_checkScene();

    VN_mdlStatusMessages();
}
