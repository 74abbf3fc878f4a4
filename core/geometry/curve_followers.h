#pragma once

struct VN_Spline;
struct __VN_NurbsCrv;

// Models show splines and NURBS curves, bend along them and follow them as paths. Geometry knows no models: the scene puts the
// functions here by which they are told (curve_users.cpp).
struct vn_CurveFollowers {
    void (*touched)(const void *curve); // after each edit
    void (*gone)(const void *curve);    // it is about to be freed

    // Only for curves with keys that stand for their points: VN_Spline::path, __VN_NurbsCrv::pathKeys. Of spline and curve one
    // is null
    void (*pointAdded)(const void *curve, int point);   // after it has come
    void (*pointDeleted)(const void *curve, int point); // before it goes
    void (*reversed)(VN_Spline *spline, __VN_NurbsCrv *curve);
    void (*pathChanged)(VN_Spline *spline, __VN_NurbsCrv *curve); // at the end of each edit
};

extern vn_CurveFollowers vn_curveFollowers; // = functions that tell nobody
