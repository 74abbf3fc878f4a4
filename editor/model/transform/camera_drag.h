#pragma once

#include <optional>

#include "editor/model/transform/step.h"

struct __VN_GrafNode;
struct VN_Camera;

// The camera of a view follows the mouse. While this lives the views show it coarsely; the end draws them anew.
class CameraDrag
{
  public:
    explicit CameraDrag(__VN_Grafport *view);
    ~CameraDrag();

    void keep();               // before each change: the first one is kept for undo
    void show(VN_Vector way);  // after it; what follows the camera goes that way
    void shift(VN_Vector way); // it and its interest, with both of the above

    __VN_Grafport *const view;
    VN_Camera *const camera;

  private:
    void refresh(int flags) const;

    std::optional<Dragging> dragging; // ends before the last drawing
    __VN_GrafNode *const node;        // null: a view's own camera, of which no other view knows
    const bool constrains;
    bool moved = false;
};
