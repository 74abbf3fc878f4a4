#pragma once

#include <stdint.h>

#include <span>
#include <vector>

#include "core/deform/envelope/bone_motion.h"

struct envvert;

// A bone that moves a point of a skin, and how
struct vn_SkinGrip {
    int32_t bone;
    float weight; // 0.0001 to 1; bones act one after the other, so 1 overrides all earlier bones
    float along;  // position along the bone
};

// The bones of each point, in the order in which they act. Point i has the entries first[i] up to first[i + 1] of
// `grips`
struct vn_SkinGrips {
    uint32_t revision; // of the envelope records from which it was made
    std::vector<__VN_Model *> bones;
    std::vector<int32_t> first;
    std::vector<vn_SkinGrip> grips;
    std::vector<vn_BoneMotion> pose; // the last pose that was applied to the skin

    std::span<const vn_SkinGrip> of(int64_t point) const
    {
        return {grips.data() + first[point], size_t(first[point + 1] - first[point])};
    }
};

// Owned by the envelope records, and cached until points, joints or weights change; null: no joint has points of the
// skin
vn_SkinGrips *vn_skinGrips(const __VN_Model *skin, const std::vector<vn_Bone> &bones, int nbPoints);

// Moves `carried` in the way in which the bones move the point at `rest`. Pass `rest` twice to get the point itself
VN_Vector vn_skinnedPoint(std::span<const vn_SkinGrip> grips, const std::vector<vn_BoneMotion> &motions,
                          const VN_Vector &rest, const VN_Vector &carried);

// Gives the skin a working copy with the size of its rest geometry. False: it has no points, or shares its geometry
bool vn_skinMakeReady(__VN_Model *skin);
