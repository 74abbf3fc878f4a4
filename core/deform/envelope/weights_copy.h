#pragma once

#include <stdint.h>

#include <functional>
#include <vector>

struct __VN_Model;
struct envvert;

// A copy of the weights of a skin, with the colours of its points
class vn_WeightsCopy
{
  public:
    explicit vn_WeightsCopy(__VN_Model *skin);
    ~vn_WeightsCopy();
    vn_WeightsCopy(const vn_WeightsCopy &) = delete;

    bool isOf(__VN_Model *skin) const; // whether the skin still has these weights

    // Exchanges the copy with the present weights; ignores joints that no longer exist. movePoints: restores the points
    // that belong to these weights, and may pose the skin
    void exchange(__VN_Model *skin, const std::function<void()> &movePoints = nullptr);

  private:
    struct BoneWeights {
        const __VN_Model *bone;
        int serial; // identifies the model, since another one may get the same address
        envvert *points;
    };
    std::vector<BoneWeights> weights;
    std::vector<int> colours;
};
