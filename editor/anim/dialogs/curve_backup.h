#pragma once

#include <vector>

#include "core/anim/fcurve.h"

struct __VN_Dialog;

// Backup of a curve for dialogs that edit it immediately. Cancel restores the curve.
class vn_CurveBackup
{
  public:
    explicit vn_CurveBackup(fcurve *fcv);
    void restore() const;
    bool isEdited() const;

  private:
    fcurve *fcv;
    std::vector<VN_Fcvkey> keys;
};

// Highlights a key in the views. key: from 0; ignored if there is no such key
void vn_highlightKey(fcurve *fcv, int key, bool on);

// When a dialog is opened for the first time, moves it to the middle of the upper half of the screen, as the curves are
// mostly below. *placed: false at the start of the program
void vn_placeAboveCurves(__VN_Dialog *dialog, bool *placed);
