#pragma once

#include <optional>

#include "editor/model/transform/step.h"

struct __VN_GrafNode;
struct VN_Camera;

// Moves the camera of a view with the mouse. While this object lives, views are drawn coarsely; its end redraws them
// fully.
class CameraDrag
{
  public:
    explicit CameraDrag(__VN_Grafport *view);
    ~CameraDrag();

    void show(VN_Vector offset);  // call it after a change; objects that follow the camera move by `offset`
    void shift(VN_Vector offset); // moves camera and interest and calls show()

    __VN_Grafport *const view;
    VN_Camera *const camera;

  private:
    void refresh(int flags) const;

    std::optional<Dragging> dragging; // ends before the final redraw
    __VN_GrafNode *const node;        // null: a view's own camera, which no other view shows
    const bool constrains;
    bool moved = false, leftPlace = false; // leftPlace: not only rolled
};
