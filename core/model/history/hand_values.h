#pragma once

#include <vector>

#include "core/model/history/relations.h"

namespace history
{

// What the user has given animated objects without a key: places, colours and the like, which last until another frame is
// shown. Undo and redo evaluate the scene, too, and have to leave it there
class HandValues
{
  public:
    HandValues(); // those of the current scene

    // What the scene has now gives way to them, as long as this lives.
    class Held
    {
      public:
        explicit Held(const HandValues &values);
        ~Held();
        Held(const Held &) = delete;

      private:
        std::vector<fcurve *> curves;
    };

  private:
    struct One {
        End owner;
        int relation, type; // of the curve
        float value;        // as the curve would give it
    };
    void addThoseOf(const __VN_Elem *owner, int chapter);

    std::vector<One> values;
    int frame;
};

} // namespace history
