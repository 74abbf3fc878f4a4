#pragma once

#include <optional>
#include <stdint.h>
#include <vector>

#include "core/model/history/state.h"

enum VN_SelectState : int32_t;

namespace history
{

// What is selected in the current scene. It holds objects, not their nodes: those go and come back as others
class Selection
{
  public:
    Selection();
    void restore() const; // without what isn't there

  private:
    struct Part {
        Object object;
        VN_SelectState state;
    };
    std::vector<Part> parts;
    std::optional<Object> last;
    int32_t isMultiple;
};

} // namespace history
