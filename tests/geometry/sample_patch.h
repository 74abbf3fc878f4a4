#pragma once

#include <functional>
#include <memory>

#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

struct PatchDisposer {
    void operator()(VN_Patch *patch) const { VN_patchDispose(&patch); }
};
using PatchPtr = std::unique_ptr<VN_Patch, PatchDisposer>;

// One kind of patch, of which tests run through several
struct PatchKind {
    VN_SplineType uType, vType;
    int uPoints, vPoints;
    bool uClosed, vClosed;
};
extern const PatchKind patchKinds[6];

// Control point (u, v) stands where `place` puts it; by default on a bent sheet.
using PatchPlace = std::function<VN_Vector(int u, int v)>;
PatchPtr makePatch(const PatchKind &kind, const PatchPlace &place = nullptr);
