#pragma once

#include <functional>
#include <vector>

#include "core/anim/fcurve.h"

struct __VN_Grafport;
struct VN_Event;

// What the commands of the editor share: which curves they mean, the key under the pointer, and what is to be done before
// and after a curve is changed:
//
//     vn_saveCurve(fcv);
//     ... change its keys
//     vn_keysChanged(fcv);
//     vn_showCurves();

std::vector<fcurve *> vn_editedCurves();   // all of the editor, in its order
std::vector<fcurve *> vn_selectedCurves(); // those of them that are selected
std::vector<fcurve *>
vn_curvesToChange(); // selected ones, for a command: if there are none, the user is told

void vn_saveCurve(fcurve *fcv);                                         // for an undo, before a change
void vn_saveCurves(const std::vector<fcurve *> &curves);                // of all in one step
void vn_eachSelectedCurve(const std::function<void(fcurve *)> &change); // what it saves is one step
void vn_keysChanged(fcurve *fcv); // brings them into order, with new slopes
bool vn_replaceKeys(
    fcurve *fcv,
    const std::vector<VN_Fcvkey> &keys); // other ones in order; false: no memory, nothing changed
void vn_showCurves(); // in all views that show keys; after a change the scene follows them, too

// ---- Under the pointer

enum class vn_KeyPart { KEY, IN_HANDLE, OUT_HANDLE };

struct vn_PickedKey {
    fcurve *curve = nullptr; // null: nothing was hit
    int key = 0;             // from 0
    vn_KeyPart part = vn_KeyPart::KEY;
    explicit operator bool() const { return curve != nullptr; }
};

bool vn_isCurveView(const VN_Event *event); // it is a press in one

// As a squared distance in pixels. What takes keys away is more exact than what drags them
enum class vn_Reach { NEAR = 50, AROUND = 900 };
vn_PickedKey vn_pickKey(const VN_Event *event, vn_Reach reach); // the nearest one of the selected curves

// The frame, as x, and the value at a pixel; onGrid: at the view's steps, where they are on. False: there is none
bool vn_curvePlace(__VN_Grafport *view, int x, int y, bool onGrid, VN_Vector *place);

// Where the pointer goes from a press on, while a button is held: each new place
class vn_PointerPath
{
  public:
    explicit vn_PointerPath(const VN_Event *press);
    bool next(int *x, int *y); // false: released

  private:
    int lastX, lastY;
};
