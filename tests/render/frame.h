#pragma once

#include <deque>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"

// A frame made by hand, as the samplers get it: surfaces in camera space, with the eye at the origin looking down -z.
// During its lifetime it replaces all state of the renderer.
class Frame
{
  public:
    Frame(int width = 64, int height = 48);
    ~Frame();

    __VN_Material &material(int shadingModel, VN_RGBA diffuse = {0.5f, 0.5f, 0.5f, 0});
    light &pointLight(VN_Vector position);
    // Its front is the side from which the corners run anticlockwise.
    tn &triangle(VN_Vector a, VN_Vector b, VN_Vector c, __VN_Material &material);
    void rectangle(VN_Vector corner, VN_Vector side, VN_Vector up, __VN_Material &material);
    void sphere(VN_Vector centre, float radius, int steps, __VN_Material &material);

    void prepare();                               // after the last surface, and again after each change
    std::vector<VN_RGBAZO> render(bool adaptive); // rows from below; background where nothing is hit

    VN_Vector seenAt(float column, float row) const; // direction of the eye ray

    std::deque<tn> triangles;

  private:
    void registerTriangle(tn &triangle);

    std::deque<__VN_Material> materials;
    std::deque<light> lights;
    std::deque<VN_RVertex> vertices;
    std::deque<vn_TriangleRun> runs;
};
