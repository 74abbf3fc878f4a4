#pragma once

#include <stdint.h>

#include <array>
#include <vector>

struct VN_Mesh;
struct __VN_Model;

// A scene as lines and the triangles that can hide them, projected onto the picture: x and y are -1 to 1 within it, and
// `near` grows towards the eye. Straight lines stay straight and planes flat, so all three change linearly along an
// edge.

struct vn_LinePoint {
    double x, y, near;
};

enum class vn_Facing : uint8_t {
    UNSEEN, // turned away, or edge-on
    FRONT,
    BACK,      // turned away, but visible since surfaces have two sides
    DEGENERATE // without area: it separates nothing
};

// Its corners are counterclockwise if it faces the eye
struct vn_LineTriangle {
    int32_t corner[3];
    vn_Facing facing;

    bool isSeen() const { return facing == vn_Facing::FRONT || facing == vn_Facing::BACK; }
};

struct vn_LineEdge {
    int32_t from, to;
    std::array<int32_t, 2> side; // the visible triangles on both sides, -1: none
    bool isDrawn;                // false: shows only where surfaces intersect
};

class vn_LineScene
{
  public:
    // matrix: the projection of vn_softsetcam. twoSided: surfaces are visible from both sides; allEdges: edges inside
    // smooth surfaces are drawn, too, but never those that cut polygons into triangles
    vn_LineScene(const float (&matrix)[4][4], bool twoSided, bool allEdges);

    void add(__VN_Model *model); // adds the surface of a model, if it has one

    std::vector<vn_LinePoint> points;
    std::vector<vn_LineTriangle> triangles;
    std::vector<vn_LineEdge> edges;
    // `near` is 1 / distance, otherwise a constant minus the distance
    bool isPerspective;

  private:
    int32_t addPoints(const VN_Mesh *mesh, const double (&matrix)[4][4]); // returns the index of the first
    void addMesh(const VN_Mesh *mesh, const double (&matrix)[4][4], bool isMirrored);

    double projection[4][4];
    const bool hasTwoSides, showsAllEdges;
    double depthScale = 1; // scales depths to the units of x and y
};
