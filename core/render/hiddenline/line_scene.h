#pragma once

#include <stdint.h>

#include <array>
#include <vector>

struct VN_Mesh;
struct __VN_Model;

// A scene as lines and what can hide them, projected: x and y from -1 to 1 fill the picture, and `near` grows towards the
// eye. Straight lines stay straight and planes flat, so that along an edge each of the three is linear.

struct vn_LinePoint {
    double x, y, near;
};

enum class vn_Facing : uint8_t {
    UNSEEN, // turned away, or seen from the side
    FRONT,
    BACK,      // seen all the same, where surfaces have two sides
    DEGENERATE // has no sides: it parts nothing
};

// Its corners turn left when it faces the eye
struct vn_LineTriangle {
    int32_t corner[3];
    vn_Facing facing;

    bool isSeen() const { return facing == vn_Facing::FRONT || facing == vn_Facing::BACK; }
};

struct vn_LineEdge {
    int32_t from, to;
    std::array<int32_t, 2> side; // triangles that are seen, -1 none
    bool isDrawn;                // others show only where surfaces go through each other
};

class vn_LineScene
{
  public:
    // The projection as vn_softsetcam makes it. twoSided: surfaces have a back; allEdges: those inside smooth surfaces are
    // drawn, but never those that cut polygons into triangles
    vn_LineScene(const float (&matrix)[4][4], bool twoSided, bool allEdges);

    void add(__VN_Model *model); // its surface, where it has one

    std::vector<vn_LinePoint> points;
    std::vector<vn_LineTriangle> triangles;
    std::vector<vn_LineEdge> edges;
    bool
        isPerspective; // `near` is the inverse of the distance, and else what the distance lacks to some plane

  private:
    int32_t addPoints(const VN_Mesh *mesh, const double (&matrix)[4][4]); // the first one
    void addMesh(const VN_Mesh *mesh, const double (&matrix)[4][4], bool isMirrored);

    double projection[4][4];
    const bool hasTwoSides, showsAllEdges;
    double depthScale = 1; // to the units of x and y
};
