#pragma once

struct VN_Spline;
struct __VN_NurbsCrv;

// Callbacks for changes of splines and NURBS curves. Models show such curves, bend along them and follow them as paths,
// but geometry knows no models: the scene sets these functions (curve_users.cpp).
struct vn_CurveFollowers {
    void (*touched)(const void *curve); // after each edit
    void (*disposing)(const void *curve); // before the curve is freed

    // Only for curves whose points have keys on a path f-curve: VN_Spline::path, __VN_NurbsCrv::pathKeys. Of `spline`
    // and `curve`, one is null
    void (*pointAdded)(const void *curve, int point);   // after the point was added
    void (*pointDeleted)(const void *curve, int point); // before the point is removed
    void (*reversed)(VN_Spline *spline, __VN_NurbsCrv *curve);
    void (*pathChanged)(VN_Spline *spline, __VN_NurbsCrv *curve); // at the end of each edit
};

extern vn_CurveFollowers vn_curveFollowers; // = functions that do nothing
