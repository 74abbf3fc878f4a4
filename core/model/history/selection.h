#pragma once

#include <optional>
#include <stdint.h>
#include <vector>

#include "core/model/history/state.h"

enum VN_SelectState : int32_t;

namespace history
{

// The selection in the current scene. It refers to objects and not to nodes, since objects get new nodes when undo
// brings them back
class Selection
{
  public:
    Selection();
    void restore() const; // skips objects that aren't in the scene

  private:
    struct SelectedObject {
        Object object;
        VN_SelectState state;
    };
    std::vector<SelectedObject> objects;
    std::optional<Object> last;
    int32_t isMultiple;
};

} // namespace history
