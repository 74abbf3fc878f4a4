#pragma once

#include <functional>

struct __VN_Dialog;
struct __VN_Texture3D;
struct VN_RGBA;

// The five colours of a solid texture, and where they stand on its ramp: as colours, as alpha in grey, and an arrow below for
// each. One of them is chosen, for the sliders of the editor.
class vn_ColourRamp
{
  public:
    // The texture's colours and positions are changed directly
    vn_ColourRamp(__VN_Dialog *dialog, int area, __VN_Texture3D *texture);

    VN_RGBA *chosen() const;
    void draw() const;

    // On the screen. The left button chooses a colour, or drags one of the inner arrows; the middle one gives the chosen
    // colour what is there, and the right one exchanges them. moved: at each step of an arrow, to draw what has changed
    void click(int x, int y, int button, const std::function<void()> &moved);

    void move(int entry, float position); // 1 to 3; arrows push each other, and never cross

  private:
    struct Sizes {
        int square, strip, width, arrow, halfArrow;
    };
    struct Place {
        int left, alphaLow, colourLow, arrowLow, squareLow, stripLow;
    };
    static Sizes sizes();
    Place place() const;
    int columnOf(int entry) const; // from the ramp's left
    int squareLeft(int entry) const;
    float positionOf(int entry) const;
    VN_RGBA colourAt(float position) const;
    int arrowAt(int x) const;
    void drag(int entry, int x, const std::function<void()> &moved);
    void take(int x, int y, bool exchanges);

    __VN_Dialog *dialog;
    int area;
    __VN_Texture3D *texture;
    int choice = 2;
};
