#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_Mesh;
struct VN_Node;

// Polygons that are being cut and joined, known by their sides alone: a side runs from one vertex to the next with the
// polygon at its left. Two sides that run the same way back and forth cancel each other, so polygons are joined by
// putting their sides together, and what is cut off takes its sides along. Contours and holes are found at the end.
// Whatever is done, a surface that was closed stays closed: each side keeps its counterpart.

// A mesh that polygons come from
struct vn_CutSource {
    const VN_Mesh *mesh;
    int32_t firstVertex = 0;                  // what its vertex 0 is called here
    bool turned = false;                      // its polygons run the other way
    bool inwards = false;                     // its corners' normals point the other way
    const float (*normalMatrix)[4] = nullptr; // for them; null: they stay
    int32_t materialOffset = 0;
};

struct vn_CutSide {
    int32_t from, to;
    int32_t source, polygon; // where the corner at `from` gets its normal, texture coordinates and colour
    int32_t edge;            // of the source, 0 for a new one; the sign doesn't count
};

struct vn_CutFace {
    int32_t source, polygon; // for material and marks
    bool whole;              // as the source has it: no sides yet
    std::vector<vn_CutSide> sides;
};

class vn_CutShape
{
  public:
    std::vector<vn_CutSource> sources;
    std::vector<VN_Dvector> places; // of all vertices: the sources', then new ones
    std::vector<int32_t> standsFor; // of each: itself, or the one that it has become
    std::vector<vn_CutFace> faces;
    int32_t firstNew = 0; // vertex

    int32_t addVertex(VN_Dvector place);
    void addPolygons(int32_t source); // all, as they are
    void openSides(vn_CutFace &face) const;
    template <class Visit>
    void eachSide(const vn_CutFace &face, Visit visit) const; // outline_sides.h
    VN_Dvector faceNormal(const vn_CutFace &face) const;      // of the source's polygon, as it runs here

    // New vertices join others that are no farther away. Where a polygon is thinner than that it goes, and its
    // neighbours close the gap
    void joinVertices(double distance);
    void dropSlivers(double distance);

    void joinFaces(double distance); // those of one material that lie in one plane

    // On a straight line between two polygons: the new ones, or all
    void dropStraightVertices(double distance, bool all);

    VN_Mesh *makeMesh(int materialLimit); // null without polygons; higher materials become 0

  private:
    int32_t vertexOf(const vn_CutSource &source, int32_t vertex) const
    {
        return standsFor[size_t(source.firstVertex + vertex)];
    }
};

// Takes out sides that run back and forth, and those that lead nowhere
void vn_cancelSides(std::vector<vn_CutSide> &sides);

// The contours and holes that the sides form, seen from the tip of the normal
struct vn_CutLoop {
    std::vector<int32_t> sides; // by number, one after the other
    int32_t outer;              // the loop that it is a hole of, -1: a contour
};
std::vector<vn_CutLoop> vn_findLoops(const std::vector<vn_CutSide> &sides,
                                     const std::vector<VN_Dvector> &places, VN_Dvector normal);
