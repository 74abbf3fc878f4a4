/*
 * Turns what the active views show into hash values, so that a later state can be compared with an
 * earlier one without a copy of the scene. vn_shownState gathers one value for each view, several
 * for each node, and one for settings that concern everything. Nodes are hashed in parallel, and
 * the tagged points of meshes follow in a second pass. The hashes read global state such as the
 * show flags, the current frame and the current scene, so whatever a view newly depends on has to
 * be added here, or its changes go unnoticed.
 */
#include "editor/view/refresh/shown_state.h"

#include <algorithm>
#include <span>
#include <string.h>

#include "core/anim/fcurve.h"
#include "core/construction/model_digest.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/render/shape_state.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/active_module.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/edits.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/schematic.h"
#include "core/model/view.h"
#include "core/system/genlist.h"
#include "core/system/parallel.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "draw/overlay.h"
#include "editor/fcurve_editor.h"
#include "editor/view/view.h"

namespace
{
// A hash value of all that was added. It reads eight bytes at a time, because all points of a selected model are read
// whenever the program waits for the user.
class Hash
{
  public:
    // Splits 20 bytes into two words and a rest of four bytes, which is filled up with zeros. The
    // count itself isn't mixed in, so callers with data of varying length should add it separately
    // where it matters. memcpy is used because the bytes needn't be aligned.
    void addBytes(const void *bytes, size_t count)
    {
        const char *next = static_cast<const char *>(bytes);
        for (; count >= sizeof value; count -= sizeof value, next += sizeof value) {
            uint64_t word;
            memcpy(&word, next, sizeof word);
            mix(word);
        }
        if (count == 0) // the pointer may be null
            return;
        uint64_t rest = 0;
        memcpy(&rest, next, count);
        mix(rest);
    }
    // Adds up the small values, each multiplied by a factor of its own. The processor does that side by side, while each
    // call of `mix` waits for the one before.
    template <class... Values>
    void add(const Values &...values)
    {
        uint64_t total = 0, factor = FACTOR;
        const auto addValue = [&](const auto &one) {
            // Larger values, such as matrices, are mixed in at once, before the total of the small
            // ones. Pointers count by their address, not by what they point to.
            if constexpr (sizeof one > sizeof total) {
                addBytes(&one, sizeof one);
            } else {
                uint64_t word = 0;
                memcpy(&word, &one, sizeof one);
                // Multiplication carries bits only upwards, so the upper half is folded into the
                // lower one first. Otherwise two doubles that both change their sign would each
                // change the total by 2^63, and the two changes would cancel out.
                total += (word ^ word >> 32) * factor;
                // The growing power makes the position count: 1, 2 gives F + 2F², while 2, 1 gives
                // 2F + F².
                factor *= FACTOR;
            }
        };
        (addValue(values), ...);
        mix(total);
    }
    void addText(const char *text)
    {
        const size_t length = text ? strlen(text) : 0;
        // The length makes empty texts count, for which addBytes mixes nothing. Without it, an
        // empty text followed by "a" would give the same value as "a" followed by an empty one.
        // Null counts as empty.
        add(length);
        addBytes(text, length);
    }

    // Must not be 0, since mixing a zero into 0 would give 0 again and leading zeros would go
    // unnoticed.
    uint64_t value = 0x9e3779b97f4a7c15;

  private:
    static constexpr uint64_t FACTOR = 0xff51afd7ed558ccd;

    void mix(uint64_t word)
    {
        // The factor is odd, so for the same earlier value two different words never give the same
        // result. The shift then brings the upper bits down, where the next multiplication can
        // spread them again.
        value = (value ^ word) * FACTOR;
        value ^= value >> 32;
    }
};
} // namespace

// ---- Materials and textures, for shaded views

static void addTextures(Hash &sum, const __VN_LclMap *texture)
{
    // Follows the chain of textures. A null pointer adds nothing.
    for (; texture; texture = texture->next) {
        // The picture of an animated texture can change although its settings don't, so the frame
        // stands in for it.
        if (texture->anim != VN_T2D_STILL)
            sum.add(VN_frameCurrent);
        sum.add(texture->mapEntry, texture->method, texture->glUpdate, texture->glFlagA, texture->rotation);
        sum.add(texture->uScale, texture->vScale, texture->uOffset, texture->vOffset, texture->uRepeat,
                texture->vRepeat, texture->uvSwap, texture->uAlternate, texture->vAlternate);
        sum.add(texture->geo, texture->ctr, texture->rot, texture->trans, texture->scal);
        sum.add(texture->cropOn, texture->cropU, texture->cropV);
        sum.addText(texture->picName);
    }
}

static void addMaterials(Hash &sum, const __VN_Material *material)
{
    for (; material; material = material->next) {
        // The dirty mark is included, so setting or clearing it counts as a change too.
        sum.add(material->shadingModel, material->ambient, material->diffuse, material->specular,
                material->exponent, material->transp, material->alpha, material->dirty);
        addTextures(sum, material->texture2D);
    }
}

// ---- Nodes

static void addCurve(Hash &sum, const __VN_Model *model)
{
    vn_Digest shape;
    vn_digestCurve(&shape, model);
    sum.add(shape.value());
}

static VN_Mesh *meshOf(const __VN_GrafNode &node)
{
    const __VN_Model *model = vn_modelOf(&node);
    // Null both for nodes that aren't meshes and for meshes without a definition, so callers
    // needn't test the definition again.
    return model && model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
}

static uint64_t sumOf(const vn_Numbers &numbers)
{
    // An empty list gives the start value of the hash, not 0, so a mesh without tagged points
    // differs from one whose tags weren't read.
    Hash sum;
    sum.addBytes(numbers->data(), numbers->size() * sizeof(int32_t));
    return sum.value;
}

// Doesn't test whether the node is selected; that is left to the caller. For a mesh the result
// equals the tags set by addTaggedPoints, since both hash the same list, so the two can be
// compared.
uint64_t vn_hashOfTags(const __VN_GrafNode &node)
{
    const __VN_Model *model = vn_modelOf(&node);
    // If neither tags nor points are shown, tagging can't be seen, and the constant 0 keeps it
    // from counting as a change.
    if (!model || !model->definition || !(VN_shwTag || VN_shwPnt))
        return 0;
    if (VN_Mesh *mesh = meshOf(node))
        return sumOf(vn_meshTaggedVertices(mesh));
    Hash sum;
    vn_PointRun run;
    // Goes through the runs of points until there is none with this number. Each point adds its
    // mark, tagged or not, so moving a tag from one point to another changes the value.
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            sum.add(vn_isTagged(run, index));
    return sum.value;
}

// Adds symbols of bones and bodies, signs in schematics, what a running command marks on curves and surfaces, and the
// fields of metaballs.
static void addMarksAndSymbols(Hash &sum, const __VN_Model *model)
{
    sum.add(model->klusters, model->nbdef, model->nbBranchLat, model->nbNodeLat, model->envRole,
            model->branchSplFit, model->nodeSplFit, model->branchPtchFit, model->nodePtchFit);
    if (model->invKin)
        sum.add(model->invKin->upVectorDir, model->invKin->rolledUpVectorDir);
    if (model->envInfo)
        sum.add(model->envInfo->areaLimit);
    if (model->phyProps)
        sum.add(model->phyProps->cdm);
    if (model->chnVars)
        sum.add(model->chnVars->cdm);
    // What follows reads the definition according to the model's type, so it has to stop here if
    // there is none.
    if (!model->definition)
        return;
    if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        const auto *curve = static_cast<const __VN_NurbsCrv *>(model->definition);
        sum.add(curve->highlighted, curve->pickParam);
        if (const VN_NurbsSegments *segments = curve->auxRef) {
            // The contents of the arrays are added, as their addresses could stay the same while
            // the marked segments change.
            sum.addBytes(segments->starts, size_t(segments->count) * sizeof *segments->starts);
            sum.addBytes(segments->ends, size_t(segments->count) * sizeof *segments->ends);
        }
    } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
        sum.add(surface->highlighted, surface->showPickedRow, surface->pickU, surface->pickV,
                surface->pickedRow, surface->pickDirection);
        // The second list is used only if there is no first one. The choice also decides the type
        // of the elements, so the test in the loop must match this one, or data would be cast to
        // the wrong type.
        const GenList *list = surface->curveList1 ? surface->curveList1 : surface->curveList2;
        const GenListElem *elem = list ? list->head : nullptr;
        // Ends at the count or at the end of the chain, whichever comes first.
        for (int i = 0; elem && i < list->count; ++i, elem = elem->next)
            if (surface->curveList1)
                sum.add(elem->data, static_cast<const CurveOrient *>(elem->data)->excluded);
            else
                sum.add(elem->data, static_cast<const __VN_NurbsCrv *>(elem->data)->flags);
    } else if (model->type == VN_MODELTYPE_METABALL) {
        const auto *ball = static_cast<const VN_Metaball *>(model->definition);
        sum.add(ball->weight, ball->exponents, ball->group);
    } else if (model->type == VN_MODELTYPE_META_SYSTEM) {
        const auto *system = static_cast<const VN_MetaSystem *>(model->definition);
        sum.add(system->shown, system->step);
    }
}

// meshState replaces the state of the model's mesh, which is compared separately.
static void addModel(Hash &sum, __VN_Model *model, bool withLooks, uint64_t meshState = 0)
{
    sum.add(model->type, model->role, model->definition, model->father, model->latdep, model->bboxDisp);
    sum.add(model->gmat);
    if (model->definition) {
        const bool isCurve = model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE;
        // Curves are digested here in full. The other types go through vn_shapeState, which is
        // given the state of the mesh by the caller.
        isCurve ? addCurve(sum, model) : sum.add(vn_shapeState(model, meshState));
    }
    addMarksAndSymbols(sum, model);
    // Materials are left out if no view is shaded, so editing them then doesn't count as a change
    // of the node. When the first view becomes shaded, the values of models change, since more is
    // added.
    if (!withLooks)
        return;
    __VN_Material **materials;
    __VN_LclMap *texture;
    int count;
    VN_findMatInfo(model, &materials, &count, &texture); // inherited from its ancestors if it has none
    sum.add(count, model->matte, model->matteMode);
    // Only the addresses are added, which tells when a model gets other materials. Changes within
    // a material are found by addMaterials, through the list of the scene.
    if (materials && count > 0)
        sum.addBytes(materials, size_t(count) * sizeof *materials);
    addTextures(sum, texture);
}

static void addCamera(Hash &sum, const VN_Camera &camera)
{
    // Serves both for camera nodes and for the cameras that views look through, so moving either
    // one changes the value.
    sum.add(camera.viewType, camera.mode, camera.position, camera.interest, camera.rotation, camera.fov,
            camera.nearPlane, camera.farPlane, camera.fieldGuide, camera.pictureFit, camera.pan, camera.zoom,
            camera.schematicFlags);
}

static void addLight(Hash &sum, const light &source)
{
    sum.add(source.type, source.colour, source.position, source.interest, source.cone, source.spread,
            source.visible, source.dirty, source.area, source.areaType, source.areaShape, source.areaMatrix);
    sum.add(source.selective);
    // A light without a list has a count of 0, and then nothing is read through the pointer.
    sum.addBytes(source.selectiveList, size_t(source.selectiveCount) * sizeof *source.selectiveList);
}

// A wave is drawn in the space of the model that it runs through.
static void addWave(Hash &sum, wave_list_struct *wave)
{
    // Asked for once, without a predecessor, so a single attached model counts even if the wave
    // has more.
    __VN_Model *icon = VN_waveGetIconModel(wave),
               *through = VN_waveGetNextAttachedModel(wave, /*previous=*/nullptr);
    if (icon)
        addModel(sum, icon, /*withLooks=*/false);
    if (through)
        sum.add(through->gmat);
}

// Returns whether parts of the node's drawing depend on the frame and aren't in the hash: the icon of a wave,
// metaballs, lattices, symbols of simulated bodies, and symbols of constraints, which can be switched on and off.
static bool dependsOnFrame(const __VN_GrafNode &node)
{
    const __VN_Model *model = vn_modelOf(&node);
    // Without a model, only waves depend on the frame. Cameras, lights and curves are hashed by
    // their own values in addNode.
    if (!model)
        return node.type == VN_GRAF_WAVE;
    if (model->type == VN_MODELTYPE_METABALL || model->type == VN_MODELTYPE_META_SYSTEM || model->nbNodeLat ||
        model->nbBranchLat || model->phyProps || model->chnVars)
        return true;
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::models, model->elem);
    // The number of groups is tested first, since an element needn't have as many groups as this
    // index requires.
    return elem && elem->forward.nbGroups > VN_RELGR_TRANSFO &&
           elem->forward.groups[VN_RELGR_TRANSFO].nbRels > 0;
}

// Adds the texture whose support is drawn over a selected model.
static void addShownTexture(Hash &sum, const __VN_GrafNode &node)
{
    // The support is visible only on selected models and while textures are shown. In all other
    // cases nothing is added, so switching textures doesn't touch unselected nodes.
    __VN_Model *model = node.selected && VN_shwTxt ? vn_modelOf(&node) : nullptr;
    if (!model)
        return;
    const __VN_LclMap *texture = VN_modelGetCurrentTexture(model);
    sum.add(texture);
    addTextures(sum, texture);
}

// Adds everything about a node except its selection and its tags, which vn_ShownNode holds
// separately. That way, a new selection can be told from a change of the node itself.
static void addNode(Hash &sum, const __VN_GrafNode &node, bool withLooks, uint64_t meshState = 0)
{
    sum.add(node.type, node.data, node.display, node.colour, node.keyColour);
    // The methods below read the data according to the type. A node without data still counts with
    // its type and colours.
    if (!node.data)
        return;
    // The frame is added only where it is needed, so that on a change of frame the other nodes
    // keep their value unless they have really moved.
    if (dependsOnFrame(node))
        sum.add(VN_frameCurrent);
    // Only the node being edited gets the dragged point, so dragging leaves the values of the
    // other nodes alone.
    if (VN_mdlDragPoint && &node == VN_mdlGrafnode) // the dragged point is marked
        sum.add(VN_mdlPnt);
    addShownTexture(sum, node);
    if (vn_graftypeIsModel(node.type))
        addModel(sum, vn_modelOf(&node), withLooks, meshState);
    else if (const VN_Camera *camera = vn_cameraOf(&node)) // also of its interest, as for lights
        addCamera(sum, *camera);
    else if (const light *source = vn_lightOf(&node))
        addLight(sum, *source);
    else if (node.type == VN_GRAF_WAVE)
        addWave(sum, vn_waveOf(&node));
    else if (node.type == VN_GRAF_FCURVE) {
        const fcurve *curve = vn_curveOf(&node);
        sum.add(curve->shown, curve->preExtrap, curve->postExtrap, curve->nbKeys);
        sum.addText(curve->name);
        // The keys are read as raw bytes, so any change of a key counts, whichever of its fields
        // it concerns.
        sum.addBytes(curve->keys, size_t(curve->nbKeys) * sizeof *curve->keys);
    }
}

static vn_ShownNode shownNode(__VN_GrafNode *node, bool withLooks)
{
    // Stands in for the state of every mesh, so that moving points changes only the node's shape
    // and not its looks. A mesh that differs in shape alone can then be recognized.
    constexpr uint64_t SAME_FOR_ALL_MESHES = 1;
    Hash looks;
    addNode(looks, *node, withLooks, SAME_FOR_ALL_MESHES);
    VN_Mesh *mesh = meshOf(*node);
    // Tags are 0 for unselected nodes, and for meshes until addTaggedPoints fills them in. Several
    // nodes may be processed at the same time, so nothing called from here may change data that
    // nodes share.
    return {node, node->selected, looks.value, node->selected && !mesh ? vn_hashOfTags(*node) : 0,
            mesh ? vn_meshState(mesh) : 0};
}

// Large meshes are searched in parallel.
static void addTaggedPoints(vn_ShownNode *seen)
{
    // The same condition as in vn_hashOfTags, with the selection added. If it fails, the tags stay
    // 0 and the list of points stays as it was.
    VN_Mesh *mesh = seen->selected && (VN_shwTag || VN_shwPnt) ? meshOf(*seen->node) : nullptr;
    if (!mesh)
        return;
    // The list is kept beside its hash, because the hash tells that the tagged points have changed
    // but not which ones.
    seen->taggedPoints = vn_meshTaggedVertices(mesh);
    seen->tags = sumOf(seen->taggedPoints);
}

// ---- All

static void addShowFlags(Hash &sum)
{
    // These flags apply to all views and nodes, so they go into the common value and not into that
    // of each node.
    sum.add(VN_shwDircns, VN_shwCZone, VN_shwPnt, VN_shwLin, VN_shwCnt, VN_shwNul, VN_shwNrm, VN_shwTag,
            VN_shwLnk, VN_shwCon, VN_shwLat, VN_shwPol, VN_shwEdg, VN_shwSrf, VN_shwSke, VN_shwCtl, VN_shwAer,
            VN_shwPntUns, VN_shwLinUns, VN_shwTagUns, VN_shwConUns, VN_shwTxt, VN_shwSup, VN_shwPrj,
            VN_shwInfl, VN_shwAss, VN_glbManip.target, VN_active);
    sum.add(VN_patchDelPoint, VN_patchDirection, VN_patchRow, VN_patchRow2, VN_patchRow3);
}

// Adds the user's colours, which shaded views don't take from the colour map when they are shown.
static void addColours(Hash &sum)
{
    sum.add(VN_GPROPS.wireBg, VN_colorGet);
}

// Adds the settings that change the colours of all surfaces.
static void addAtmosphere(Hash &sum)
{
    const VN_RenControl &control = VN_defaultControl;
    const VN_Fog &fog = control.fog;
    sum.add(control.ambiencr, control.ambiencg, control.ambiencb);
    sum.add(fog.fogactiv, fog.fostrt, fog.fostop, fog.fored, fog.fogreen, fog.foblue);
}

// Returns whether the view depends on the current frame. Curves and keys have a mark there. Ghosts, mattes, pictures
// behind the scene and video textures change with the frame.
static bool showsFrame(const __VN_Grafport &view)
{
    // The three plain modes are listed, so a new display mode counts as dependent on the frame
    // until it is added here. At worst, it is then drawn more often than needed.
    const bool isPlain = view.displayType == VN_DISPLAY_WIRE || view.displayType == VN_DISPLAY_SHADE ||
                         view.displayType == VN_DISPLAY_DEPTH;
    // The comparison relies on the order of the view types: all those after perspective count as
    // dependent on the frame.
    return view.camera->viewType > VN_VIEW_PERSPECTIVE || !isPlain || vn_isOverPicture(view) ||
           view.camera->pictureFit || (view.gprops && view.gprops->texture.video);
}

// Adds the boxes of a schematic, with their names and links.
static void addSchematic(Hash &sum)
{
    const VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    // Has to come before the loop, so that the positions read there are up to date.
    vn_schematicUpdate();
    sum.add(dict->changes, VN_glbSchem.growsRight, VN_glbSchem.dispFlags, VN_glbSchem.relDisplay,
            VN_glbSchem.parallelLinks, VN_glbSchem.prefixOption);
    for (const VN_ElemList &chapter : std::span(dict->chapters, size_t(dict->nbChapters)))
        for (const __VN_Elem *elem : std::span(chapter.elems, size_t(chapter.nbElems))) {
            // Empty places in the chapter are skipped, and so are elements without a list node,
            // since the name is read from it.
            if (!elem || !elem->listNode)
                continue;
            sum.add(elem->schemX, elem->schemY, elem->schemHidden, elem->schemFlags, elem->shared);
            sum.addText(elem->listNode->fullName);
        }
}

// Adds the f-curves of the curve editor, and the named selections that it lists.
static void addCurves(Hash &sum)
{
    for (const __VN_GrafNode *node : vn_nodes(VN_scngl)) {
        // addNode leaves the selection out, so it is added here. For curves, it is part of the
        // view's value.
        sum.add(node->selected);
        addNode(sum, *node, /*withLooks=*/false);
    }
    // The named selections come from the current scene and not from the list of curves, and they
    // count only with their names.
    sum.add(VN_showFcvGrps);
    const VN_GrafList *scene = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(scene))
        if (node->type == VN_GRAF_SELECTION && node->data)
            sum.addText(vn_selectionOf(node)->name);
}

// Returns whether an edit may be visible in the view although the present frame looks as before.
static bool showsOtherFrames(const __VN_Grafport &view)
{
    const int kind = view.camera->viewType;
    return kind == VN_VIEW_FCURVES || kind == VN_VIEW_DOPESHEET || kind == VN_VIEW_SPREADSHEET ||
           view.displayType == VN_DISPLAY_GHOST;
}

static vn_ShownView shownView(const __VN_Grafport &view)
{
    Hash looks;
    if (view.camera->viewType == VN_VIEW_SCHEMATIC)
        addSchematic(looks);
    if (view.camera->viewType == VN_VIEW_FCURVES)
        addCurves(looks);
    // The number of edits replaces a search through all frames, so every edit changes the value of
    // such a view, even one that it doesn't show.
    if (showsOtherFrames(view))
        looks.add(vn_nbEdits());
    if (showsFrame(view))
        looks.add(VN_frameCurrent);
    // The addresses are added as well as the contents, so that changing to another camera with
    // equal settings counts too.
    looks.add(view.displayType, view.camera, view.viewport, view.grafList);
    addCamera(looks, *view.camera);
    if (view.grid)
        looks.add(*view.grid);
    return {&view, looks.value};
}

// Reads the whole state anew at each call and keeps nothing between calls. The views come first,
// since whether one of them is shaded decides what is added for the scene and its nodes.
vn_ShownState vn_shownState()
{
    vn_ShownState seen;
    Hash sum;
    bool anyShaded = false;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);) {
        seen.views.push_back(shownView(*view));
        anyShaded |= vn_isShaded(view);
    }
    addShowFlags(sum);
    addColours(sum);
    if (anyShaded)
        addAtmosphere(sum);

    const VN_GrafList *scene = vn_currentGrafList();
    // All places are made before the parallel part, so the vector doesn't grow there and each
    // piece writes only to places of its own.
    for (__VN_GrafNode *node : vn_nodes(scene))
        seen.nodes.push_back({node, /*selected=*/0, /*looks=*/0, /*tags=*/0});
    if (scene && anyShaded)
        addMaterials(sum, scene->materials);
    // Taken when everything common was added; anything added to the sum after this line would be
    // lost.
    seen.rest = sum.value;
    constexpr int64_t PIECE = 512;
    VN_parallelFor(int64_t(seen.nodes.size()), PIECE, [&](int64_t first, int64_t last) {
        // last is exclusive: from 512 to 1024, the piece covers the 512 nodes with the numbers 512
        // to 1023.
        for (vn_ShownNode &each : std::span(seen.nodes).subspan(size_t(first), size_t(last - first)))
            each = shownNode(each.node, anyShaded);
    });
    // Runs mesh by mesh, since the search within a large mesh is itself parallel. It has to follow
    // the loop above, which replaces each entry as a whole and would drop the tagged points.
    std::ranges::for_each(seen.nodes, [](vn_ShownNode &each) { addTaggedPoints(&each); });
    return seen;
}
