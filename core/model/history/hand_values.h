#pragma once

#include <utility>
#include <vector>

#include "core/model/history/relations.h"

namespace history
{

// What the user has given animated objects without a key: places, colours and the like, which last until another frame is
// shown. Undo and redo evaluate the scene, too, and have to leave it there
class HandValues
{
    struct One {
        End owner;
        int relation, type; // of the curve
        float value;        // as the curve would give it
    };

  public:
    HandValues(); // those of the current scene, and what constraints and formulas may have made of keyed ones

    void keepThoseInDopeZone();

    // What the scene has now gives way to them, as long as this lives.
    class Held
    {
      public:
        explicit Held(const HandValues &values);
        ~Held();
        Held(const Held &) = delete;

        // After an evaluation: a value that didn't stay is made by something that starts from what the curve says. True:
        // there were some, and the scene has to be evaluated once more
        bool releaseMoved();

      private:
        std::vector<std::pair<fcurve *, const One *>> curves;
    };

  private:
    void addThoseOf(const __VN_Elem *owner, int chapter);

    std::vector<One> values;
    int frame;
};

} // namespace history
