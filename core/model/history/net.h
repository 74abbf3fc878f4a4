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

// A net below the savers: what a save would write of relations, of the models' own records, of f-curves and when they act, of
// animation that belongs to nobody, of where held chains end, of expressions, of effects, of metaballs' groups, of the device
// setup and of the scene's frames is kept before a command. What differs at its end goes into its step, whoever changed it. So
// savers are there for geometry, for objects that come and go, and for speed.

namespace history
{

// Another rate gives keys other times: so both come back together, with the frames that the user had then
struct PlayTimes : vn_PlayTimes {
    int evaluates = vn_getRefreshObj();
    void give() const;

    // As scenes have them. Which frame is shown is no change
    bool playsAs(const PlayTimes &other) const
    {
        return rate == other.rate && first == other.first && last == other.last && step == other.step &&
               pause == other.pause;
    }
};

class Net
{
  public:
    void restore(bool redo, Changes &changes); // after all else of the step
    bool isIdle()
        const; // only what follows others has moved: where something else has changed, it starts from there
    size_t bytes() const;

    struct Side {
        std::shared_ptr<const Relations> relations;    // null: none
        std::shared_ptr<const vn_ModelRecord> record;  // null: it has none, or it isn't there
        std::shared_ptr<const KeptCurves> curves;      // null: none
        std::string effect;                            // settings of the one that an icon stands for
        std::shared_ptr<const vn_MetaGrouping> groups; // of a system of metaballs; null: it is something else
        bool isEmpty() const { return !relations && !record && !curves; }
    };
    struct Change {
        End owner;
        Side before, after;
        bool isTied, isAnimated, isSet; // otherwise: by relations, curves, the effect or groups
        vn_FieldSet fields;             // of the record
        vn_FieldSet given = 0;          // of them, those that time alone has moved
        bool came = false, went = false;

        // What went and had nothing is told by who took it.
        bool isOwn() const
        {
            const bool isKnown = !before.isEmpty() || !after.isEmpty();
            return isKnown && (isTied || isAnimated || isSet || (fields & ~given));
        }
    };

    // Where the end of a held chain stays; nothing: it wasn't held, or it wasn't there
    struct Goal {
        End end;
        std::optional<VN_Vector> before, after;
    };

  private:
    friend std::unique_ptr<Net> haulNet();
    using Formulas = std::shared_ptr<const KeptFormulas>;      // null: none
    using Animations = std::shared_ptr<const LooseAnimations>; // likewise
    using Devices = std::shared_ptr<const _vn_Chns>;           // null: no dialog has made a setup yet

    std::vector<Change> changes;
    std::vector<Goal> goals;
    std::optional<std::pair<Formulas, Formulas>> formulas; // before and after
    std::optional<std::pair<Animations, Animations>> animations;
    std::optional<std::pair<PlayTimes, PlayTimes>> times;
    std::optional<std::pair<Devices, Devices>> devices;
};

bool isOfEffect(const __VN_Elem *elem); // a custom effect may change it from frame to frame

void castNet();                 // before a command
std::unique_ptr<Net> haulNet(); // after it; null: all is as it was
void liftNet();                 // nobody asks what the command changes
void dropNet();                 // the scene has gone

} // namespace history
