#pragma once

#include <utility>
#include <vector>

#include "core/database/saved_state.h"
#include "core/model/history/relations.h"

namespace history
{

vn_AnimatedValues animatedValues(); // the present ones

// Values that the user has given animated objects without setting a key: places, colours and so on. They last until
// another frame is shown. Undo and redo evaluate the scene too, and must not lose them
class HandValues
{
    struct HandValue {
        RelationEnd owner;
        int relation, type; // of the value's curve
        float value;        // in the unit of the curve
    };

  public:
    // Also takes keyed values that constraints or expressions may have changed, but none that is the same in `former`
    explicit HandValues(vn_AnimatedValues former = {});

    // While an object of this class lives, evaluations keep these values in place of the curves'.
    class Override
    {
      public:
        explicit Override(const HandValues &values);
        ~Override();
        Override(const Override &) = delete;

        // To be called after an evaluation. Releases values that didn't stay, because something computes them from the
        // value of the curve. Returns true if there were any: then the scene has to be evaluated once more
        bool releaseMoved();

      private:
        std::vector<std::pair<fcurve *, const HandValue *>> curves;
    };

  private:
    std::vector<HandValue> values;
    int frame;
};

} // namespace history
