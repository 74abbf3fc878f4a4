/*
 * Computes the functions that formulas can call. Each is a small function with the same signature,
 * joined to its name, help and argument rules by a row in the table at the end; vn_expFindFunction
 * turns a name into that row, and the program then calls its `run`. Values and elements arrive in
 * separate lists, each counted from 0, so an index isn't the position in the formula. Input
 * without a usable result, such as a missing element, mostly gives 0 rather than an error. Some
 * functions also read the shown frame, the camera or the current dictionary.
 */
#include "core/anim/expression/expression_functions.h"

#include <float.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/shown_moment.h"
#include "core/matter/camera.h"
#include "core/system/thread.h"
#include "core/system/vector_operators.h"
#include "core/tt/txt3d.h"

// --- numbers

static constexpr double radiansPerDegree = 0.0174532925;

// Angles in formulas are in degrees: 90 gives 1.
static float sine(const vn_ExpCall &call)
{
    return float(std::sin(call.number(0) * radiansPerDegree));
}

static float cosine(const vn_ExpCall &call)
{
    return float(std::cos(call.number(0) * radiansPerDegree));
}

static float logarithm(const vn_ExpCall &call)
{
    const float x = call.number(0);
    // The natural logarithm. Zero, negative and tiny arguments give 0, the same as an argument of
    // 1.
    return x > FLT_EPSILON ? float(std::log(double(x))) : 0.0f;
}

// From about 89 on the result exceeds a float and becomes infinite; vn_exprAssigned replaces that
// if it reaches a parameter.
static float exponential(const vn_ExpCall &call)
{
    return float(std::exp(double(call.number(0))));
}

static float absolute(const vn_ExpCall &call)
{
    return std::fabs(call.number(0));
}

static float squareRoot(const vn_ExpCall &call)
{
    const float x = call.number(0);
    return x >= 0 ? std::sqrt(x) : 0.0f;
}

static float power(const vn_ExpCall &call)
{
    const float x = call.number(0), y = call.number(1);
    // A negative base has a real power only for whole exponents: -2 to the power 3 gives -8, but
    // -8 to the power 0.5 gives 0 here.
    const bool rootOfNegative = x < 0 && std::fmod(y, 1.0f) != 0;
    const bool inverseOfZero = std::fabs(x) <= FLT_EPSILON && y < 0;
    return rootOfNegative || inverseOfZero ? 0.0f : std::pow(x, y);
}

static float remainder(const vn_ExpCall &call)
{
    const double a = call.number(0), b = call.number(1);
    // The result has the sign of the dividend and keeps fractions: -7 and 3 give -1, 5.5 and 2
    // give 1.5. The operator VN_EXPNODE_MOD works on integers instead.
    return b == 0 ? 0.0f : float(std::fmod(a, b));
}

static float least(const vn_ExpCall &call)
{
    return std::min(call.number(0), call.number(1));
}

static float greatest(const vn_ExpCall &call)
{
    return std::max(call.number(0), call.number(1));
}

static float average(const vn_ExpCall &call)
{
    float sum = 0;
    for (int i = 0; i < call.nbValues; ++i)
        sum += call.number(i);
    // The table's -1 lets `takes` refuse a call without arguments, for which this would divide by
    // 0.
    return sum / float(call.nbValues);
}

static float condition(const vn_ExpCall &call)
{
    // Only 1 chooses the first value; 0, 2 or -1 choose the second. Comparisons give exactly 1 or
    // 0, so they fit. Both values have been computed before the call.
    return call.number(call.integer(0) == 1 ? 1 : 2);
}

static float noise(const vn_ExpCall &call)
{
    VN_ttnInitNoise();
    return VN_ttnGetNoise(call.number(0), call.number(1), call.number(2));
}

// --- over the frames

// Interpolates between two values at two frames, the first of which is earlier. interpolation: 1 for LinearInterp, else
// smooth
static float interpolate(int interpolation, int start, int end, float from, float to)
{
    // Callers make sure that start is before end and that the frame lies between them; equal
    // frames would divide by 0.
    const float frame = vn_shownFrame();
    if (interpolation == 1) {
        const float t = (frame - float(start)) / float(end - start);
        return (1 - t) * from + t * to;
    }
    // A cubic curve that is level at both ends. From 0 to 1 over the frames 10 to 20, frame 12.5
    // has t = 0.25, a = 0.03125 and b = 0.1875, so the result is 0.15625, where the linear way
    // gives 0.25.
    const double t = (double(frame) - start) * (1 / (double(end) - start));
    const double a = 2 * t * t * t, b = 3 * t * t;
    return float(from * (a - b + 1) + to * (b - a));
}

// The sine at a frame of a wave that begins at frame 0
static float waveAt(float frame, float period)
{
    // Only the part within the current period counts, which keeps the angle small and exact at
    // high frames. With period 24, frame 30 leaves 6, a quarter of the wave, so the result is 1.
    return period == 0 ? 0.0f : std::sin(float(std::fmod(frame, period) * 6.283185307179586 / period));
}

static float wave(const vn_ExpCall &call)
{
    // The table makes the third argument optional. An offset moves the wave earlier: with period
    // 24 and offset 6, frame 0 already has the peak.
    const int offset = call.nbValues > 2 ? call.integer(2) : 0;
    return waveAt(vn_shownFrame() + float(offset), call.number(0)) * call.number(1);
}

static float changingWave(const vn_ExpCall &call)
{
    const int start = call.integer(0), end = call.integer(1);
    const float frame = vn_shownFrame();
    // This also covers an end before the start, since each frame is then before the start or after
    // the end. So the interpolations below always have start < end.
    if (frame < float(start) || frame > float(end) || start == end)
        return 0;

    // Period and amplitude each have their own kind of interpolation. The wave is still counted
    // from frame 0, so it needn't be 0 at the start frame.
    const float period = interpolate(call.integer(4), start, end, call.number(2), call.number(3));
    const float amplitude = interpolate(call.integer(7), start, end, call.number(5), call.number(6));
    return waveAt(frame, period) * amplitude;
}

static float easeIn(const vn_ExpCall &call)
{
    const int start = call.integer(0), end = call.integer(1);
    const float frame = vn_shownFrame();
    // A reversed range counts as finished in all frames, while equal frames make a step: 0 before,
    // 1 from that frame on.
    if (end < start)
        return 1;
    if (frame < float(start))
        return 0;
    return frame > float(end) || start == end
               ? 1.0f
               : interpolate(call.integer(2), start, end, /*from=*/0, /*to=*/1);
}

static float easeOut(const vn_ExpCall &call)
{
    const int start = call.integer(0), end = call.integer(1);
    const float frame = vn_shownFrame();
    // The counterpart of easeIn when start is before end. For equal frames, however, there is no
    // step: the result stays 1.
    if (end <= start || frame < float(start))
        return 1;
    return frame > float(end) ? 0.0f : 1 - interpolate(call.integer(2), start, end, /*from=*/0, /*to=*/1);
}

// --- elements

static float atTime(const vn_ExpCall &call)
{
    fcurve *fcv = call.elements[0].fcv;
    // The curve is the second argument in the formula but the first element, and the time is the
    // first value, so both have index 0.
    return fcv ? VN_fcurveValue(fcv, call.number(0), VN_READ_ANY_TIME) : 0.0f;
}

static float atFrame(const vn_ExpCall &call)
{
    fcurve *fcv = call.elements[0].fcv;
    if (!fcv)
        return 0.0f;

    // An argument that moves with the frame, also with an offset or backwards, keeps its fraction if the scene is
    // evaluated between frames.
    const float frame = call.number(0);
    // The distance to the nearest whole number, with some tolerance because differences of floats
    // are rarely exact.
    const auto isWhole = [](float number) { return std::fabs(std::remainder(number, 1.0f)) < 0.01f; };
    // With a frame part of 0.25, the argument 10.25 moves forwards and 59.75 backwards, since
    // 10.25 - 0.25 and 59.75 + 0.25 are whole. Both are read by time, with their fraction. A
    // constant 12 fits neither and is read as the whole frame below.
    if (VN_framePart != 0 && (isWhole(frame - VN_framePart) || isWhole(frame + VN_framePart)))
        return VN_fcurveValue(fcv, frame / VN_frameRate, VN_READ_ANY_TIME);
    return VN_fcurveFrameValue(fcv, call.integer(0));
}

static VN_Vector positionOf(const vn_ExpElement &element)
{
    // The origin stands for an element without an object, so callers that need a real position
    // check the object first.
    VN_Vector position = VN_origin;
    if (element.object)
        VN_constrLocation(element.object, element.type, &position);
    return position;
}

static float distance(const vn_ExpElement &from, const VN_Vector &to)
{
    return from.object ? length(positionOf(from) - to) : 0.0f;
}

static float betweenCentres(const vn_ExpCall &call)
{
    // distance only checks its first element, so the second one is checked here; otherwise the
    // result would be the distance to the origin.
    return call.elements[1].object ? distance(call.elements[0], positionOf(call.elements[1])) : 0.0f;
}

static float toCamera(const vn_ExpCall &call)
{
    const VN_Camera *camera = VN_procData->camera;
    return camera ? distance(call.elements[0], camera->position) : 0.0f;
}

static float toInterest(const vn_ExpCall &call)
{
    const VN_Camera *camera = VN_procData->camera;
    return camera ? distance(call.elements[0], camera->interest) : 0.0f;
}

static bool isAnimated(__VN_Elem *elem, bool forward)
{
    // Forwards only relations to animation elements count; backwards the related element may be in
    // any chapter.
    const int chapter = forward ? chapters::animation : -1;
    // Relies on the groups having consecutive numbers from VN_RELGR_PARAM to VN_RELGR_OTHER.
    for (int group = VN_RELGR_PARAM; group <= VN_RELGR_OTHER; ++group)
        if (VN_elemdictFindRangeRelatedElem(vn_currentDict(), elem, forward, group, /*minId=*/0,
                                            VN_REL_MOD_ANIMATION - 1, chapter, nullptr, nullptr))
            return true;
    return false;
}

static float hasRelation(const vn_ExpCall &call)
{
    const vn_ExpElement &element = call.elements[0];
    if (!element.elem)
        return 0;

    // The element is the first argument of the formula but isn't among the values, so the relation
    // is value 0 and the direction value 1.
    const int relation = call.integer(0);
    const bool forward = call.integer(1) != 0;
    const VN_ChapKind kind = vn_chapterKind(element.arg->chapter);
    // The first three cases aren't looked up as relations of that number: they are answered from
    // the curves found or from the kind of element. The direction matters only to the first of
    // them and to the default.
    switch (relation) {
    case VN_REL_ANY_FCURVE:
        return isAnimated(element.elem, forward);
    case VN_REL_FCURVE_KEYS:
        return kind == VN_CHAP_ANIMATION && element.elem->data && element.elem->hierLevel > 0;
    case VN_REL_CONTROL_VERTICES:
        return kind == VN_CHAP_MODELS;
    default:
        return VN_elemdictRelationCheck(vn_currentDict(), element.elem, forward, relation, /*chapter=*/-1) !=
               0;
    }
}

// ---

const vn_ExpFunction vn_expFunctions[] = {
    {"Sine", "sin", "(", sine, 1},
    {"Cosine", "cos", "(", cosine, 1},
    {"Logarithm", "log", "(", logarithm, 1},
    {"Exponential", "exp", "(", exponential, 1},
    {"Absolute", "abs", "(", absolute, 1},
    {"Square root", "sqrt", "(", squareRoot, 1},
    {"Power", "pow", "( <x> , <y> )", power, 2},
    {"Minimum value", "MIN", "( <val1> , <val2> )", least, 2},
    {"Maximum value", "MAX", "( <val1> , <val2> )", greatest, 2},
    {"Average", "av", "(", average, -1},
    {"Condition", "cond", "( <cond> , <true_expr> , <false_expr> )", condition, 3},
    {"Time Offset", "at_time", "( <T-1.0> , <elm.fcv> )", atTime, 2, VN_SECOND_ARGUMENT},
    {"Frame Offset", "at_frame", "( <Fc-30> , <elm.fcv> )", atFrame, 2, VN_SECOND_ARGUMENT},
    {"Center Distance", "ctr_dist", "( <elem1> , <elem2> )", betweenCentres, 2, VN_BOTH_ARGUMENTS},
    {"Dist. to Camera", "ctr_dist_cam", "( <elem1> )", toCamera, 1, VN_FIRST_ARGUMENT},
    {"Dist. to Cam. Int.", "ctr_dist_cam_int", "( <elem1> )", toInterest, 1, VN_FIRST_ARGUMENT},
    {"Sinus", "sinus", "( <period> , <amplitude>, [<offset>] )", wave, 3, VN_NO_ARGUMENT, /*nbOptional=*/1,
     /*dependsOnFrame=*/true},
    {"Oscillation", "oscil", "(<sf>, <ef>, <sp>, <ep>, <interp>, <sa>, <ea>, <interp>)", changingWave, 8,
     VN_NO_ARGUMENT, /*nbOptional=*/0, /*dependsOnFrame=*/true},
    {"Ease In", "ease_in", "( <start frame> , <end frame>, <interp> )", easeIn, 3, VN_NO_ARGUMENT,
     /*nbOptional=*/0, /*dependsOnFrame=*/true},
    {"Ease Out", "ease_out", "( <start frame> , <end frame>, <interp> )", easeOut, 3, VN_NO_ARGUMENT,
     /*nbOptional=*/0, /*dependsOnFrame=*/true},
    {"Noise", "noise", "( <x>, <y>, <z> )", noise, 3},
    {"Fmod", "fmod", "( <val1>, <val2> )", remainder, 2},
    {"Has Relation", "has_relation", "( <elem>, <relation name>, <direction> )", hasRelation, 3,
     VN_FIRST_ARGUMENT},
};

// Case matters: "MIN" is found, "min" isn't. The name must not be null. Since trees keep the row,
// it is only valid for the present order of the table.
int vn_expFindFunction(const char *name)
{
    const auto *function =
        std::find_if(std::begin(vn_expFunctions), std::end(vn_expFunctions),
                     [=](const vn_ExpFunction &row) { return strcmp(row.name, name) == 0; });
    return function == std::end(vn_expFunctions) ? -1 : int(function - vn_expFunctions);
}
