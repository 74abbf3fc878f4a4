/*
 * Transfers the motion of an instance, and of the parts below its master, to a copy. read() picks
 * the parts whose motion their keys don't fully describe, plays the film and records size, angles
 * and position of each at every frame in `tracks`. animate() then walks the copy and the master
 * side by side: a part with a track gets keys made from it, another part has its own animation
 * copied. So read() has to succeed before animate() runs, and the models have to stay alive in
 * between, because their pointers are the keys of `tracks`.
 */
#include "editor/model/duplicate/master_motion.h"

#include <cmath>
#include <unordered_set>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot_run.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/duplicate.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

static constexpr float DEGREES_PER_RADIAN = float(180 / M_PI);

// Returns whether anything but keys relative to its father drives the model, such as a formula. alsoByPath: paths
// count, too. An instance's copy stands where the instance does, so a path drives it as before.
static bool isDrivenBesidesKeys(__VN_Model *model, bool alsoByPath)
{
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem || elem->forward.nbGroups <= VN_RELGR_TRANSFO)
        return false;
    for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_TRANSFO])) {
        const bool isKeyed = relation.chapter == chapters::animation;
        const bool isPath = relation.id == VN_REL_MODEL_PATH;
        // A path counts only on request, keys count only for an effector, and anything else counts
        // unless it is the link to the parent.
        if (isPath ? alsoByPath : isKeyed ? vn_modelIsEffector(model) : relation.id != VN_REL_PARENT_LINK)
            return true;
    }
    return false;
}

// Returns the parts whose motion has to be read frame by frame: of the instance and all descendants of its master.
static std::vector<__VN_Model *> partsToRead(__VN_Model *instance, __VN_Model *master)
{
    std::vector<__VN_Model *> toRead, others;
    (isDrivenBesidesKeys(instance, /*alsoByPath=*/false) ? toRead : others).push_back(instance);
    // The walk starts behind the master itself, whose place is taken by the instance.
    for (__VN_Model *part = VN_modelNextSon(master, master); part; part = VN_modelNextSon(master, part))
        (isDrivenBesidesKeys(part, /*alsoByPath=*/true) ? toRead : others).push_back(part);
    if (toRead.empty())
        return toRead;

    // The goal of an effector rotates the joints of its chain, also those with keys. The joints' angles describe the
    // whole motion.
    std::unordered_set<const __VN_Model *> chains;
    for (__VN_Model *part : toRead)
        if (vn_modelIsSkeletonPart(part) && !vn_modelIsChainRoot(part))
            chains.insert(VN_skeChainRoot(part));
    for (__VN_Model *part : others) {
        const __VN_Elem *elem = vn_elementOf(part);
        // A joint is read if its chain is driven or if it has no rotation curve that could be
        // copied. Of the other parts, only effectors are added.
        if (part->type == VN_MODELTYPE_JOINT
                ? chains.contains(VN_skeChainRoot(part)) ||
                      !vn_firstCurve(vn_currentDict(), elem, VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION)
                : vn_modelIsEffector(part))
            toRead.push_back(part);
    }
    return toRead;
}

// Returns false if the run is stopped. The new tracks are merged only at the end, so `tracks` is
// then unchanged. Parts recorded by an earlier call aren't read again.
bool vn_MasterMotion::read(const std::vector<__VN_Model *> &instances)
{
    std::unordered_map<__VN_Model *, Track> read;
    for (__VN_Model *instance : instances)
        if (__VN_Model *master = VN_modelMasterFromInstance(instance))
            for (__VN_Model *part : partsToRead(instance, master))
                if (!tracks.contains(part))
                    read[part] = {};
    if (read.empty())
        return true;

    std::vector<const __VN_Elem *> elems;
    for (const auto &[part, track] : read)
        if (const __VN_Elem *elem = vn_elementOf(part))
            elems.push_back(elem);
    const vn_FilmFrames film = vn_framesOf(elems);
    for (auto &[part, track] : read)
        track.first = film.first;
    VN_PlotRun run(VN_PLOT_NONE, "Expanding... Please wait");
    for (int frame = film.first; frame <= film.last; ++frame) {
        if (!run.evaluate(float(frame), float(film.first), float(film.last)))
            return false;
        for (auto &[part, track] : read) {
            VN_Vector turn = part->vrot * DEGREES_PER_RADIAN;
            // After 170 degrees, a reading of -170 gives round(-340 / 360) = -1 and is stored as
            // 190, a turn of 20 instead of -340.
            for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z})
                // Keeps the angles of successive frames within half a turn, so that interpolation doesn't spin the
                // part.
                if (!track.turns.empty())
                    turn.*axis -= 360 * std::round((turn.*axis - track.turns.back().*axis) / 360);
            track.scalings.push_back(part->scal);
            track.turns.push_back(turn);
            track.positions.push_back(part->trans);
        }
    }
    tracks.merge(read);
    return true;
}

static void setKeys(__VN_Model *model, int firstType, int first, const std::vector<VN_Vector> &values)
{
    __VN_Elem *elem = vn_elementOf(model);
    for (int i = 0; i < 3 && elem && !values.empty(); ++i) {
        const auto value = [&](int frame) { return (&values[size_t(frame - first)].x)[i]; };
        const int last = first + int(values.size()) - 1;
        // Looks for the first frame that differs from the start. An axis that never changes gets
        // no curve. The test is repeated below because the loop also ends at the last frame, which
        // may be the only different one.
        int frame = first;
        while (frame < last && std::fabs(value(frame) - value(first)) < 1e-5f)
            ++frame;
        fcurve *curve = std::fabs(value(frame) - value(first)) < 1e-5f
                            ? nullptr
                            : VN_fcurveAllocate(firstType + i, model);
        // A curve that couldn't be added belongs to no element and is disposed of here.
        if (curve && VN_edFcvAdd(curve, elem, chapters::models, elem->index) < 0)
            VN_fcurveDispose(&curve);
        if (curve)
            vn_fcurveReplaceKeys(curve, vn_frameKeys(first, last, VN_KEY_FREE, VN_INTERP_LINEAR, value));
    }
}

void vn_MasterMotion::animate(__VN_Model *instance, __VN_Model *master, __VN_Model *copy)
{
    __VN_Model *part = instance;
    // Copy and master are walked in step, so their branches need the same structure and order.
    for (__VN_Model *model = copy; model && part; model = VN_modelNextSon(copy, model)) {
        const auto track = tracks.find(part);
        if (track == tracks.end()) {
            VN_modelTransfoAnimCopy(part, model, {});
        } else {
            const auto &[first, scalings, turns, positions] = track->second;
            setKeys(model, VN_FCV_MODEL_ROTATION_X, first, turns);
            setKeys(model, VN_FCV_MODEL_SCALING_X, first, scalings);
            if (!vn_modelIsSkeletonPart(model) || vn_modelIsChainRoot(model)) // keys of others would be goals
                setKeys(model, VN_FCV_MODEL_TRANSLATION_X, first, positions);
        }
        // From the instance the walk moves to the master's first descendant, as the parts hang
        // below the master.
        part = VN_modelNextSon(master, model == copy ? master : part);
    }
    // Only the instance's own track is dropped; those of the master's parts may serve its other
    // instances.
    tracks.erase(instance);
}
