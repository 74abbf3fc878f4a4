// The command for particle animations. It asks for settings and models, makes a flock for each repetition, and keys
// when the particles are visible.

#include <algorithm>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/particle.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/present_frame.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/kinematics/particle.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

// ---- A particle, or a flock that is a single mesh

using Curves = std::vector<fcurve *>;

// Adds the curves of all attributes in the group. Relations from VN_REL_MOD_ANIMATION on lead to other elements.
static void addCurvesOf(Curves &curves, __VN_Elem *elem, int group)
{
    for (fcurve *each = elem ? VN_edFindRangeFcv(elem, group, /*first=*/0, VN_REL_MOD_ANIMATION - 1)
                             : nullptr;
         each; each = VN_edFindRangeNextFcv(elem, group, /*first=*/0, VN_REL_MOD_ANIMATION - 1))
        if (each->nbKeys > 0)
            curves.push_back(each);
}

// Returns all curves that animate the model.
static Curves curvesOf(const VN_ParticleStatus &setup, __VN_Model *model)
{
    Curves curves;
    if (__VN_Elem *shapes = VN_edGetElemFromShape(model, nullptr))
        for (const int relation : {VN_ATTR_SHAPE_INTERPOLATION, VN_ATTR_SHAPE_WEIGHTS})
            if (fcurve *each = VN_edFindFcv(shapes, VN_RELGR_PARAM, relation); each && each->nbKeys > 0)
                curves.push_back(each);
    addCurvesOf(curves, vn_elementOf(model), VN_RELGR_TRANSFO);
    for (int i = 0; setup.MaterialInterp && i < model->nbMtrl; ++i)
        addCurvesOf(curves, vn_elementOf(model->mtrl[i]), VN_RELGR_PARAM);
    return curves;
}

// Extends all curves by so many frames, after the last key of all or, with frames below 0, before the first one. The
// added keys repeat the value at the end of their curve, so all curves get the same length for cycles.
static void extend(const Curves &curves, int frames)
{
    const auto end = [=](const fcurve *curve) { return frames < 0 ? 0 : curve->nbKeys - 1; };
    const auto timeOf = [=](const fcurve *curve) { return curve->keys[end(curve)].time; };
    float time = curves.empty() ? 0 : timeOf(curves[0]);
    for (const fcurve *curve : curves)
        time = frames < 0 ? std::min(time, timeOf(curve)) : std::max(time, timeOf(curve));
    for (fcurve *curve : curves)
        if (VN_Fcvkey *key = VN_fkeyCopy(&curve->keys[end(curve)])) {
            key->time = time + float(frames) / VN_frameRate;
            VN_fcurveAddKey(curve, key);
        }
}

static void keyVisible(__VN_Model *model, int frame, bool visible)
{
    const TemporaryValue now(VN_frameCurrent, frame);
    VN_savekeyModel(model, VN_FCV_NODE_VISIBLE, float(visible), /*link=*/0);
}

// Keys the visibility and sets the cycles. shift: frames by which this repetition starts later than the first one
static void keyVisibilityAndCycles(const VN_ParticleStatus &setup, __VN_Model *model, int shift)
{
    const int start = setup.Start + shift, end = setup.Stop + shift;
    Curves curves = curvesOf(setup, model);
    if (setup.PreHide) {
        keyVisible(model, start - 1, false);
        extend(curves, /*frames=*/-1);
        keyVisible(model, start, true);
    }
    if (setup.Hide > 0) {
        if (!setup.PreHide)
            keyVisible(model, start, true);
        keyVisible(model, end, true);
        keyVisible(model, end + 1, false);
        keyVisible(model, end + setup.Hide, false);
        extend(curves, setup.Hide);
    }
    if (setup.Extrapolation)
        return;

    // All curves repeat together. A particle that is hidden before its first flight must stay hidden.
    if (setup.Hide > 0)
        if (fcurve *visible = VN_edFindFcv(vn_elementOf(model), VN_RELGR_PARAM, VN_ATTR_NODE_VISIBLE))
            curves.push_back(visible);
    for (fcurve *curve : curves) {
        curve->postExtrap = VN_EXTRAP_CYCLE;
        if (!setup.PreHide)
            curve->preExtrap = VN_EXTRAP_CYCLE;
    }
}

// ---- All repetitions

static __VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

static int verticesOf(const __VN_Model *model)
{
    return static_cast<const VN_Mesh *>(model->definition)->nbVertices;
}

// If particles start or end at vertices, their number is that of the source's vertices, or else of the destination's.
static void takeNumberFromVertices(VN_ParticleStatus &setup)
{
    if (setup.SourceVert) {
        setup.Number = verticesOf(setup.SourceModel);
        setup.DestVert = setup.DestVert && verticesOf(setup.DestModel) == setup.Number;
    } else if (setup.DestVert) {
        setup.Number = verticesOf(setup.DestModel);
    }
}

// Makes a flock for each repetition, until the user stops.
static std::vector<__VN_Model *> makeFlocks(VN_ParticleStatus &setup, bool &isHalted)
{
    std::vector<__VN_Model *> flocks;
    for (int i = 1; i <= setup.Repetition && !isHalted; ++i) {
        const vn_LongWork work(setup.Repetition > 1 ? ("Computing repetition " + std::to_string(i)).c_str()
                                                    : "Computing the flock");
        __VN_Model *flock = vn_particleCreateAnimation(&setup, i);
        if (!flock)
            break;
        flocks.push_back(flock);
        isHalted = i > 1 && i < setup.Repetition && vn_wasPressed(gl::RIGHTMOUSE);
    }
    return flocks;
}

// Puts several flocks into a group.
static __VN_Model *group(const std::vector<__VN_Model *> &flocks)
{
    if (flocks.size() == 1)
        return flocks[0];

    __VN_Model *root = VN_modelAllocate(VN_edModelGetNewName("null"));
    if (!root)
        return nullptr;
    VN_graflistAddData(vn_currentGrafList(), root, VN_GRAF_MODEL, VN_ADD_SELECTED);
    for (__VN_Model *flock : flocks)
        VN_modelCreateParent(nodeOf(root), nodeOf(flock), VN_SELECT_FATHER);
    return root;
}

__VN_Model *vn_particleMakeAll(VN_ParticleStatus *setup)
{
    takeNumberFromVertices(*setup);
    if (setup->Number <= 0 || setup->Repetition <= 0)
        return nullptr;

    const vn_LongWork work("Computing the flock");
    VN_statusDisplayMouse("", "", "Cancel");
    bool isHalted = false;
    const std::vector<__VN_Model *> flocks = makeFlocks(*setup, isHalted);
    __VN_Model *root = flocks.empty() ? nullptr : group(flocks);
    if (!root)
        return nullptr;

    for (size_t i = 0; i < flocks.size(); ++i) {
        const int shift = int(i) * setup->Offset;
        if (!setup->CreateMotionPaths)
            keyVisibilityAndCycles(*setup, flocks[i], shift);
        for (__VN_Model *particle = setup->CreateMotionPaths ? flocks[i]->son : nullptr; particle;
             particle = particle->brother)
            keyVisibilityAndCycles(*setup, particle, shift);
    }

    // Metaball particles belong to the system of their model, in order to blend with it.
    const __VN_Model *original = setup->ParticleModel;
    if (original->type == VN_MODELTYPE_METABALL)
        if (__VN_Model *system =
                VN_metaballGetParentSystem(static_cast<VN_Metaball *>(original->definition))) {
            __VN_GrafNode *father = nodeOf(system);
            vn_modelJoinInPlace(father, nodeOf(root));
            father->selected = VN_SELECTED_NODE;
            VN_selectGrafnode(vn_currentGrafList(), father, VN_WHOLE_BRANCH);
        }

    vn_evaluatePresentFrame();
    const bool isStraight = setup->Gravity != 0 && setup->Shapes == 2;
    VN_displayStatusMessage(isStraight ? "Done. To see gravity, type more than 2 as \"Shapes\"." : "Done.");
    if (isHalted)
        VN_statusDisplayMessage("Computation halted!", VN_SEVERITY_WARNING);
    return root;
}

void VN_particleAnimation()
{
    const int formerUseCount = vn_particleStatus.UseCount;
    const bool isMade = vn_dialogParticle(&vn_particleStatus) > 0 &&
                        vn_particleGetMeshes(&vn_particleStatus) > 0 &&
                        vn_particleMakeAll(&vn_particleStatus);
    if (!isMade)
        vn_particleStatus.UseCount = formerUseCount; // settings that weren't used aren't saved with the scene
}
