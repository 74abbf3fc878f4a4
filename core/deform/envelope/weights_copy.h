#pragma once

#include <stdint.h>

#include <functional>
#include <vector>

struct __VN_Model;
struct envvert;

// What the joints hold of a skin, with the colours of its points, as it was when this was made
class vn_WeightsCopy
{
  public:
    explicit vn_WeightsCopy(__VN_Model *skin);
    ~vn_WeightsCopy();
    vn_WeightsCopy(const vn_WeightsCopy &) = delete;

    bool isOf(__VN_Model *skin) const; // all is as it was

    // With what is there; joints that have gone are passed over. `movePoints` brings the points that belong to them, and
    // may pose the skin
    void exchange(__VN_Model *skin, const std::function<void()> &movePoints = nullptr);

  private:
    struct Held {
        const __VN_Model *bone;
        int serial; // another model may have got its address
        envvert *points;
    };
    std::vector<Held> held;
    std::vector<int> colours;
};
