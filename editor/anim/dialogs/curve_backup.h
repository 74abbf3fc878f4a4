#pragma once

#include <vector>

#include "core/anim/fcurve.h"

struct __VN_Dialog;

// A curve as it was when a dialog opened that edits it at once. Cancel brings it back; OK makes one step for an undo of all
// that was done
class vn_CurveBackup
{
  public:
    explicit vn_CurveBackup(fcurve *fcv);
    void restore() const;
    void keepForUndo() const; // of nothing when nothing has changed

  private:
    fcurve *fcv;
    std::vector<VN_Fcvkey> keys;
};

// In the views; key from 0, one that isn't there is passed over
void vn_highlightKey(fcurve *fcv, int key, bool on);

// At its first opening the dialog comes into the middle of the upper half of the screen: the curves mostly lie below.
// *placed: false at the start of the program
void vn_placeAboveCurves(__VN_Dialog *dialog, bool *placed);
