#pragma once

#include "core/kinematics/inverse_kinematics.h"

struct __VN_Grafport;
struct VN_GpropsGbl;
struct VN_Vector;

// What the mouse or the numbers of a dialog ask for in one pass of a transformation. A command that transforms
// something while buttons are held looks like this:
//
//     Dragging dragging(view);
//     HeldButtons held = vn_heldButtons();
//     do {
//         int isAccepted = 1;
//         const int absolute = vn_scaleStep(group, held, &factors, &isAccepted);
//         if (!isAccepted)
//             return; // cancelled in the dialog
//         ... transform by it, draw
//     } while ((held = vn_heldButtons()).any());
//
// The buttons are read once a pass, so the pointer's motion before the release still counts.

struct HeldButtons {
    bool left, middle, right;
    bool any() const { return left || middle || right; }
};

HeldButtons vn_heldButtons(); // of the mouse or the tablet
HeldButtons vn_dragButtons(); // for the start of a drag: includes a button that has been released already

// While this object lives, views leave out expensive details and solvers use their fast methods. The ends of moved
// chains keep their new places afterwards. Calls VN_initTransform.
class Dragging
{
  public:
    explicit Dragging(__VN_Grafport *view);
    ~Dragging();
    Dragging(const Dragging &) = delete;
    Dragging &operator=(const Dragging &) = delete;

  private:
    VN_GpropsGbl *shared;
    int optimize = 0, interactive;
    const vn_GoalsFollowEdit goals;
};

// The screen directions that a drag follows, depending on the buttons that started it
enum : int { DRAG_ACROSS = 1, DRAG_UP = 2, DRAG_FREELY = DRAG_ACROSS | DRAG_UP };

// Give the values of one pass. Return 1 if these are absolute, from the dialog. *isAccepted: set to 0 if the dialog is
// cancelled, otherwise left as it is.
int vn_scaleStep(int group, HeldButtons held, VN_Vector *factors, int *isAccepted);
int vn_rotationStep(int group, HeldButtons held, VN_Vector *angles, int *isAccepted);
int vn_translationStep(int group, HeldButtons held, int directions, VN_Vector *delta, int *isAccepted);
int vn_dragDirections(HeldButtons held);
VN_Vector vn_dragStep(int directions); // follows the pointer, whatever input the user has chosen

// Combine a value with a number typed into the panel. op: '+', '-', '*', '/'; any other op sets the number. Angles are
// in radians, but numbers to add or subtract are in degrees.
VN_Vector vn_scaledByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);
VN_Vector vn_turnedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);
VN_Vector vn_movedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);

// Snaps translations to steps of the view's grid. The remainder of a pass is added to the next one.
class GridSnap
{
  public:
    GridSnap(const __VN_Grafport *view, int inputKind); // only drags snap
    VN_Vector operator()(VN_Vector delta);

  private:
    float step[3] = {}; // 0: doesn't snap
    float rest[3] = {};
};

// If the view is a schematic, drags its boxes, or opens or closes them on a double click, and returns true.
bool vn_transformInSchematic(__VN_Grafport *view, bool drags);
