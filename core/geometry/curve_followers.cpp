#include "core/geometry/curve_followers.h"

static void tellNobody(const void *) {}
static void tellNobody(const void *, int) {}
static void tellNobody(VN_Spline *, __VN_NurbsCrv *) {}

constinit vn_CurveFollowers vn_curveFollowers = {tellNobody, tellNobody, tellNobody,
                                                 tellNobody, tellNobody, tellNobody};
