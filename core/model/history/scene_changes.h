#pragma once

#include <memory>
#include <optional>
#include <stddef.h>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/elementfile/model_record.h"
#include "core/database/kept_frames.h"
#include "core/deform/metaball/grouping.h"
#include "core/model/history/kept_curves.h"
#include "core/model/history/kept_formulas.h"
#include "core/model/history/loose_animations.h"
#include "core/model/history/relations.h"
#include "core/model/history/state.h"
#include "core/system/vector.h"

// Undo compares the scene before and after each command, to find all changes that no function has saved. It compares
// what scene files would store of relations, models' records, f-curves and their switches, animation without a
// hierarchy, goals of held chains, expressions, effects, groups of metaballs, the device setup and the frame range.
// Whatever differs after the command goes into its step. history.h tells what commands still have to save.

namespace history
{

// The frame range and rate of playing. Another rate changes the times of keys, so undo restores rate and frames
// together
struct PlayTimes : vn_PlayTimes {
    int evaluates = vn_evaluationIsEnabled();
    void apply() const;

    // Compares what scene files store. The present frame doesn't count
    bool playsAs(const PlayTimes &other) const
    {
        return rate == other.rate && first == other.first && last == other.last && step == other.step &&
               pause == other.pause;
    }
};

class SceneChanges
{
  public:
    void restore(bool redo, Changes &changes); // after all other states of the step
    bool isIdle() const; // true: all changes follow from others, and would come back with those
    size_t bytes() const;

    struct ElementState {
        std::shared_ptr<const Relations> relations;    // null: no relations
        std::shared_ptr<const vn_ModelRecord> record;  // null: the element has no record, or doesn't exist
        std::shared_ptr<const KeptCurves> curves;      // null: no curves
        std::string effect;                            // settings of the effect that it is an icon of
        std::shared_ptr<const vn_MetaGrouping> groups; // of a system of metaballs; null: another kind
        bool isEmpty() const { return !relations && !record && !curves; }
    };
    struct Change {
        RelationEnd owner;
        ElementState before, after;
        bool relationsDiffer, curvesDiffer, settingsDiffer; // settings: the effect or the groups
        vn_FieldSet fields;             // fields of the record that differ
        vn_FieldSet fromTime = 0;       // those of `fields` that only the time has changed
        bool wasAdded = false, wasDeleted = false;

        // Elements without relations, record and curves are saved by the functions that delete them.
        bool isByCommand() const
        {
            const bool isKnown = !before.isEmpty() || !after.isEmpty();
            return isKnown && (relationsDiffer || curvesDiffer || settingsDiffer || (fields & ~fromTime));
        }
    };

    // The goal of an effector; empty: the user had set none, or the chain didn't exist
    struct Goal {
        RelationEnd end;
        std::optional<VN_Vector> before, after;
    };

  private:
    friend std::unique_ptr<SceneChanges> findSceneChanges();
    using Formulas = std::shared_ptr<const KeptFormulas>;      // null: no expressions
    using Animations = std::shared_ptr<const LooseAnimations>; // null: no such files
    using Devices = std::shared_ptr<const _vn_Chns>;           // null: no dialog has made a setup yet

    std::vector<Change> changes;
    std::vector<Goal> goals;
    std::optional<std::pair<Formulas, Formulas>> formulas; // before and after
    std::optional<std::pair<Animations, Animations>> animations;
    std::optional<std::pair<PlayTimes, PlayTimes>> times;
    std::optional<std::pair<Devices, Devices>> devices;
};

bool isOfEffect(const __VN_Elem *elem); // true: a custom effect may change the element from frame to frame

void watchScene();                                // before a command
std::unique_ptr<SceneChanges> findSceneChanges(); // after the command; null: nothing has changed
void stopWatching();                              // ends the watch without looking for changes
void forgetScene();                               // the scene was deleted

} // namespace history
