// The command that duplicates or instantiates what is selected.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path/path_item.h"
#include "core/construction/model_mesh.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/opensyst/custom_icon.h"
#include "core/opensyst/scene_hooks.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/duplicate/copy_in_scene.h"

// ---- Polygons within their mesh

static bool mayChangePolygons(__VN_Model *model)
{
    // The caller ends the whole command at the first refusal, so meshes that come earlier in the
    // selection keep their new polygons.
    if (vn_modelHasDeformer(model) || VN_quickStretchActive(model)) {
        VN_dialogRequest("You can't change the geometry", "of an object", "that has a deformation.", "Ok");
        return false;
    }
    // A mesh with one definition passes. From the second one on there are further shapes, and the
    // copying works on `definition` alone.
    if (model->nbdef > 1) {
        VN_dialogRequest("You have defined shape keys for this Mesh.",
                         "Because of that, you can't duplicate ", "selected polygons.", "Ok");
        return false;
    }
    return true;
}

// The new polygons are selected after each duplication, so the next step transforms only them.
static int duplicatePolygons(__VN_Model *model, VN_Mesh *mesh, const __VN_RepetitionData *steps)
{
    // The steps add up, since each one starts from the copies that the step before it left
    // selected. With a translation of 2 along x, no rotation and a scaling of 1, a count of 3 puts
    // copies at 2, 4 and 6.
    for (int i = 0; i < steps->count; ++i) {
        const int result = VN_meshDuplicatePolygonSelected(model, mesh, VN_glbDuplic.keepsJoined);
        // Copies of earlier steps stay in the mesh when a later one fails. The caller notices them
        // by the number of polygons.
        if (result < 0)
            return result;
        // The duplication has changed which polygons are selected, so the lists are renewed before
        // the transformations that work on the selection.
        VN_meshUpdatePolygonLists(mesh);
        // Scaling and rotation come before the translation, so that within a step the offset
        // itself is neither scaled nor turned.
        VN_meshTransformSelectedPolygons(mesh, model, VN_POLYGON_SCALING, steps->scaling, nullptr,
                                         VN_identite);
        VN_meshTransformSelectedPolygons(mesh, model, VN_POLYGON_ROTATION, steps->rotation, nullptr,
                                         VN_identite);
        VN_meshTransformSelectedPolygons(mesh, model, VN_POLYGON_TRANSLATION, steps->translation, nullptr,
                                         VN_identite);
    }
    return 1;
}

// Changes the mesh of one node and then renews what depends on its polygons. Null `steps` stand
// for a single operation, which the manipulation target chooses. A negative result can also mean
// that only some of the steps succeeded.
static int duplicatePolygons(__VN_GrafNode *node, const __VN_RepetitionData *steps)
{
    __VN_Model *model = vn_modelOf(node);
    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    // Tells a complete failure from a partial one. If the third of five steps fails, the mesh has
    // already grown by two copies and still needs its lists and normals renewed, although the
    // negative result is passed on.
    const int before = mesh->nbPolygons;
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    // The last two extrude polygons: those whose points are tagged, or selected ones.
    const int result = steps ? duplicatePolygons(model, mesh, steps)
                       : VN_glbManip.target == VN_MANIP_TAG
                           ? VN_meshExtrudePolygonSelected(mesh)
                           : VN_meshDuplicatePolygonSelected(model, mesh, VN_glbDuplic.keepsJoined);
    if (result < 0 && mesh->nbPolygons == before) // otherwise, some copies were made
        return result;
    VN_meshUpdatePolygonLists(mesh);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    vn_meshChanged(mesh);
    // For skins, this also runs the assignment of new vertices, so the polygons have to be in the
    // mesh by now.
    vn_finishModelEdit(model);
    return result;
}

static void sayNoMeshIsSelected()
{
    displayStatusWarning("A mesh must be selected (Mode Point...)");
}

// Renews the lists first, because `polygonList` is only as recent as the last update. The mesh is
// therefore written to, although the node is const. Nodes without a mesh give false.
static bool hasSelectedPolygon(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    auto *mesh = vn_modelIsMesh(model) ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    if (mesh)
        VN_meshUpdatePolygonLists(mesh);
    return mesh && mesh->polygonList;
}

// Treats the selected meshes one by one and gathers the outcomes in flags, so that the user gets
// one message at the end instead of one for each mesh.
static void duplicateSelectedPolygons(const __VN_RepetitionData *steps)
{
    constexpr int beyondLimit = -2;
    bool isMesh = false, wasTried = false, isDone = false, isFull = false, hasPolygons = false;
    // Lives until the function returns and so encloses the history that is saved for each mesh in
    // the loop.
    const vn_HistoryStep step;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        __VN_Model *model = vn_modelOf(node);
        if (!vn_modelIsMesh(model))
            continue;
        // Set before the test for tags: a mesh without tagged points then leads to the message
        // about tags, not to the one about a missing mesh.
        isMesh = true;
        if (VN_glbManip.target == VN_MANIP_TAG && !VN_objectIsTagged(model))
            continue;
        if (!mayChangePolygons(model))
            return;
        const int result = duplicatePolygons(node, steps);
        wasTried = true;
        isDone |= result >= 0;
        isFull |= result == beyondLimit;
        // Looked up after the attempt. If polygons are selected and still nothing was done, the
        // reason isn't an empty selection, and the message below says so.
        hasPolygons |= VN_glbManip.target == VN_MANIP_POL && hasSelectedPolygon(node);
    }

    // The limit is reported even if other meshes were changed. The messages about tags need a
    // complete failure: with the results 0 and -1 for two meshes, `isDone` is true and nothing is
    // said.
    if (isFull)
        VN_maxNbPolWarning();
    else if (!isMesh)
        sayNoMeshIsSelected();
    else if (!isDone)
        displayStatusWarning(hasPolygons ? "A whole closed mesh is selected: use \"OBJ\" for it."
                             : wasTried  ? "There are no tagged polygons..."
                                         : "There are no tagged points...");
}

// ---- Objects

static const char *whyNoCopy(VN_GrafType type, bool instance)
{
    // Null lets an object through. Materials, 3D textures, waves and the default case can be
    // duplicated, but no type that arrives here can be instantiated. A type without a case of its
    // own is reported as a light.
    switch (type) {
    case VN_GRAF_TEXTURE2D:
        return instance ? "2D Textures cannot be instantiated." : "2D Textures cannot be duplicated.";
    case VN_GRAF_ANIMATION:
        return instance ? "Animation cannot be instantiated." : "Animation cannot be duplicated.";
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
        return instance ? "The camera cannot be instantiated." : "The camera cannot be duplicated.";
    case VN_GRAF_MATERIAL:
        return instance ? "Materials cannot be instantiated." : nullptr;
    case VN_GRAF_TEXTURE3D:
        return instance ? "3D Textures cannot be instantiated." : nullptr;
    case VN_GRAF_WAVE:
        return instance ? "Waves cannot be instantiated." : nullptr;
    default:
        return instance ? "A light cannot be instantiated." : nullptr;
    }
}

// Returns why the object can't be copied. Null: it can be copied.
static const char *whyNot(const __VN_GrafNode *node, bool instance)
{
    const __VN_Model *model = vn_modelOf(node);
    if (!model)
        return whyNoCopy(node->type, instance);
    // Duplicates and instances follow different rules: the father of a model only matters directly
    // here for instances.
    if (!instance)
        return vn_whyNotCopied(node);
    return model->father ? "Can only create instances from ROOT models." : nullptr;
}

// Selecting the copies changes the selection, so the sources are stored here.
namespace
{
struct Source {
    __VN_GrafNode *node;
    // As it was before everything was unselected. VN_SELECTED_HEAD means that the node is taken
    // with its branch.
    VN_SelectState state;
};
} // namespace

// The interest of a spot stands right before the spot in the list. If both are selected, only the
// spot is chosen, so that the pair counts once.
static bool isChosen(__VN_GrafNode *node, bool onlyModels)
{
    const bool isWithLight =
        node->type == VN_GRAF_SPOT_INTEREST && node->next && node->next->selected != VN_SELECTED_NOT;
    return VN_grafNodeIsSelected(node) && !isWithLight && (!onlyModels || vn_modelOf(node));
}

static void sayNothingIsSelected(bool onlyModels)
{
    displayStatusWarning(onlyModels ? "An object must be selected." : "An item must be selected.");
}

// Gathers the chosen nodes with their selection states, tells why others are refused, and clears
// the selection if something is left to copy. The states have to be read before that, as the later
// steps tell branches from single nodes by them.
static std::vector<Source> collectSources(VN_GrafList *list, bool instance, bool onlyModels)
{
    std::vector<Source> sources;
    bool isEmpty = true;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!isChosen(node, onlyModels))
            continue;
        // Set before the refusal: if all chosen nodes are refused, the user already knows the
        // reasons and isn't told that nothing is selected.
        isEmpty = false;
        if (const char *reason = whyNot(node, instance))
            vn_warnUser(reason);
        else
            sources.push_back({node, node->selected});
    }
    if (isEmpty)
        sayNothingIsSelected(onlyModels);
    else if (!sources.empty()) // if nothing can be copied, the selection stays
        vn_unselectAll();
    return sources;
}

// The nodes that are copied; true: with their branches. Each of many models is looked up there.
using CopiedNodes = std::unordered_map<const __VN_Model *, bool>;

// Climbs from the model to its root. An entry for the model itself is enough, but an entry for an
// ancestor counts only if its branch is copied. With {A: false}, a son of A isn't copied; with {A:
// true}, it is. Null gives false.
static bool isCopied(const __VN_Model *model, const CopiedNodes &copied)
{
    for (const __VN_Model *above = model; above; above = above->father)
        if (const auto entry = copied.find(above); entry != copied.end() && (entry->second || above == model))
            return true;
    return false;
}

static bool isFitted(__VN_Model *model)
{
    return VN_modelSplineFitting(model, nullptr) || VN_modelPatchFitting(model, nullptr);
}

static bool hasFormula(const __VN_Elem *elem)
{
    // A link whose data is null doesn't count as a formula.
    return elem && vn_anyRelated(vn_currentDict(), elem, chapters::expressions,
                                 [](const __VN_Elem *, const VN_ARelation &rel, int) {
                                     return rel.id == VN_REL_EXPRESSION_LINK && rel.data;
                                 });
}

// Returns what animates, deforms or hides a model and isn't copied with it. Symmetries count for both models.
static std::vector<const char *> whatIsNotCopied(__VN_GrafNode *node, const CopiedNodes &copied)
{
    __VN_Model *model = vn_modelOf(node);
    __VN_Elem *elem = vn_elementOf(model);
    const auto hides = [](const fcurve *curve) {
        return curve->type == VN_FCV_NODE_VISIBLE || curve->type == VN_FCV_BRANCH_VISIBLE;
    };
    // Looks for the first entry of the wanted kind and passes over gravity in both cases. For a
    // list of gravity and one obstacle, the result is true for obstacles and false for the rest.
    const auto isLinkedTo = [model](bool obstacles) {
        const __VN_DynaConstrInfo *entry = model->consList;
        while (entry && (entry->type == VN_DYNCONS_DEF_GRAVITY || // each copy gets it
                         (entry->type == VN_DYNCONS_OBSTACLE) != obstacles))
            entry = entry->next;
        return entry != nullptr;
    };
    std::vector<const char *> missing;
    if (vn_isConstrained(node) || VN_symmetryGetElem(model, nullptr, nullptr, VN_ANY_SYMMETRY, VN_GET_HOLDER))
        missing.push_back("constraints");
    if (hasFormula(elem))
        missing.push_back("formulas");
    if (model->waves)
        missing.push_back("waves");
    if (isLinkedTo(/*obstacles=*/true))
        missing.push_back("obstacles");
    if (isLinkedTo(/*obstacles=*/false))
        missing.push_back("controls"); // wind, nails...
    if (VN_quickStretchActive(model))
        missing.push_back("quick stretch");
    // The effect isn't missed if its icon is copied as well.
    if (const __VN_Model *icon = vn_cusEffectOn(model); icon && !isCopied(icon, copied))
        missing.push_back("effects");
    if (elem && VN_glbDuplic.transfoAnim && vn_anyCurve(vn_currentDict(), elem, hides))
        missing.push_back("visibility keys"); // only missed if keys are copied
    if (VN_glbDuplic.transfoAnim && vn_explicitPath(elem))
        missing.push_back("trajectory");
    if (VN_modelHasModellingRel(model))
        missing.push_back("construction"); // the copy doesn't follow the curves or operands

    // Without these, copies keep the present shape, which is only missed if keys are copied. But skins that are copied
    // with their skeleton get their shape from this alone.
    const __VN_Model *skeleton = vn_modelIsSkin(model) ? VN_envelopSkelRoot(model) : nullptr;
    // True for a skin whose skeleton is among the copies, directly or within a branch.
    const bool isPosed = skeleton && isCopied(skeleton, copied);
    if (VN_glbDuplic.transfoAnim && skeleton && !isPosed)
        missing.push_back("skeleton");
    // Placement keys count like the option to stay below the parent. This matters for a
    // deformation that comes from a model outside the copies, which is only kept in that place.
    const bool staysBelowParent =
                   VN_glbDuplic.connectionTo == VN_COPIES_BELOW_SOURCES_PARENT || vn_hasPlacementKeys(model),
               isDeformerCopied = model->latdep == model || isCopied(model->latdep, copied);
    // If the source of the deformation is the model itself or is copied, only the animation of a
    // fitting can be lost, and only with `deformAnim` off. Otherwise the place of the copy
    // decides.
    const bool isDeformationMissing =
        isDeformerCopied ? !VN_glbDuplic.deformAnim && (isFitted(model) || isFitted(model->latdep))
                         : !staysBelowParent;
    const bool hasPoints = vn_geometryKind(model->type); // others, such as metaballs, can't keep the shape
    // A mesh that isn't posed by a copied skeleton is not reported while `transfoAnim` is off,
    // because its copy keeps the present shape and no movement was asked for.
    if (isDeformationMissing && model->nbdef > 0 && (isPosed || VN_glbDuplic.transfoAnim || !hasPoints))
        missing.push_back("deformation");
    return missing;
}

// The same for lights, materials, textures and waves. Spots have an element for their interest, too.
static std::vector<const char *> whatIsNotCopiedOfObject(__VN_GrafNode *node)
{
    const auto isKey = [](const fcurve *curve) { // each wave has curves of these two types, also a copy
        return curve->type != VN_FCV_WAVE_DECAY && curve->type != VN_FCV_WAVE_SPREAD;
    };
    bool constraints = false, formulas = false, keys = false;
    // The interest is the node before its spot. For other types the second entry is null and is
    // skipped.
    for (__VN_GrafNode *each : {node, node->type == VN_GRAF_SPOT ? node->prev : nullptr}) {
        int chapter, index;
        const __VN_Elem *elem = each ? VN_elemdictFindElemFromGrafNode(each, &chapter, &index) : nullptr;
        if (!elem)
            continue;
        constraints |= vn_isConstrained(each);
        formulas |= hasFormula(elem);
        keys |= VN_glbDuplic.transfoAnim && vn_anyCurve(vn_currentDict(), elem, isKey);
    }
    std::vector<const char *> missing;
    for (const auto &[isMissing, what] :
         {std::pair(constraints, "constraints"), {formulas, "formulas"}, {keys, "keys"}})
        if (isMissing)
            missing.push_back(what);
    return missing;
}

// Warns about what isn't copied, for the nodes and the selected branches.
static void tellWhatIsNotCopied(const std::vector<Source> &sources)
{
    // Nodes without a model share the null key. That does no harm, since isCopied stops before it
    // would look up null.
    CopiedNodes copied;
    for (const auto &[source, state] : sources)
        copied[vn_modelOf(source)] |= state == VN_SELECTED_HEAD;

    // The map sorts by what is missing, so the message has the same order whatever the order of
    // the selection.
    std::map<std::string, std::vector<std::string>> names; // of the objects that lack it
    for (const auto &[source, state] : sources) {
        __VN_GrafNode *node = source;
        const bool isBranch = vn_modelOf(source) && state == VN_SELECTED_HEAD;
        // The branch follows its head in the list. With `nbSub` 3, the loop runs for 3, 2, 1 and
        // 0: the head and three nodes below it. Without a branch it runs once.
        for (int remaining = isBranch ? source->nbSub : 0; node && remaining >= 0;
             --remaining, node = node->next)
            for (const char *what :
                 vn_modelOf(node) ? whatIsNotCopied(node, copied) : whatIsNotCopiedOfObject(node))
                names[what].push_back(VN_grafnodeGetName(node));
    }

    // Builds a long text with names and a short one without. Constraints missing on "Cube" and two
    // others give: the constraints of "Cube" and 2 more. That has 36 characters and fits; if
    // formulas were missing too, the short text "constraints, formulas" would be shown.
    std::string told, kinds;
    for (const auto &[what, lacking] : names) {
        kinds += (kinds.empty() ? "" : ", ") + what;
        told += (told.empty() ? "the " : ", the ") + what + " of \"" + lacking[0] + "\"";
        if (lacking.size() > 1)
            told += " and " + std::to_string(lacking.size() - 1) + " more";
    }
    constexpr size_t space = 42; // in the status line, which would cut off the beginning
    // Cuts at the last separator that begins at or before position 33, which leaves room for the 9
    // characters of " and more". "constraints, controls, deformation, formulas, waves" has 51
    // characters and becomes "constraints, controls and more".
    if (kinds.size() > space)
        kinds = kinds.substr(0, kinds.rfind(", ", space - strlen(" and more"))) + " and more";
    if (!told.empty())
        vn_printMessage(VN_SEVERITY_WARNING, "Not copied: %s.", (told.size() > space ? kinds : told).c_str());
}

// For a single node. With VN_SELECTED_HEAD its branch is examined, too, and counts as copied.
void vn_warnOfIncompleteCopies(__VN_GrafNode *node, VN_SelectState state)
{
    tellWhatIsNotCopied({{node, state}});
}

// Returns the path of a model, the curves and surfaces that bend it, and the models of the effect whose icon it is.
static std::vector<const __VN_Model *> modelsUsedBy(__VN_Model &model)
{
    const auto curveOf = [](const VN_SplFitting *fitting) { return fitting ? fitting->curve : nullptr; };
    const auto surfaceOf = [](const VN_PtchFitting *fitting) { return fitting ? fitting->surface : nullptr; };
    // Entries are null where the model has no path or fitting. The caller looks them up among
    // models that exist, so null is never found.
    std::vector<const __VN_Model *> used = {model.path, curveOf(model.nodeSplFit),
                                            curveOf(model.branchSplFit), surfaceOf(model.nodePtchFit),
                                            surfaceOf(model.branchPtchFit)};
    if (model.role == VN_ALGO_CUS_ICON)
        for (const __VN_Model *one : vn_cusModelsOf(&model))
            used.push_back(one);
    return used;
}

// Puts paths, what bends other objects, and the models of effects before the objects and icons that use them, so that
// copies can use the copies.
static void putUsedFirst(std::vector<Source> &sources)
{
    // Visits the model of a source, and its descendants if the source is a branch. Sources without
    // a model are passed over.
    const auto eachModel = [&](size_t source, const auto &visit) {
        const auto &[node, state] = sources[source];
        __VN_Model *const root = vn_modelOf(node);
        for (__VN_Model *model = root; model;
             model = state == VN_SELECTED_HEAD ? VN_modelNextSon(root, model) : nullptr)
            visit(model);
    };
    std::unordered_map<const __VN_Model *, size_t> holders; // the sources by the models in them
    // A model can be selected itself and also lie in a selected branch. `emplace` then keeps the
    // first source that holds it.
    for (size_t i = 0; i < sources.size(); ++i)
        eachModel(i, [&](const __VN_Model *model) { holders.emplace(model, i); });

    std::vector<Source> sorted;
    std::vector<bool> isPut(sources.size());
    // Puts a source after the sources it uses, depth first. If source 0 follows a path in source
    // 2, put(0) first puts 2, and three sources end up in the order 2, 0, 1.
    const std::function<void(size_t)> put = [&](size_t source) {
        if (isPut[source])
            return;
        // Marked before the recursion, not after it. Sources that use each other, or a branch that
        // uses a model of its own, would otherwise recurse without end.
        isPut[source] = true;
        eachModel(source, [&](__VN_Model *model) {
            for (const __VN_Model *used : modelsUsedBy(*model))
                if (const auto holder = holders.find(used); holder != holders.end())
                    put(holder->second);
        });
        sorted.push_back(sources[source]);
    };
    for (size_t i = 0; i < sources.size(); ++i)
        put(i);
    sources = std::move(sorted);
}

// With steps, each copy is made from the copy before it and moved one step further.
static void duplicateObjects(VN_GrafList *list, bool instance, const __VN_RepetitionData *steps)
{
    // Repetition moves the copies, so it takes models only. Without steps, objects such as lights
    // and materials are taken, too.
    std::vector<Source> sources = collectSources(list, instance, steps != nullptr);
    if (sources.empty())
        return;
    putUsedFirst(sources);

    const vn_LongWork work("Duplicating the selection");
    const int copies = steps ? steps->count : 1;
    // The group has to know the number of copies before the first one is made: 3 models with 4
    // steps make 12. Objects without a model don't count, as they are copied outside the group.
    int models = 0;
    for (const Source &source : sources)
        models += vn_modelOf(source.node) != nullptr;
    const vn_CopyGroup group = vn_groupCopies(list, models * copies);
    __VN_GrafNode *last = nullptr;
    const __VN_Model *sharesPath = nullptr;
    vn_CopiedTogether copiesSoFar; // later copies refer to earlier ones
    for (const auto &[node, state] : sources) {
        __VN_Model *model = vn_modelOf(node);
        if (!model) {
            vn_copyObject(node);
            continue;
        }
        for (int i = 0; i < copies && !vn_isWorkStopped(); ++i) {
            // `.node` stays the first source while `.model` moves on, so the third copy is made
            // from the second.
            __VN_GrafNode *copy = vn_copyModel({.node = node,
                                                .model = model,
                                                .state = state,
                                                .isInstance = instance,
                                                .isSelected = true,
                                                .step = steps},
                                               group, copiesSoFar);
            // The next copy would need this one as its source, so the chain of this model ends
            // here. The other sources go on.
            if (!copy)
                break;
            // Has to come before `model` moves on to the copy, since both ends of the pair are
            // needed.
            if (instance)
                vn_makeInstanceOf(vn_modelOf(copy), model);
            last = copy;
            const __VN_Model *source = std::exchange(model, vn_modelOf(copy));
            // The paths are equal if the path itself wasn't replaced by a copy. Only the first
            // such source is kept, for a single message.
            if (!sharesPath && model->path && model->path == source->path)
                sharesPath = source;
        }
    }
    // Also reached when the user has stopped the work or nothing was copied; `last` is null in the
    // latter case.
    vn_closeCopyGroup(list, group, last);
    if (!instance) {
        if (sharesPath) // the copy stays there, even below a father that moves
            vn_printMessage(VN_SEVERITY_MESSAGE,
                            "The copy follows the path of \"%s\". \"Path to Translation\" frees it.",
                            sharesPath->name);
        tellWhatIsNotCopied(sources);
    }
}

// The shared end of the commands: whichever kind was copied, the dynamic chains, the scene and the
// effects are brought up to date afterwards.
static void duplicate(bool polygons, bool instance, const __VN_RepetitionData *steps)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    if (polygons)
        duplicateSelectedPolygons(steps);
    else
        duplicateObjects(list, instance, steps);
    VN_dynamicChainsUpdate();
    vn_checkScene();
    vn_cusRefreshAll();
}

void vn_duplicateSelection(int polygons, int instance)
{
    duplicate(polygons, instance, nullptr);
}

void vn_duplicate()
{
    // Tagged points count as polygons here, as the polygon commands handle both.
    const int target = VN_glbManip.target;
    vn_duplicateSelection(target == VN_MANIP_POL || target == VN_MANIP_TAG);
}

void vn_duplicateRepeatedly(int instance)
{
    // Unlike in vn_duplicate, tagged points don't count: with that target, whole objects are
    // repeated.
    const bool polygons = VN_glbManip.target == VN_MANIP_POL;
    const std::vector<__VN_GrafNode *> models = vn_selectedModels(VN_WALK_ALL);
    // The selection is checked before the dialog opens, so that nobody enters steps that can't be
    // used.
    if (polygons && std::none_of(models.begin(), models.end(),
                                 [](const __VN_GrafNode *node) { return vn_modelIsMesh(vn_modelOf(node)); }))
        return sayNoMeshIsSelected();
    if (polygons && std::none_of(models.begin(), models.end(), hasSelectedPolygon))
        return displayStatusWarning("There are no tagged polygons...");
    if (!polygons && models.empty())
        return sayNothingIsSelected(/*onlyModels=*/true);

    // Filled in by the dialog and owned here. It is freed on each way out after the dialog, also
    // when the user cancels or enters a count of 0; null is fine for `free`.
    __VN_RepetitionData *steps = nullptr;
    const char *title = instance ? "Repetitive Instantiation" : "Repetitive Duplication";
    if (VN_dialogRepetitiveTransformation(title, &steps, /*showCount=*/1) && steps->count > 0)
        duplicate(polygons, instance, steps);
    free(steps);
}
