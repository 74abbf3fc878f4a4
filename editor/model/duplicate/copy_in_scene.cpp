// Adds one copy or instance to the scene: with its transformation, name, materials and father.

#include "editor/model/duplicate/copy_in_scene.h"
#include "editor/deform/envelope.h"

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/temporary_value.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/ui/keymode/keys.h"

const char *vn_whyNotCopied(const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    // Other models skip this test. The answer of the dynamics check is then passed on as it is,
    // null included.
    if (vn_modelIsSkeletonPart(model) && !VN_skeValidateCopyDelete(model, node->selected))
        return "A part of a chain cannot be duplicated";
    return vn_dynaCopyRefusal(model, node->selected);
}

// ---- Groups

vn_CopyGroup vn_groupCopies(VN_GrafList *list, int copies)
{
    vn_CopyGroup group = {VN_glbDuplic.connectionTo == VN_COPIES_BELOW_SOURCES_PARENT, /*isForAll=*/0,
                          /*isForRoots=*/0, /*null=*/nullptr};
    // Fewer than two copies need no null. A single copy made with VN_COPIES_BELOW_NEW_PARENT
    // therefore leaves here with hasParents 0, as if it belonged at the root, while one made with
    // VN_COPIES_BELOW_SOURCES_PARENT has hasParents 1.
    if (copies < 2 || VN_glbDuplic.connectionTo == VN_COPIES_AT_ROOT)
        return group;

    // Both flags test the same setting for different values, so at most one of them is set and the
    // null has one meaning for the whole command. It is added unselected because vn_closeCopyGroup
    // selects it at the end, if it has children by then.
    group.isForAll = VN_glbDuplic.connectionTo == VN_COPIES_BELOW_NEW_PARENT;
    group.isForRoots = VN_glbDuplic.connectionTo == VN_COPIES_BELOW_SOURCES_PARENT && VN_glbDuplic.createNull;
    if (group.isForAll || group.isForRoots)
        group.null = VN_graflistAddData(list, VN_modelAllocate("null"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // fatherOfCopy ignores the null of a group without parents. For VN_COPIES_BELOW_NEW_PARENT the
    // flag was still 0 up to here.
    group.hasParents = 1;
    return group;
}

void vn_closeCopyGroup(VN_GrafList *list, const vn_CopyGroup &group, __VN_GrafNode *last)
{
    // The null can be empty although copies were made: copies that follow the keys of their
    // source, or that found an ancestor, were joined elsewhere. `last` then stays the last copy.
    if (group.null && group.null->nbSub > 0)
        last = group.null;
    else if (group.null)
        VN_graflistDeleteGrafnode(list, group.null);
    if (last)
        VN_selectGrafnode(list, last, last->nbSub > 0 ? VN_WHOLE_BRANCH : VN_ONLY_NODE);
}

void vn_makeInstanceOf(__VN_Model *instance, __VN_Model *model)
{
    // An instance made from another instance gets the same master, so no chain of instances arises
    // here.
    VN_instSetRelation(instance, model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : model);
}

// ---- Models

static __VN_Model *newModel(const vn_ModelCopy &wanted, const vn_CopiedBranch &branch)
{
    __VN_Model *source = wanted.model;
    // An instance starts as a new model marked by its role. The selection state plays no part, and
    // nothing of the source is copied at this point.
    if (wanted.isInstance) {
        __VN_Model *copy = VN_modelAllocate("inst");
        if (copy)
            copy->role = VN_ALGO_INSTANCE;
        return copy;
    }
    // Only a selected head takes its branch along. The envelope and meta-system steps below belong
    // to that case, because a single copy returns here.
    if (wanted.state != VN_SELECTED_HEAD)
        return VN_modelCopyNode(source, VN_SINGLE_COPY, branch);

    __VN_Model *copy = VN_modelCopy(source, /*father=*/nullptr, branch);
    if (copy) {
        VN_envelopRebuild(copy, /*afterLoad=*/0, /*oldFormat=*/0);
        if (source->type == VN_MODELTYPE_META_SYSTEM)
            VN_metaGroupCopy(copy, source);
    }
    return copy;
}

// Applies one step to the copy, starting from the source's place in the world and along the source's own axes.
static void moveOn(const __VN_Model *source, __VN_Model *copy, const __VN_RepetitionData &step)
{
    // The count isn't used, since one call makes one step. Scaling multiplies, rotation adds: a
    // size of 1.5 with a step of 2 becomes 3. The translation goes through the source's matrix:
    // for a source at x = 10 with unrotated axes scaled by 2, a step of 1 along x leads to x = 12.
    const auto &[count, scaling, rotation, translation] = step;
    const VN_Vector size = {copy->scal.x * scaling.x, copy->scal.y * scaling.y, copy->scal.z * scaling.z};
    const VN_Vector angles = {copy->vrot.x + rotation.x, copy->vrot.y + rotation.y,
                              copy->vrot.z + rotation.z};
    VN_Vector position;
    VN_vectorMultiplyMatrix(&translation, source->gmat, &position, 1);
    VN_modelSetState(copy, &size, &angles, &position);
}

// Adds the copy to the scene. If the source has a prefix, the copies keep their names and get a new prefix; otherwise
// each copy gets a new name.
static __VN_GrafNode *addNamed(VN_GrafList *list, __VN_Model *source, __VN_Model *copy, bool select)
{
    VN_ElemDict *dict = vn_currentDict();
    // Only a model without a father is asked for its prefix. A source inside a branch gets a new
    // name, even if the top of its branch has a prefix.
    const __VN_Elem *elem = source->father ? nullptr : vn_elementOf(source);
    const char *prefix = elem && elem->listNode ? elem->listNode->prefix : nullptr;
    if (!prefix || !*prefix) {
        // When adding fails, the copy isn't renamed and still belongs to the caller, which
        // disposes of it.
        __VN_GrafNode *node = VN_graflistAddData(list, copy, VN_GRAF_MODEL, select);
        if (node)
            VN_modelRename(copy, /*recurse=*/1, /*newChain=*/0);
        return node;
    }

    const std::string newPrefix = VN_elemdictGetNewPrefix(dict, chapters::models, prefix);
    // Switched off while the node is added, so that the copy keeps the source's name; the new
    // prefix is what tells the two apart. The former value returns at the end of the function.
    const TemporaryValue keepsName(VN_uniqueNameFlag, 0);
    __VN_GrafNode *node = VN_graflistAddData(list, copy, VN_GRAF_MODEL, select);
    // The element is looked up after the copy was added, as its index is needed to hand the new
    // prefix to the copy.
    if (const __VN_Elem *elem = node ? vn_elementOf(copy) : nullptr)
        VN_elemdictPropagatePrfxAndShare(dict, chapters::models, elem->index, newPrefix.c_str(),
                                         /*shared=*/0);
    return node;
}

static void joinSystem(__VN_Model *ball, __VN_GrafNode *copy)
{
    __VN_Model *system = VN_metaballGetParentSystem(static_cast<VN_Metaball *>(ball->definition));
    // A ball outside a meta-system has nothing to join. Its copy gets no father either, because
    // vn_copyModel calls this function in place of the usual joining.
    if (!system)
        return;
    VN_metaballAddInSystem(copy, static_cast<VN_MetaSystem *>(system->definition));
    // The role is tested first, so the question appears only for a rigid envelope.
    if (system->envRole == VN_ENV_RIGID &&
        VN_dialogRequest2("The parent meta-system is a rigid envelope.",
                          "Do you want the new meta-clay element to", "become part of this envelope?", "No",
                          "Yes") == 1)
        VN_envelopAddNewParts(system, vn_modelOf(copy));
}

bool vn_branchHasLattice(__VN_Model *root)
{
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        if (VN_modelLattice(model, nullptr))
            return true;
    return false;
}

// Returns the node below which the copy belongs: `fatherOfAll` if there is one, otherwise an ancestor of the source,
// otherwise `fatherOfRoots`. Null: the copy has no parent.
static __VN_GrafNode *fatherOfCopy(__VN_GrafNode *node, __VN_Model *source, bool instance, bool hasParents,
                                   __VN_GrafNode *fatherOfAll, __VN_GrafNode *fatherOfRoots)
{
    // This goes before the connection settings: such a copy stays below the source's father even
    // in a group without parents, because the same keys below another father would lead to other
    // places.
    if (source->father && !instance && VN_glbDuplic.transfoAnim &&
        vn_hasPlacementKeys(source)) // the copied keys are relative to the father
        return VN_findGlData(vn_currentGrafList(), source->father, VN_GRAF_MODEL);
    __VN_GrafNode *ancestor = nullptr;
    if (!hasParents || fatherOfAll)
        return hasParents ? fatherOfAll : nullptr;
    // Without a node or an ancestor, the null for roots is used; it is null itself unless the
    // group was made with isForRoots.
    return node && VN_modelUnselectedParent(node, &ancestor) ? ancestor : fatherOfRoots;
}

// The father is found first, as the way of copying depends on it. The copy is then made, placed
// and added, and after that joined to its father and given its materials, effects and dynamics. An
// instance skips the steps that would give it materials, effects or dynamics of its own.
__VN_GrafNode *vn_copyModel(const vn_ModelCopy &wanted, const vn_CopyGroup &group,
                            vn_CopiedTogether &together)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *source = wanted.model;
    const bool instance = wanted.isInstance;
    if (!list || !source)
        return nullptr;
    __VN_GrafNode *father =
        fatherOfCopy(wanted.node, source, instance, group.hasParents, group.isForAll ? group.null : nullptr,
                     group.isForRoots ? group.null : nullptr);
    // The second value says whether the father deforms its sons by the same deformer that the
    // source already depends on.
    const vn_CopiedBranch branch = {source,
                                    father && vn_deformerOfSons(vn_modelOf(father)) == source->latdep};
    __VN_Model *copy = newModel(wanted, branch);
    if (!copy)
        return nullptr;

    // moveOn multiplies and adds to the values found in the copy, so they have to come from the
    // source first.
    VN_modelCopyTransformation(source, copy);
    if (wanted.step)
        moveOn(source, copy, *wanted.step);

    __VN_GrafNode *added = addNamed(list, source, copy, wanted.isSelected);
    if (!added) {
        // Until it is in the list, the copy has no owner but this function.
        VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);
        return nullptr;
    }
    if (!instance)
        VN_copyInstanceRelation(source, copy, /*siblings=*/0);
    VN_modelCopyFromSetup(source, copy, branch, together);
    if (vn_branchHasLattice(source))
        VN_modelUpdateDependency(VN_modelRoot(copy), /*dep=*/nullptr);

    // moveOn has set a position in the world, so joining has to keep the copy in place instead of
    // reading that position as relative to the father. A copied metaball goes to the system of its
    // source, and `father` is ignored for it.
    if (source->type == VN_MODELTYPE_METABALL && !instance)
        joinSystem(source, added);
    else if (father)
        vn_modelJoinInPlace(father, added);

    // Needed for copied and for shared materials; the flag passed on tells which. Below another
    // father the copy would lose what the source inherits from its own.
    if (!instance && (VN_glbDuplic.materialDup || VN_glbDuplic.materialShr)) {
        vn_keepInherited(copy, source->father, VN_glbDuplic.materialDup);
        vn_keepProjections(copy, source);
    }
    if (!instance)
        VN_cusCopyEffects(source, copy, together);
    // Done after joining, when the copy has its final place in the hierarchy.
    if (source->chnVars && !instance) {
        VN_dynaLinkRootToGravity(copy);
        VN_edElementSetDynamics(copy, vn_dynamicsHolder(copy));
    }
    VN_schematicHierOperation(nullptr, vn_currentDict(), vn_elementOf(copy), chapters::models,
                              VN_SCHEMATIC_LINKED);
    return added;
}

__VN_GrafNode *VN_duplicAndConnectGrafnode(__VN_GrafNode *node, __VN_GrafNode *parent, __VN_Model *source,
                                           VN_Vector scaling, VN_Vector rotation, VN_Vector translation,
                                           VN_SelectState state, int link, int always, int roots, int steps,
                                           int, int select, int instance)
{
    // With `steps` 0 the three vectors are ignored. `link`, `always`, `roots` and `parent` fill
    // the fields of vn_CopyGroup in their order. `together` lives for this call only, so
    // successive calls share nothing through it.
    const __VN_RepetitionData step = {1, scaling, rotation, translation};
    vn_CopiedTogether together;
    return vn_copyModel({node, source, state, instance != 0, select != 0, steps ? &step : nullptr},
                        {link, always, roots, parent}, together);
}

// ---- Other objects

template <class Data, class CopyShader>
static __VN_GrafNode *addObject(const __VN_GrafNode *node, Data *copy, CopyShader copyShader)
{
    // Copies the light and its interest
    const VN_GrafType type = node->type == VN_GRAF_SPOT_INTEREST ? VN_GRAF_SPOT : node->type;
    __VN_GrafNode *added =
        copy ? VN_graflistAddData(vn_currentGrafList(), copy, type, VN_ADD_SELECTED) : nullptr;
    if (!added)
        return nullptr;
    vn_setNodeColour(added, node->colour);
    // A light has a second node right after the first, with a colour of its own.
    if (node->nbSub > 0 && node->next && added->next)
        vn_setNodeColour(added->next, node->next->colour);
    // Reached only if the copy exists and was added, so the functions passed in may use their
    // source without testing it. For a missing light the copy is null and source->shader is never
    // read.
    copyShader(copy);
    return added;
}

__VN_GrafNode *vn_copyObject(const __VN_GrafNode *node)
{
    if (node->type == VN_GRAF_SPOT && node->prev)
        node = node->prev; // the interest is the first of the two nodes
    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_LIGHTS: {
        light *source = vn_lightOf(node);
        return addObject(node, source ? VN_lightCopy(source) : nullptr,
                         [=](light *copy) { VN_copyLightShader(copy, source->shader); });
    }
    case VN_CHAP_MATERIALS: {
        __VN_Material *source = vn_materialOf(node);
        return addObject(node, VN_materialCopy(source),
                         [=](__VN_Material *copy) { VN_copyMaterialShaders(copy, source); });
    }
    case VN_CHAP_TEXTURES3D: {
        __VN_Texture3D *source = vn_texture3DOf(node);
        return addObject(node, VN_txt3dCopy(source),
                         [=](__VN_Texture3D *copy) { VN_copyT3DShader(copy, source->udf); });
    }
    case VN_CHAP_WAVES:
        return addObject(node, VN_waveDuplicate(vn_waveOf(node)), [](wave_list_struct *) {});
    default:
        return nullptr;
    }
}
