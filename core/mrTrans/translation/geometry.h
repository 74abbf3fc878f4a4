#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct VN_RVertex;
struct __VN_Elem;
struct __VN_LclMap;
struct __VN_Model;
struct __VN_Tcoord;
class vn_GroupText;
class vn_TracedScene;
struct vn_TracedMaterial;
struct vn_TracedModel;

// The geometry of objects: a group of vectors, vertices that name them, and polygons or a surface on these. Vectors and
// vertices are numbered from 0 in the order in which the group has them.

// Where models were in the frame before: the blur of what moves is written as the way back there
class vn_Motion
{
  public:
    // Of one model. mode 0: it never blurs; 1: as a whole; 2: each point for itself
    struct Way {
        int mode;
        VN_Vector centre, formerCentre;
        std::vector<VN_Vector> positions, former;
        float shutter;

        bool isWritten() const { return mode != 0; }
        VN_Vector of(size_t point) const;
    };

    explicit vn_Motion(float shutterSpeed) : shutter(shutterSpeed) {} // 0: nothing blurs
    Way wayOf(const vn_TracedModel &traced, VN_Vector centre, std::vector<VN_Vector> positions) const;
    void remember(const vn_TracedModel &traced, Way way);

  private:
    struct Place {
        VN_Vector centre;
        std::vector<VN_Vector> positions;
    };
    float shutter;
    std::unordered_map<int, Place> places; // by element
};

struct vn_TracedGroup {
    const vn_TracedScene &scene;
    const vn_TracedModel &traced;
    const float (&toCamera)[4][4]; // from the model
    const vn_Motion::Way &way;
    bool
        castsShadowsOnly; // this object: of the model's materials only those that nobody sees, else all others
    bool isMirrored;      // the corners of its polygons turn right, seen from outside, as do its surfaces
};

class vn_TracedGeometry
{
  public:
    virtual ~vn_TracedGeometry() = default;

    // The points whose movement counts, in the model's space
    virtual std::vector<VN_Vector> positions() const = 0;
    virtual void write(const vn_TracedGroup &group) const = 0;
};

std::unique_ptr<vn_TracedGeometry> vn_tracedMesh(__VN_Model *model);
std::unique_ptr<vn_TracedGeometry> vn_tracedTriangles(__VN_Model *model); // of any kind of geometry
std::unique_ptr<vn_TracedGeometry> vn_tracedPatch(__VN_Model *model);
std::unique_ptr<vn_TracedGeometry> vn_tracedNurbs(__VN_Model *model);

// ---- Coordinates of textures

// How the textures of a material lie on a model: each has its place among the vectors of a corner
class vn_TracedProjection
{
  public:
    vn_TracedProjection(const vn_TracedScene &scene, const vn_TracedMaterial &material, __VN_Model *model);

    // A corner of a polygon or triangle: where the surface is at rest, and its own coordinates
    struct Corner {
        VN_Vector rest;
        float u, v;
    };

    // For each corner the point of a solid texture and the pairs of the pictures, count() vectors. A picture that goes
    // round the model runs on past 1 where a polygon lies across its seam
    void place(const std::vector<Corner> &corners, std::vector<VN_Vector> *vectors) const;
    size_t count() const { return pictures.size() + hasSolid; }

    struct Picture {
        __VN_LclMap *texture;
        VN_Bound bound;
        VN_Vector size, centre;
    };
    VN_Vector pair(const Picture &picture, VN_Vector rest) const; // by projection

    bool hasSolid;
    std::vector<Picture> pictures; // without reflection maps
};
