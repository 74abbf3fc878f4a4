#pragma once

struct __VN_Dialog;
struct __VN_Material;
struct VN_RGBA;

// Where the material editor shows the colours that a surface has, and which of them its sliders change: a shaded triangle
// between ambient (left), diffuse (right) and specular (above), each with a square of its own. Shading models that lack a
// colour have an empty square there.
class vn_ColourTriangle
{
  public:
    vn_ColourTriangle(__VN_Dialog *dialog, int area, __VN_Material *material)
        : dialog(dialog), area(area), material(material)
    {
    }

    VN_RGBA *chosen() const; // null: the shading model has no colours
    void draw() const;

    // On the screen. A square is chosen, or gives the chosen one its colour; so does a point of the triangle
    void click(int x, int y, bool copies);

  private:
    struct Square {
        int x, y; // its middle
        VN_RGBA *colour;
    };
    struct Squares {
        Square all[3]; // by Choice
        int half;
    };
    enum Choice : int { AMBIENT, DIFFUSE, SPECULAR };
    Squares squares() const;

    __VN_Dialog *dialog;
    int area;
    __VN_Material *material;
    int choice = DIFFUSE;
};
