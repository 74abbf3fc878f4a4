#pragma once

struct __VN_Grafport;
struct VN_GpropsGbl;
struct VN_Vector;

// What the mouse, or the numbers of a dialog, ask for in one pass of a transformation. A command that transforms something
// while buttons are held goes like this:
//
//     Dragging dragging(view);
//     HeldButtons held = vn_heldButtons();
//     do {
//         int goOn = 1;
//         const int absolute = vn_scaleStep(group, held, &factors, &goOn);
//         if (!goOn)
//             return; // given up in the dialog
//         ... transform by it, draw
//     } while ((held = vn_heldButtons()).any());
//
// The buttons are asked once a pass, so what the pointer did before the release still counts.

struct HeldButtons {
    bool left, middle, right;
    bool any() const { return left || middle || right; }
};

HeldButtons vn_heldButtons(); // of the mouse or the tablet
HeldButtons vn_dragButtons(); // to begin with: one that is up again already has dragged, too

// While it lives views leave out what costs most, and solvers take their fast ways. Begins with VN_initTransform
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
};

// The screen directions that a drag follows, by the buttons that began it
enum : int { DRAG_ACROSS = 1, DRAG_UP = 2, DRAG_FREELY = DRAG_ACROSS | DRAG_UP };

// 1: absolute values, from the dialog. *goOn: written there alone, 0 it was cancelled
int vn_scaleStep(int group, HeldButtons held, VN_Vector *factors, int *goOn);
int vn_rotationStep(int group, HeldButtons held, VN_Vector *angles, int *goOn);
int vn_translationStep(int group, HeldButtons held, int directions, VN_Vector *delta, int *goOn);
int vn_dragDirections(HeldButtons held);

// What a number typed into the panel makes of a value. op: '+', '-', '*', '/'; any other sets it. Turns are radians, but
// degrees are added
VN_Vector vn_scaledByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);
VN_Vector vn_turnedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);
VN_Vector vn_movedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op);

// Steps of the view's grid, kept up over the passes: what is left of one goes into the next
class GridSnap
{
  public:
    explicit GridSnap(const __VN_Grafport *view);
    VN_Vector operator()(VN_Vector delta);

  private:
    float step[3] = {}; // 0: free
    float rest[3] = {};
};

// In the schematic boxes are dragged, and a double click opens or closes them. True: the view is one, and that is done
bool vn_transformInSchematic(__VN_Grafport *view, bool drags);
