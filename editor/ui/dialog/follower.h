#pragma once

#include "editor/ui/dialog.h"

// While it lives, changed(dialog) is called after each drawing of the dialog, and when the user changes an item that is
// followed; sliders call it at each step. When it ends, the dialog no longer shows the animation of an object.
class vn_DialogFollower
{
  public:
    vn_DialogFollower(__VN_Dialog *dialog, VN_DialogFunc changed);
    vn_DialogFollower(const vn_DialogFollower &) = delete;
    ~vn_DialogFollower();

    void follow(int item);
    void showAnimation(void *source, VN_DialogSource kind); // shows this object's animated values; null: none

  private:
    __VN_Dialog *dialog;
    VN_DialogFunc changed;
};
