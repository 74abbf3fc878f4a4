#pragma once

#include <functional>

struct __VN_Dialog;
struct __VN_Texture3D;
struct VN_RGBA;

// The five colours of a solid texture and their positions on a ramp. The ramp shows the colours, their alpha in grey,
// and an arrow below for each. One colour is chosen, which the sliders of the editor change.
class vn_ColourRamp
{
  public:
    // Changes the colours and positions in the texture directly
    vn_ColourRamp(__VN_Dialog *dialog, int area, __VN_Texture3D *texture);

    VN_RGBA *chosen() const;
    void draw() const;

    // Handles a press at a place on the screen. The left button chooses a colour or drags an inner arrow. The middle
    // button copies the clicked colour to the chosen one, the right one exchanges them. moved: called for each step of
    // an arrow, to redraw
    void click(int x, int y, int button, const std::function<void()> &moved);

    void move(int entry, float position); // entry: 1 to 3; arrows push each other, but never cross

  private:
    struct Sizes {
        int square, strip, width, arrow, halfArrow;
    };
    struct Layout {
        int left, alphaLow, colourLow, arrowLow, squareLow, stripLow;
    };
    static Sizes sizes();
    Layout layOut() const;
    int columnOf(int entry) const; // from the left end of the ramp
    int squareLeft(int entry) const;
    float positionOf(int entry) const;
    VN_RGBA colourAt(float position) const;
    int arrowAt(int x) const;
    void drag(int entry, int x, const std::function<void()> &moved);
    void copyOrExchange(int x, int y, bool exchanges);

    __VN_Dialog *dialog;
    int area;
    __VN_Texture3D *texture;
    int choice = 2;
};
