#pragma once

#include <vector>

#include "core/deform/envelope/skeleton.h"
#include "core/system/vector.h"

struct envdefcrv;

// How a bone moves the points of a skin, from their rest position to where the pose brings them, both in the skin's
// space. A plain bone takes them along as they are. One that bends shares its turn with the bone before it over a zone
// round the joint, where that one's scaling goes over into its own, and lets points swell away from it there.
struct vn_BoneMotion {
    // Into a frame at rest, and from there, stretched, to the pose
    struct Frame {
        float in[4][4], out[4][4];
        VN_Vector scaling;
        float before[4][4]; // only of `next`: the stretching as the bone itself does it
        VN_Vector axis;     // about which the joint has turned since it was at rest, in its own frame
        float angle;
    };

    // What the place of a point along the bone decides
    struct Grip {
        const Frame *frame; // null: as the whole bone
        float cosine, sine; // of the turn in the frame
        float lift;         // along its y axis
        float early;        // how much of the stretching is still that of the bone before, 0 to 1
    };

    float whole[4][4];
    bool bends;                     // else the rest is not set
    Frame joint, next;              // at both ends of the bone
    float jointZone, nextZone;      // 0 to 0.5 of its length
    bool jointStiff;                // its own zone doesn't bend
    const envdefcrv *inner, *outer; // null: it doesn't swell
    float bendSide, bulge;          // towards which y it bends; how much, 0 to 1

    // along: 0 at the joint, 1 at the next one
    Grip grip(float along, const VN_Vector &rest) const;
    VN_Vector move(const Grip &grip, const VN_Vector &rest) const;

  private:
    float lift(float along, const VN_Vector &inFrame) const;
};

// One for each bone; empty when the skin's own place can't be turned back
std::vector<vn_BoneMotion> vn_boneMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones);

// The bone's own: from the world at rest to the world as it is, for models that follow as a whole
std::vector<vn_BoneMotion> vn_worldMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones);

inline VN_Vector vn_through(const float m[4][4], const VN_Vector &p)
{
    return {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
            p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
            p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
}
