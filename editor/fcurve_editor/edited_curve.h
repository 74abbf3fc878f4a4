#pragma once

#include <vector>

#include "core/anim/fcurve.h"

struct __VN_Grafport;
struct VN_Event;

// Functions shared by the commands of the f-curve editor. They return the curves to edit and the key under the pointer,
// and do what is needed before and after a change:
//
//     vn_curvesWillChange({fcv});
//     ... change its keys
//     vn_keysChanged(fcv);
//     vn_showCurves();

std::vector<fcurve *> vn_editedCurves();   // all curves in the editor, in its order
std::vector<fcurve *> vn_selectedCurves(); // the selected ones
// The selected ones, for a command; if there are none, the user is told
std::vector<fcurve *> vn_curvesToChange();

// Call this when the values of curves change: vn_showCurves() will then evaluate the scene.
void vn_curvesWillChange(const std::vector<fcurve *> &curves);
void vn_keysChanged(fcurve *fcv); // sorts the keys and computes their slopes
// False: out of memory, and nothing has changed
bool vn_replaceKeys(fcurve *fcv, const std::vector<VN_Fcvkey> &keys);
void vn_showCurves(); // redraws all views that show keys; after a change, also evaluates the scene

// ---- The pointer

enum class vn_KeyPart { KEY, IN_HANDLE, OUT_HANDLE };

struct vn_PickedKey {
    fcurve *curve = nullptr; // null: nothing was hit
    int key = 0;             // from 0
    vn_KeyPart part = vn_KeyPart::KEY;
    explicit operator bool() const { return curve != nullptr; }
};

bool vn_isCurveView(const VN_Event *event); // the event is a press in a view with curves

// Squared distance in pixels within which a key is hit. Deleting a key needs a closer click than moving it
enum class vn_PickRange { NEAR = 50, AROUND = 900 };
vn_PickedKey vn_pickKey(const VN_Event *event, vn_PickRange reach); // the nearest key of the selected curves

// Gets the frame, as x, and the value, as y, at a pixel. onGrid: on the grid of the view, if it is on. Returns false if
// there is no such place
bool vn_curveViewPosition(__VN_Grafport *view, int x, int y, bool onGrid, VN_Vector *position);

// Follows the pointer from a press until the buttons are released
class vn_PointerPath
{
  public:
    explicit vn_PointerPath(const VN_Event *press);
    bool next(int *x, int *y); // waits for the next place; false: released

  private:
    int lastX, lastY;
};
