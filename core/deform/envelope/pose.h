#pragma once

#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// Brings a skeleton into the place in which its skins were bound, for good, and the bounds of its points with it. Bring
// the hierarchy up to date afterwards. siblings 1: those of the model, too
void VN_envelopSkelPosReset(__VN_Model *model, int siblings);

// All that drives an envelope stands at rest as long as this lives. Models that join the skeleton meanwhile stay as they
// are
class vn_SkeletonAtRest
{
  public:
    explicit vn_SkeletonAtRest(__VN_Model *envelope);
    ~vn_SkeletonAtRest();
    vn_SkeletonAtRest(const vn_SkeletonAtRest &) = delete;
    vn_SkeletonAtRest &operator=(const vn_SkeletonAtRest &) = delete;

  private:
    struct Pose {
        __VN_Model *bone;
        VN_Vector scaling, rotation, translation;
    };

    void leave(__VN_Model *model, bool siblings);
    void update() const;

    __VN_Model *envelope;
    std::vector<Pose> left; // to go back to
};
