#pragma once

#include <utility>
#include <vector>

#include "core/anim/path/path_item.h"
#include "core/database/saved_state.h"
#include "core/model/history/relations.h"

namespace history
{

// Values that the user has given animated objects without setting a key: places, colours and so on. They last until
// another frame is shown. Undo and redo evaluate the scene too, and must not lose them.
//
// They are found by comparison with what the last evaluation gave. So after an evaluation, one of these has to be made
// before the user sets values; each command begins with one.
class HandValues
{
    struct HandValue {
        RelationEnd owner;
        int relation, type;      // of the value's curve
        float value, curveValue; // in the unit of the curve; what the curve gave at that time
    };
    struct HandPosition { // of an item that follows a path
        RelationEnd owner;
        VN_GrafType type; // of its node
        VN_Vector position;
        float curveValue; // percentage of the path
    };

  public:
    HandValues();

    // Only keeps values of parameters that are also in `former`. If such a value is the same, it is dropped later if
    // its curve has changed at this frame since then
    void keepOnly(const HandValues &former);

    bool isEmpty() const { return values.empty() && positions.empty(); }

    // Evaluates the scene at the current frame, and keeps the values if they belong to that frame
    void evaluate() const;

    // While an object of this class lives, evaluations keep these values in place of the curves'. A value is dropped if
    // its curve has got another one at this frame meanwhile.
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
        vn_AnimatedValues withoutHeld(vn_AnimatedValues all) const;

        std::vector<std::pair<fcurve *, const HandValue *>> curves;
        std::vector<std::pair<fcurve *, vn_HeldPosition>> positions;
    };

  private:
    std::vector<HandValue> values;
    std::vector<HandPosition> positions;
    int frame;
};

} // namespace history
