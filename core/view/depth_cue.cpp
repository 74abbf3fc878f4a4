// DEPTH views: which distances their lines fade between

#include <algorithm>
#include <cmath>

#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "core/view/view.h"

// Keeps the two depths between which a view's lines fade in step with its camera. A new cue gets
// its range from the selected models, else from all models, else from the clipping planes, and the
// order of this enum is that order of falling back. Later, when the planes move, the stored depths
// are turned into distances by the former planes and back into depths by the new ones. DepthScale
// converts both ways, and the planes last used stay in the cue for the next comparison.
enum Reference { SELECTED_MODELS, ALL_MODELS, CAMERA_RANGE };

static constexpr float FARTHEST_Z = 8388607;

namespace
{
struct Range {
    float near, far;
    // False for the starting {INFINITY, -INFINITY} too, so a range that no model touched counts as
    // empty.
    bool valid() const { return near < far; }
};

// Distances from a camera and the depths that they are drawn at
class DepthScale
{
  public:
    explicit DepthScale(const VN_Camera &camera)
        : orthographic(camera.mode == VN_CAMERA_ORTHOGRAPHIC), near(camera.nearPlane),
          steps(FARTHEST_Z / std::max(camera.farPlane - camera.nearPlane, 1e-6f))
    {
    }
    int depthAt(float distance) const
    {
        const float depth = orthographic ? (distance - near) * steps : (1 - near / distance) * FARTHEST_Z;
        // In perspective a distance of 0 divides by zero; such a result becomes 0 before the clamp
        // and the conversion to int.
        return int(std::clamp(std::isfinite(depth) ? depth : 0, 0.0f, FARTHEST_Z));
    }
    float distanceOf(int depth) const
    {
        // At FARTHEST_Z the divisor would be 0, so it is kept at 1e-7 or more.
        return orthographic ? near + float(depth) / steps
                            : near / std::max(1 - float(depth) / FARTHEST_Z, 1e-7f);
    }

  private:
    bool orthographic;
    float near, steps;
};
} // namespace

// What the models take of the view, from front to back
static Range rangeOfModels(const VN_Camera &camera, bool onlySelected)
{
    const VN_Vector sight = camera.interest - camera.position;
    const float length = std::sqrt(dot(sight, sight));
    VN_GrafList *list = vn_currentGrafList();
    Range range = {INFINITY, -INFINITY};
    if (!list || !(length > 0))
        return range;

    for (const __VN_GrafNode *node = list->first; node; node = node->next) {
        __VN_Model *model = vn_grafnodeModel(node);
        if (!model || node->display == VN_SHOW_HIDDEN || (onlySelected && !node->selected))
            continue;
        VN_Vector low = {1e10f, 1e10f, 1e10f}, high = {-1e10f, -1e10f, -1e10f};
        if (VN_modelComputeBoundingEL(model, &low, &high, VN_identite) != 0)
            continue;
        // The three bits of corner choose between low and high: 5 takes high x, low y and high z.
        for (int corner = 0; corner < 8; ++corner) {
            const VN_Vector point = {corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y,
                                     corner & 4 ? high.z : low.z};
            const float distance = dot(point - camera.position, sight) / length;
            range = {std::min(range.near, distance), std::max(range.far, distance)};
        }
    }
    // Models wholly outside the planes leave an empty range: 120 to 150 with a far plane at 100
    // gives {120, 100}, and chooseRange goes on to the next reference.
    return {std::max(range.near, camera.nearPlane), std::min(range.far, camera.farPlane)};
}

static Range chooseRange(const VN_Camera &camera, int reference)
{
    for (; reference < CAMERA_RANGE; ++reference)
        if (const Range range = rangeOfModels(camera, reference == SELECTED_MODELS); range.valid())
            return range;
    return {camera.nearPlane, camera.farPlane};
}

void VN_depthcueValidateNearFar(__VN_Grafport *view)
{
    const VN_Camera &camera = *view->camera;
    VN_DepthCue &cue = view->depthCue;
    // depthAt gives nothing below 0, so -1 cannot be taken for a computed depth.
    const bool isNew = cue.dcNear == -1 && cue.dcFar == -1;
    if (!isNew && cue.dcClipNear == camera.nearPlane && cue.dcClipFar == camera.farPlane)
        return;

    // The distances stay when the clipping planes move, not the depths.
    Range range;
    if (isNew) {
        range = chooseRange(camera, cue.dcReference);
    } else {
        VN_Camera former = camera;
        former.nearPlane = cue.dcClipNear;
        former.farPlane = cue.dcClipFar;
        range = {DepthScale(former).distanceOf(cue.dcNear), DepthScale(former).distanceOf(cue.dcFar)};
    }
    cue.dcNear = DepthScale(camera).depthAt(range.near);
    cue.dcFar = DepthScale(camera).depthAt(range.far);
    cue.dcClipNear = camera.nearPlane;
    cue.dcClipFar = camera.farPlane;
}
