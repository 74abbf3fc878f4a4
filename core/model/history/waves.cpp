// Undo for the placement and settings of waves. A deleted wave returns to the model that it deformed.

#include <string.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/deform/wave.h"
#include "core/deform/wave/wave_text.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/model/history/ties.h"
#include "core/model/model.h"
#include "core/model/transform.h"

using namespace history;

namespace
{

// Undo state for a wave that was made or deleted. Each exchange turns the one into the other, and
// the ownership of the wave changes with it: while isGone is set, this state holds the wave and
// frees it in its destructor; otherwise the wave belongs to the scene.
class WaveExistence : public State
{
  public:
    // With `deleted` set, the ties and the placement are recorded while the wave is still in the
    // scene, but isGone is already true. The caller must go on to remove the wave, since from now
    // on this state disposes of it.
    WaveExistence(__VN_GrafNode *node, bool deleted) : wave(vn_waveOf(node)), wasMade(!deleted)
    {
        if (deleted)
            prepare(node);
    }
    ~WaveExistence() override
    {
        if (!isGone)
            return;
        wave->isKept = 0;
        VN_waveDispose(&wave);
    }

    bool exchange(Changes &changes) override
    {
        changes.geometry = true;
        if (isGone) {
            putBack();
        } else if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), wave, VN_GRAF_WAVE)) {
            // The ties are collected from the node, so this must come before the node is deleted.
            // If the wave has no node in the list, nothing is removed and isGone stays false.
            prepare(node);
            VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
        }
        return true;
    }

    // wasMade is set once, so a state for a new wave names that wave even while its creation is
    // undone, and a state for a deletion gives null throughout.
    const void *newObject() const override { return wasMade ? wave : nullptr; }

  private:
    // Called before the wave is removed
    void prepare(__VN_GrafNode *node)
    {
        isGone = true;
        wave->isKept = 1;
        ties = std::make_unique<Ties>(node);
        if (wave->icon)
            VN_modelState(wave->icon, &scaling, &rotation, &translation);
    }

    // Restoring the relation connects the wave with its model. After that the icon's values are in the axes of the
    // model.
    void putBack()
    {
        isGone = false;
        wave->isKept = 0;
        vn_waveEnterScene(wave);
        ties->restore();
        ties = nullptr;
        if (wave->icon)
            VN_modelSetState(wave->icon, &scaling, &rotation, &translation);
        // The update starts at the root of the model's hierarchy, and only when the ties and the
        // icon's placement are back.
        if (wave->model)
            VN_modelUpdateDependency(VN_modelRoot(wave->model), nullptr);
    }

    wave_list_struct *wave;
    bool isGone = false, wasMade;
    VN_Vector scaling, rotation, translation;
    std::unique_ptr<Ties> ties; // while the wave is deleted
};

// The placement of a wave is that of its icon.
class WavePlacement : public State
{
  public:
    WavePlacement(const __VN_GrafNode *node) : object(node)
    {
        // This guard lasts to the end of the constructor, so the placement is read while it is in
        // force.
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        VN_modelState(iconOf(node), &scaling, &rotation, &translation);
    }

    static __VN_Model *iconOf(const __VN_GrafNode *node) { return VN_waveGetIconModel(vn_waveOf(node)); }

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        const VN_Vector saved[] = {scaling, rotation, translation};
        VN_Vector now[3];
        if (node && iconOf(node))
            VN_modelState(iconOf(node), &now[0], &now[1], &now[2]);
        // A missing node or icon counts as idle. These tests come first because `now` is filled
        // only if both exist. The comparison is by bytes, so 0.0 and -0.0 count as a change.
        return !node || !iconOf(node) || memcmp(now, saved, sizeof now) == 0;
    }

    bool exchange(Changes &changes) override
    {
        const __VN_GrafNode *node = object.node();
        __VN_Model *icon = node ? iconOf(node) : nullptr;
        if (!icon)
            return true;
        // The saved values are set aside first, because VN_modelState overwrites the members with
        // the current ones. Afterwards the state holds what it replaced, and the next exchange
        // leads back.
        const VN_Vector former[] = {scaling, rotation, translation};
        VN_modelState(icon, &scaling, &rotation, &translation);
        VN_modelSetState(icon, &former[0], &former[1], &former[2]);
        changes.placement = true;
        return true;
    }

  private:
    Object object;
    VN_Vector scaling, rotation, translation;
};

// The settings in the wave's dialog, and its profile
class WaveSettings : public State
{
  public:
    explicit WaveSettings(const __VN_GrafNode *node) : object(node), saved(vn_waveOf(node)) {}

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        return !node || Values(vn_waveOf(node)) == saved;
    }

    bool exchange(Changes &changes) override
    {
        const __VN_GrafNode *node = object.node();
        if (!node)
            return true;
        wave_list_struct *wave = vn_waveOf(node);
        // Takes the wave's current values into `saved` and hands out the earlier ones in one step,
        // before anything is written to the wave.
        const Values former = std::exchange(saved, Values(wave));
        static_cast<VN_WaveSettings &>(*wave) = former.settings;
        // The profile is a flat list of pairs: {0, 1, 5, 2} has size 4 and becomes the two points
        // (0, 1) and (5, 2).
        std::vector<VN_Fcoor2D> points(former.profile.size() / 2);
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = {former.profile[2 * i], former.profile[2 * i + 1]};
        vn_waveSetGraph(&wave->amplitude, points);
        // Set after the graph, so that the saved value stands whatever vn_waveSetGraph leaves
        // here.
        wave->amplitude.extrapolation = former.extrapolation;
        vn_waveTouch(wave);
        changes.geometry = true;
        return true;
    }

  private:
    struct Values {
        explicit Values(const wave_list_struct *wave)
            : settings(*wave), extrapolation(wave->amplitude.extrapolation)
        {
            // The numbers are copied, so later edits of the wave's graph don't reach the saved
            // state. Three points give six floats; a null array or a negative count gives an empty
            // profile.
            if (const VN_WaveGraph &graph = wave->amplitude; graph.points)
                profile.assign(graph.points, graph.points + 2 * std::max(graph.nbPoints, 0));
        }
        bool operator==(const Values &) const = default;

        VN_WaveSettings settings;
        int32_t extrapolation;
        std::vector<float> profile; // pairs of numbers
    };

    Object object;
    Values saved;
};

} // namespace

void vn_waveSaveHistory(__VN_GrafNode *node)
{
    // The type is tested before iconOf, which takes the node's data for a wave. Without an icon
    // neither state is saved, not even the settings.
    if (!records() || !node || node->type != VN_GRAF_WAVE || !WavePlacement::iconOf(node))
        return;
    save(std::make_unique<WavePlacement>(node));
    save(std::make_unique<WaveSettings>(node));
}

// True means that a state now holds the wave and will dispose of it, so the caller must only take
// it out of the scene. False means that nothing was recorded and the wave has no such keeper.
bool vn_waveSaveHistoryDelete(__VN_GrafNode *node)
{
    if (!records() || !node || node->type != VN_GRAF_WAVE || !node->data)
        return false;
    save(std::make_unique<WaveExistence>(node, /*deleted=*/true));
    return true;
}

// The node must already hold the wave, as nothing is tested here. The wave still belongs to the
// scene; the first exchange removes it and makes the state its owner.
void history::saveNewWave(__VN_GrafNode *node)
{
    saveFirst(std::make_unique<WaveExistence>(node, /*deleted=*/false));
}
