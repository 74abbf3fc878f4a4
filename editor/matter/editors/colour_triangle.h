#pragma once

struct __VN_Dialog;
struct __VN_Material;
struct VN_RGBA;

// Shows the colours of a material, and which of them the sliders of the editor change: a shaded triangle between
// ambient (left), diffuse (right) and specular (top), each with its own square. If the shading model lacks a colour,
// its square is empty.
class vn_ColourTriangle
{
  public:
    vn_ColourTriangle(__VN_Dialog *dialog, int area, __VN_Material *material)
        : dialog(dialog), area(area), material(material)
    {
    }

    VN_RGBA *chosen() const; // null: the shading model has no colours
    void draw() const;

    // Handles a click at a place on the screen. Chooses the colour of a square. copies: copies the clicked colour, also
    // from the triangle, to the chosen one
    void click(int x, int y, bool copies);

  private:
    struct Square {
        int x, y; // centre of the square
        VN_RGBA *colour;
    };
    struct Squares {
        Square all[3]; // indexed by Choice
        int half;
    };
    enum Choice : int { AMBIENT, DIFFUSE, SPECULAR };
    Squares squares() const;

    __VN_Dialog *dialog;
    int area;
    __VN_Material *material;
    int choice = DIFFUSE;
};
