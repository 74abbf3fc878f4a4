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

// The geometry of objects: a group of vectors, vertices that refer to them, and polygons or a surface that refer to the
// vertices. Vectors and vertices are numbered from 0 in the order of the group.

// The places of models in the previous frame. For motion blur the text contains the way back to these places
class vn_Motion
{
  public:
    struct ModelMotion {
        enum { NO_BLUR, OF_MODEL, OF_EACH_POINT };
        int mode;
        VN_Vector centre, formerCentre;
        std::vector<VN_Vector> positions, former;
        float shutter;

        bool isWritten() const { return mode != NO_BLUR; }
        VN_Vector ofPoint(size_t point) const;
    };

    explicit vn_Motion(float shutterSpeed) : shutter(shutterSpeed) {} // 0: no motion blur
    ModelMotion motionOf(const vn_TracedModel &traced, VN_Vector centre,
                         std::vector<VN_Vector> positions) const;
    void remember(const vn_TracedModel &traced, ModelMotion modelMotion);

  private:
    struct FormerPoints {
        VN_Vector centre;
        std::vector<VN_Vector> positions;
    };
    float shutter;
    std::unordered_map<int, FormerPoints> points; // by index of the element
};

struct vn_TracedGroup {
    const vn_TracedScene &scene;
    const vn_TracedModel &traced;
    const float (&toCamera)[4][4]; // from the model's space
    const vn_Motion::ModelMotion &modelMotion;
    bool castsShadowsOnly; // the object only has polygons with shadow-only materials; else all others
    bool isMirrored; // seen from outside, the corners of its polygons and its surfaces run clockwise
};

class vn_TracedGeometry
{
  public:
    virtual ~vn_TracedGeometry() = default;

    // The points from which the motion is computed, in the model's space
    virtual std::vector<VN_Vector> positions() const = 0;
    virtual void write(const vn_TracedGroup &group) const = 0;
};

std::unique_ptr<vn_TracedGeometry> vn_tracedMesh(__VN_Model *model);
std::unique_ptr<vn_TracedGeometry> vn_tracedTriangles(__VN_Model *model); // for any type of geometry
std::unique_ptr<vn_TracedGeometry> vn_tracedPatch(__VN_Model *model);
std::unique_ptr<vn_TracedGeometry> vn_tracedNurbs(__VN_Model *model);

// ---- Coordinates of textures

// Texture coordinates of a material on a model. Each texture has its own vector at each corner
class vn_TracedProjection
{
  public:
    vn_TracedProjection(const vn_TracedScene &scene, const vn_TracedMaterial &material, __VN_Model *model);

    // A corner of a polygon or triangle: its place on the undeformed surface, and its own texture coordinates
    struct Corner {
        VN_Vector rest;
        float u, v;
    };

    // Replaces `vectors` by count() vectors for each corner: the point for a solid texture, then a pair of
    // coordinates for each picture. If a picture is wrapped around the model, the coordinates exceed 1 for polygons
    // across its seam
    void computeVectors(const std::vector<Corner> &corners, std::vector<VN_Vector> *vectors) const;
    size_t count() const { return pictures.size() + hasSolid; }

    struct Picture {
        __VN_LclMap *texture;
        VN_Bound bound;
        VN_Vector size, centre;
    };
    // The picture's coordinates at a point of the undeformed surface
    VN_Vector project(const Picture &picture, VN_Vector rest) const;

    bool hasSolid;
    std::vector<Picture> pictures; // without reflection maps
};
