#pragma once

#include "editor/ui/dialog.h"

// For as long as it lives, changed(dialog) is called after each drawing of the dialog, and when the user changes one of the
// items that are followed: sliders tell each step. Then the dialog also shows nobody's animation any more.
class vn_DialogFollower
{
  public:
    vn_DialogFollower(__VN_Dialog *dialog, VN_DialogFunc changed);
    vn_DialogFollower(const vn_DialogFollower &) = delete;
    ~vn_DialogFollower();

    void follow(int item);
    void showAnimation(void *source, VN_DialogSource kind); // of that object; null of none

  private:
    __VN_Dialog *dialog;
    VN_DialogFunc changed;
};
