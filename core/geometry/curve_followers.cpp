/*
 * Fills the callback table with empty functions, so that each entry can be called without a null
 * test.
 */
#include "core/geometry/curve_followers.h"

static void doNothing(const void *) {}
static void doNothing(const void *, int) {}
static void doNothing(VN_Spline *, __VN_NurbsCrv *) {}

constinit vn_CurveFollowers vn_curveFollowers = {doNothing, doNothing, doNothing,
                                                 doNothing, doNothing, doNothing};
