#pragma once

#include <vector>

#include "core/deform/envelope/skeleton.h"
#include "core/system/vector.h"

struct envdefcrv;

// How a bone moves the points of a skin from their rest position to the pose, both in the skin's space. A plain bone
// moves all points by one matrix. A bone that bends shares the rotation of each joint with the neighbouring bone over a
// zone around the joint, blends their scaling there, and can make points swell outwards.
struct vn_BoneMotion {
    // Transforms a point into a frame at rest (in), and from there to the pose (out)
    struct Frame {
        float in[4][4], out[4][4];
        VN_Vector scaling;
        float before[4][4]; // only in `next`: the stretching that this bone alone would apply
        VN_Vector axis;     // axis and angle of the joint's rotation since the rest pose, in its frame
        float angle;
    };

    // Values that depend on the position of a point along the bone
    struct Grip {
        const Frame *frame; // null: the point moves by `whole`
        float cosine, sine; // of the rotation in the frame
        float lift;         // swelling along the y axis of the frame
        float ownShare;     // share of this bone's own stretching, 0 to 1
    };

    float whole[4][4];
    bool bends;                     // false: the members below aren't set
    Frame joint, next;              // at the start and at the end of the bone
    float jointZone, nextZone;      // lengths of the bending zones, 0 to 0.5 of the bone
    bool jointStiff;                // the zone at the start doesn't bend
    const envdefcrv *inner, *outer; // null: no swelling on this side
    float bendSide, bulge;          // sign of y on the inner side of the bend; strength of the bulge, 0 to 1

    // along: 0 at this joint, 1 at the next one
    Grip grip(float along, const VN_Vector &rest) const;
    VN_Vector move(const Grip &grip, const VN_Vector &rest) const;

  private:
    float swellingAt(float along, const VN_Vector &inFrame) const;
};

// Returns a motion for each bone; none if the skin's matrix can't be inverted
std::vector<vn_BoneMotion> vn_boneMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones);

// The same from the world at rest to the present world, for models that move as a whole
std::vector<vn_BoneMotion> vn_worldMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones);

inline VN_Vector vn_transformPoint(const float m[4][4], const VN_Vector &p)
{
    return {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
            p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
            p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
}
