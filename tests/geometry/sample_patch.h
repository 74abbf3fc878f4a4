#pragma once

#include <functional>
#include <memory>

#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

struct PatchDisposer {
    void operator()(VN_Patch *patch) const { VN_patchDispose(&patch); }
};
using PatchPtr = std::unique_ptr<VN_Patch, PatchDisposer>;

// A type of patch, for tests that run through several types
struct PatchKind {
    VN_SplineType uType, vType;
    int uPoints, vPoints;
    bool uClosed, vClosed;
};
extern const PatchKind patchKinds[6];

// Returns the place of control point (u, v); without it, the points lie on a bent sheet.
using PatchPlace = std::function<VN_Vector(int u, int v)>;
PatchPtr makePatch(const PatchKind &kind, const PatchPlace &place = nullptr);
