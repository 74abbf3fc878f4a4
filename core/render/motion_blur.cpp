// While the shutter is open, the scene and the camera move. So the samples of a picture are taken at several moments.
// Each moment is a complete frame, with evaluated scene, shadows and mirrors, of which only some samples are computed.
// Neighbouring samples belong to different moments, so that each pixel with its surroundings covers the whole time.

#include "core/render/motion_blur.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <memory>
#include <new>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/geometry/digest.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/opensyst/scene_hooks.h"
#include "core/render/driver.h"
#include "core/render/frame.h"
#include "core/render/frame_memory.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/exposure.h"
#include "core/render/shading/shadow_map.h"
#include "core/render/still_picture.h"
#include "core/system/memory_refusals.h"
#include "core/system/vector_operators.h"

bool vn_hasMotionBlur()
{
    return VN_ren.renmode == VN_RENDERS_SEQUENCE && VN_ren.motnblur && VN_ren.wshtspd > 0;
}

// ---- The scene while the shutter is open

// The times at which the scene is compared to find movement, as parts of the shutter's time. They are unevenly spaced,
// since models that turn or swing could otherwise be back each time, and seem to stand still. The first two show how
// fast they are. None is at the end, since the next frame may belong to another shot
static constexpr float comparedTimes[] = {0, 0.07f, 0.38f, 0.61f, 0.99f};

namespace
{
class OpenShutter
{
  public:
    explicit OpenShutter(float time) : opens(time), framePart(VN_framePart)
    {
        if (isAdaptive) { // moving parts are sampled evenly, without finer subdivisions
            VN_ren.antalias = VN_ANTIALIAS_FIXED;
            VN_ren.sampling = int16_t(std::clamp<int>(VN_ren.maxlevel, 2, 3));
        }
    }
    ~OpenShutter()
    {
        VN_framePart = framePart;
        VN_database.moment = {};
        if (isAdaptive)
            VN_ren.antalias = VN_ANTIALIAS_ADAPTIVE;
        VN_ren.sampling = sampling;
    }
    OpenShutter(const OpenShutter &) = delete;
    OpenShutter &operator=(const OpenShutter &) = delete;

    // Programs of effects are called for both ends of the shutter's time, and not in between (vn_CusKeptAnswers)
    void callPrograms()
    {
        if (vn_cusProgramCalls() != VN_CUS_CALLS_NONE)
            for (const float fraction : {0.0f, 1.0f})
                goTo(fraction);
    }

    // Evaluating the scene takes far less time than making frames of it. So this finds the first change by evaluation
    // alone, and returns the times from there on; the time at which the scene is now comes first. Empty if nothing
    // changes
    std::vector<float> timesOfChange()
    {
        if (vn_cusHasInstances()) // effects may take long, and make new shapes each time
            return {std::begin(comparedTimes), std::end(comparedTimes)};
        uint64_t before = 0;
        for (const float *time = std::begin(comparedTimes); time != std::end(comparedTimes); ++time) {
            goTo(*time);
            const uint64_t state = vn_stateOfScene();
            if (time != std::begin(comparedTimes) && (!state || state != before)) {
                std::vector<float> changing(time - 1, std::end(comparedTimes));
                std::swap(changing[0], changing[1]);
                return changing;
            }
            before = state;
        }
        return {};
    }

    // Prepares a frame. fraction 0: the shutter opens, 1: it closes
    void standAt(float fraction, const vn_Moment &moment)
    {
        VN_database.moment = moment;
        VN_database.moment.around = vn_Exposure::margin;
        VN_database.moment.pixelParts = isAdaptive ? VN_ren.sampling : 1;
        goTo(fraction);
        vn_prepareFrame();
        if (vn_memoryRefusals() != refusals) // some data are missing
            throw std::bad_alloc();
    }

  private:
    // Evaluates the scene at a time, unless it is there already: effects may take long, or count their calls
    void goTo(float fraction)
    {
        if (fraction == standsAt)
            return;
        standsAt = fraction;
        const float framesLater = VN_ren.wshtspd * fraction;
        VN_framePart = framePart + framesLater; // formulas also read the time as a frame
        vn_evaluateScene(opens + framesLater / VN_frameRate);
    }

    const vn_KeepShadowMaps shadowMaps;
    const float opens, framePart;
    const bool isAdaptive = VN_ren.antalias == VN_ANTIALIAS_ADAPTIVE;
    const int16_t sampling = VN_ren.sampling;
    const int64_t refusals = vn_memoryRefusals();
    float standsAt = -1;
};
} // namespace

// ---- How far things move

// The shortest distance on the picture that counts: a shorter streak looks like a sharp edge
static float leastStreak()
{
    return VN_ren.rwminmov / 5;
}

namespace
{
class Movement
{
  public:
    Movement(OpenShutter &shutter, const std::vector<float> &times, vn_Exposure &exposure)
        : exposure(exposure)
    {
        const int step = sampleDistance * VN_ren.sampling;
        for (const float fraction : times) {
            const vn_FrameMemory memory;
            shutter.standAt(fraction, {1, 1 << 20, step, step / 2, step / 2}); // this is hardly any progress
            sinceLast = fabsf(fraction - std::exchange(last, fraction));
            effort = 0;
            areMapsRemade = false;
            largestUnseen = 0;
            compareView();
            compareFocus();
            compareModels(VN_database.root);
            compareLights();
            compareColours();
            // A shadow or a reflection may have moved. These few samples hit the edges of slow models only in some
            // frames, so such models always count. Else they would be sharp in one frame and blurred in the next.
            if (exposure.findMovement() || largest > leastSeen)
                largest = std::max(largest, std::min(largestUnseen, largestMovement()));
        }
    }

    float largest = 0;    // largest movement on the picture, in pixels
    float largestOwn = 0; // the same, of models that move themselves, not only the camera
    bool isEverythingMoving = false; // the camera moves
    int64_t effort = 0;   // cost of preparing a moment, in triangles that keep their shape

  private:
    using ScreenPoints = std::vector<VN_Vector>; // column, row and depth of points
    struct ModelState {
        int subdivisions = 1; // of each side of its triangles
        ScreenPoints points;
        uint64_t state = 0, shape = 0, connections = 0;
    };

    static constexpr int sampleDistance = 4; // pixels from one sample to the next
    static constexpr float leastSeen = 0.1f; // the smallest movement on the picture that counts, in pixels

    void compareModels(__VN_Model *root)
    {
        for (__VN_Model *model = root; model; model = model->brother) {
            if (vn_modelHasSurface(model) && model->nbRenTri > 0)
                compareModel(*model);
            compareModels(model->son);
        }
    }

    void compareModel(__VN_Model &model)
    {
        const uint64_t state = stateOf(model);
        const auto [entry, isNew] = modelStates.try_emplace(&model);
        auto &[subdivisions, before, stateBefore, shape, connections] = entry->second;
        const bool isRemade = model.renSource != shape || model.type == VN_MODELTYPE_META_SYSTEM;
        effort += int64_t{model.nbRenTri} * (isRemade ? 4 : 1);
        if (state == stateBefore && !isRemade && !hasViewMoved)
            return;
        areMapsRemade |= state != stateBefore;
        if (isNew)
            subdivisions = subdivisionsOf(model);
        else if (state != stateBefore) // a reflection moves farther than the mirror
            largestUnseen = std::max(largestUnseen, mirroringOf(model) * largestMovement());
        const uint64_t connectionsNow = isRemade ? connectionsOf(model) : connections;
        const bool isCutAnew = std::exchange(connections, connectionsNow) != connectionsNow;
        ScreenPoints now = pointsOf(model, subdivisions);
        if (isNew) {
            model.blurMove = 0;
        } else {
            const float distance =
                isCutAnew ? assumedMovement() : distanceBetween(before, now, state != stateBefore);
            model.blurMove = std::max(model.blurMove, distance);
            largest = std::max(largest, model.blurMove);
            if (state != stateBefore)
                largestOwn = std::max(largestOwn, distance);
            if (model.blurMove > leastSeen) // it may have moved farther between these two times
                setMovement(before, now, (model.blurMove - distance) * sinceLast / 2 / sampleDistance);
        }
        model.blurred = model.blurMove > leastStreak();
        before = std::move(now);
        stateBefore = state;
        shape = model.renSource;
    }

    static float mirroringOf(const __VN_Model &model)
    {
        float most = 0;
        for (const tn *triangle = model.renTri; VN_ren.doreflct && triangle < model.renTri + model.nbRenTri;
             ++triangle)
            if (triangle->renderFlags & (VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION))
                most = std::max(most, triangle->material->reflect);
        return most;
    }

    // A hash of the model's shape and placement, which doesn't depend on the camera
    static uint64_t stateOf(const __VN_Model &model)
    {
        vn_Digest digest;
        digest.add(model.renSource);
        digest.add((model.latdep ? model.latdep : &model)->gmat, sizeof model.gmat);
        return digest.value();
    }

    // A hash of the vertices that triangles connect. If it changes, the vertices aren't the same ones, even if their
    // number is
    static uint64_t connectionsOf(const __VN_Model &model)
    {
        uint64_t sum = 0;
        for (const tn *triangle = model.renTri; triangle < model.renTri + model.nbRenTri; ++triangle)
            for (const VN_RVertex *corner : triangle->vertex)
                sum = 31 * sum + (corner ? uint64_t(corner - model.renVrt) : 0);
        return sum;
    }

    void compareLights()
    {
        ScreenPoints now;
        int64_t maps = 0;
        for (const light *source = VN_database.lights; source; source = source->next) {
            if (source->visible && vn_hasShadowMap(*source))
                maps += effort + int64_t{source->mapSize} * source->mapSize / 8;
            const VN_RGBA colour = source->visible ? source->colour : VN_RGBA{};
            now.insert(now.end(), {source->position,
                                   source->interest,
                                   {colour.red, colour.green, colour.blue},
                                   {source->cone, source->spread, source->penumbra},
                                   {source->start, source->end, source->umbra}});
        }
        const auto isSame = [](const VN_Vector &a, const VN_Vector &b) { return length(a - b) == 0; };
        if (!lights.empty() && !std::equal(now.begin(), now.end(), lights.begin(), lights.end(), isSame)) {
            largestUnseen = std::max(largestUnseen, largestMovement()); // so the shadows move, too
            areMapsRemade = true;
        }
        effort += areMapsRemade ? maps : 0;
        lights = std::move(now);
    }

    void compareView()
    {
        std::vector<float> now;
        for (const auto &matrix : {VN_database.viewMatrix, VN_database.projMatrix})
            now.insert(now.end(), &matrix[0][0], &matrix[0][0] + 16);
        const auto isSame = [](float a, float b) { return fabsf(a - b) <= 1e-5f * std::max(fabsf(a), 1.0f); };
        isEverythingMoving |= !view.empty() && !std::equal(now.begin(), now.end(), view.begin(), isSame);
        hasViewMoved = now != view;
        view = std::move(now);
    }

    // A blur that is narrower than the gaps between these few samples doesn't show in them, so its change is compared
    // here.
    void compareFocus()
    {
        const VN_FrameState &frame = VN_database;
        if (frame.camera.dofType == VN_DOF_NONE)
            return;
        const VN_Camera &camera = frame.camera;
        const std::array now = {camera.nearDepth, camera.farDepth, camera.blurDepth, float(frame.dofRadius)};
        if (focus && *focus != now)
            largest = std::max(largest, assumedMovement());
        focus = now;
    }

    void compareColours()
    {
        const uint64_t now = vn_stateOfColours();
        if (colours && now != colours)
            largestUnseen = std::max(largestUnseen, assumedMovement());
        colours = now;
    }

    // Assumed movement for surfaces with new triangles each time, for light and colours: at most the width of the
    // picture
    static float assumedMovement() { return std::min(2 * VN_ren.rwminmov, float(VN_ren.xres)); }
    static float largestMovement() { return std::min(10 * VN_ren.rwminmov, float(VN_ren.xres)); }

    // The corners of a large model may be far outside the picture, so its triangles are subdivided and compared inside,
    // too.
    static int subdivisionsOf(const __VN_Model &model)
    {
        const int most = int(sqrtf(4096.0f / float(model.nbRenTri)));
        if (most < 2)
            return 1;
        constexpr float subdivisionSize = 8; // of a subdivision, in samples
        VN_Vector low = {INFINITY, INFINITY, INFINITY}, high = -1 * low;
        for (const VN_RVertex *vertex = model.renVrt; vertex < model.renVrt + model.nbRenVrt; ++vertex) {
            const VN_Vector point = {vertex->screen.x, vertex->screen.y, vertex->camPosition.z};
            low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
        }
        if (!isInFront(high)) // the model is behind the camera, or reaches there
            return isInFront(low) ? most : 1;
        return int(std::clamp(std::max(high.x - low.x, high.y - low.y) / subdivisionSize, 1.0f, float(most)));
    }

    static ScreenPoints pointsOf(const __VN_Model &model, int subdivisions)
    {
        ScreenPoints points;
        if (subdivisions < 2) {
            points.reserve(size_t(model.nbRenVrt));
            for (const VN_RVertex *vertex = model.renVrt; vertex < model.renVrt + model.nbRenVrt; ++vertex)
                points.push_back({vertex->screen.x, vertex->screen.y, vertex->camPosition.z});
            return points;
        }
        for (const tn *triangle = model.renTri; triangle < model.renTri + model.nbRenTri; ++triangle) {
            const VN_RVertex *const *corners = triangle->vertex;
            if (!corners[0] || !corners[1] || !corners[2])
                continue;
            const VN_Vector &from = corners[0]->camPosition, a = corners[1]->camPosition - from,
                            b = corners[2]->camPosition - from;
            for (int i = 0; i <= subdivisions; ++i)
                for (int k = 0; k <= subdivisions - i; ++k) {
                    const VN_Vector point =
                        from + a * (float(i) / float(subdivisions)) + b * (float(k) / float(subdivisions));
                    VN_Pspoint position;
                    VN_worldToPrsp1(&point, &position);
                    points.push_back({position.x, position.y, point.z});
                }
        }
        return points;
    }

    static bool isInFront(const VN_Vector &point) { return point.z <= VN_database.nearZ; }

    // Whether a movement crosses the picture, even if only a part of the picture is rendered
    static bool isSeen(const VN_Vector &from, const VN_Vector &to)
    {
        const VN_FrameState &frame = VN_database;
        const auto borders = float(2 * frame.margin());
        return std::max(from.x, to.x) >= 0 &&
               std::min(from.x, to.x) <= float(frame.xMax) / sampleDistance + borders &&
               std::max(from.y, to.y) >= 0 &&
               std::min(from.y, to.y) <= float(frame.yMax) / sampleDistance + borders;
    }

    // The distance that points move at this speed while the shutter is open
    float distanceBetween(const ScreenPoints &before, const ScreenPoints &now, bool movesItself)
    {
        if (before.size() != now.size())
            return assumedMovement();
        float distance = 0;
        for (size_t i = 0; i < now.size(); ++i) {
            const VN_Vector &from = before[i], &to = now[i];
            const bool hasPosition = isInFront(from) && isInFront(to);
            const float own =
                hasPosition ? sampleDistance * hypotf(to.x - from.x, to.y - from.y) / sinceLast : INFINITY;
            if (hasPosition && isSeen(from, to))
                distance = std::max(distance, own);
            else if (movesItself)
                largestUnseen = std::max(largestUnseen, own);
        }
        return distance;
    }

    // Marks the area between and around these positions as moving. around: margin in samples
    void setMovement(const ScreenPoints &before, const ScreenPoints &now, float around)
    {
        const VN_FrameState &frame = VN_database;
        const float limits[] = {frame.winXMin, frame.winXMax, frame.winYMin, frame.winYMax};
        float box[] = {limits[1], limits[0], limits[3], limits[2]};
        for (const ScreenPoints *points : {&before, &now})
            for (const VN_Vector &position : *points)
                for (int i = 0; i < 4; i += 2) { // points behind the camera may project anywhere
                    const float coordinate = i == 0 ? position.x : position.y;
                    box[i] =
                        std::min(box[i], isInFront(position) ? std::max(coordinate, limits[i]) : limits[i]);
                    box[i + 1] = std::max(box[i + 1], isInFront(position) ? std::min(coordinate, limits[i + 1])
                                                                         : limits[i + 1]);
                }
        const float lowMargin = around + float(2 * frame.margin()); // samples have no margin
        if (box[0] <= box[1] && box[2] <= box[3])
            exposure.setMovement(
                std::max(box[0] - lowMargin, limits[0]), std::min(box[1] + around, limits[1]),
                std::max(box[2] - lowMargin, limits[2]), std::min(box[3] + around, limits[3]));
    }

    vn_Exposure &exposure;
    float largestUnseen = 0; // since the last time: largest movement that isn't on the picture itself
    std::unordered_map<const __VN_Model *, ModelState> modelStates;
    ScreenPoints lights;
    std::vector<float> view;
    bool hasViewMoved = false; // since the last time, like areMapsRemade
    std::optional<std::array<float, 4>> focus;
    uint64_t colours = 0;
    bool areMapsRemade = false;
    float last = 0, sinceLast = 0; // as parts of the shutter's time
};
} // namespace

// ---- The moment of each sample

namespace
{
// How many rounds there are. Each round takes each sample once: the first rounds everywhere, the
// later ones only where the picture varies. At each moment, one of pixelDistance x pixelDistance
// pixels gets a sample.
struct Plan {
    int firstRounds, laterRounds, pixelDistance = 1;
    float distance; // between two of the first moments, in pixels

    explicit Plan(const Movement &movement)
    {
        // Enough samples for each pixel to leave little grain; the user may choose more or fewer
        const float least = VN_ren.rwminmov;
        const int enough = std::clamp(int(80 / least), 8, 64);
        const int sampling = VN_ren.sampling, samplesPerPixel = sampling * sampling;
        int rounds = (enough + samplesPerPixel - 1) / samplesPerPixel;

        // Preparing moments for slow movement may take about as long as sampling them, but not longer. Fast movement
        // needs all its moments
        const int64_t nbSamples = int64_t{VN_ren.xres} * VN_ren.yres * samplesPerPixel;
        const bool isCostly =
            rounds * samplesPerPixel * movement.effort > std::max(nbSamples, int64_t{1'000'000}) ||
            vn_cusProgramCalls() == VN_CUS_CALLS_ALWAYS;
        const bool isFast = 5 * movement.largest / least > float(enough);
        if (isCostly && !isFast)
            rounds = (rounds + 1) / 2;
        // Out of focus, each pixel shows neighbours at moments of their own: with few samples, slow edges would look
        // frayed
        if (isFast && !isCostly && VN_database.camera.dofType != VN_DOF_NONE)
            rounds *= 2;

        // For fast movement, neighbouring pixels use different moments, so that thin objects don't leave rows of copies
        if (isFast && vn_cusProgramCalls() != VN_CUS_CALLS_ALWAYS)
            pixelDistance = 2;

        // An object that turns several times shows spokes, unless its moments are close together
        const float widest = least * std::max(0.002f * float(VN_ren.xres), 1.0f);
        const float step =
            movement.largestOwn / float(rounds * samplesPerPixel * pixelDistance * pixelDistance);
        if (!isCostly)
            rounds *= int(std::clamp(ceilf(step / widest), 1.0f, 3.0f));
        if (isFast && sampling == 1) // with one sample a pixel, an odd number avoids spokes, too (expose)
            rounds |= 1;
        firstRounds = sampling > 1 ? 1 : isFast ? 4 : 2;
        laterRounds = rounds - firstRounds;
        distance = movement.largest / float(firstRounds * samplesPerPixel * pixelDistance * pixelDistance);
    }
};

struct Pixel {
    int column, row;
};
} // namespace

// Orders all places of a square so that the first ones, however many, are evenly spread, also across its borders: each
// place is chosen where there is most room.
static std::vector<Pixel> spreadPixels(int side)
{
    const auto nearness = [side](int a, int b) {
        const int difference = abs(a - b), distance = std::min(difference, side - difference);
        return expf(-0.5f * float(distance * distance));
    };
    std::vector<float> crowd(size_t(side) * side);
    std::vector<Pixel> pixels;
    while (pixels.size() < crowd.size()) {
        const int emptiest = int(std::min_element(crowd.begin(), crowd.end()) - crowd.begin());
        const Pixel next = {emptiest % side, emptiest / side};
        pixels.push_back(next);
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column)
                crowd[row * side + column] += nearness(column, next.column) * nearness(row, next.row);
        crowd[emptiest] = INFINITY;
    }
    return pixels;
}

// ---- The picture

// Returns the number of passes over all samples, as the progress counts them. The last pass is that of the sharp
// picture.
static int expose(OpenShutter &shutter, const Plan &plan, vn_Exposure &exposure)
{
    const int passes = 1 + plan.firstRounds + plan.laterRounds + 1,
              step = VN_ren.sampling * plan.pixelDistance;

    // The sharp picture can't be compared with the samples if its own lie elsewhere, or have a finer blur.
    const bool isSpread = VN_database.camera.dofType != VN_DOF_NONE;
    if (!exposure.isEverythingMoving && (VN_database.moment.pixelParts > 1 || isSpread)) {
        const int side = isSpread ? step : int{VN_ren.sampling};
        for (int i = 0; i < side * side; ++i) {
            const vn_FrameMemory memory;
            shutter.standAt(/*fraction=*/0, {i, side * side * passes, side, i % side, i / side});
            exposure.add();
        }
        exposure.beginMovement();
    }

    const std::vector<Pixel> pixels = spreadPixels(step);
    const int nbPlaces = int(pixels.size()), count = nbPlaces * passes;
    int number = nbPlaces;
    // The moments of each place are evenly spaced, and so are the first moments of all places together, however few
    // these are
    const int rounds = plan.firstRounds + plan.laterRounds, nbFirst = nbPlaces * plan.firstRounds;
    const auto isOfFirst = [&](int i) {
        const int start = i % nbPlaces * std::max(rounds, nbFirst) / nbFirst;
        return ((start + rounds - i / nbPlaces) * plan.firstRounds + rounds / (2 * nbPlaces)) % rounds <
               plan.firstRounds;
    };
    // Fast objects may turn or swing several times: an odd number of steps leaves no spokes
    const float spare = plan.pixelDistance > 1 ? 1 : 0;
    const auto exposeRounds = [&](bool isFirst) {
        for (int i = 0; i < nbPlaces * rounds; ++i) {
            if (isOfFirst(i) != isFirst)
                continue;
            const vn_FrameMemory memory;
            const auto [column, row] = pixels[size_t(i % nbPlaces)];
            shutter.standAt((float(i) + 0.5f + spare / 2) / (float(nbPlaces * rounds) + spare),
                            {number++, count, step, column, row});
            exposure.add();
            if (VN_pictureProgress)
                VN_pictureProgress(float(number) / float(count));
        }
    };
    exposeRounds(/*isFirst=*/true);
    if (plan.laterRounds > 0 && exposure.restrictToVaryingPixels(plan.distance))
        exposeRounds(/*isFirst=*/false);
    exposure.end(plan.firstRounds, plan.laterRounds);
    return passes;
}

std::unique_ptr<vn_Exposure> vn_exposePicture(float time)
{
    VN_database.moment = {};
    vn_setWholeBounds();
    std::unique_ptr<vn_Exposure> exposure;
    int passes;
    {
        OpenShutter shutter(time);
        shutter.callPrograms();
        const std::vector<float> times = shutter.timesOfChange();
        if (times.empty())
            return nullptr;
        exposure = std::make_unique<vn_Exposure>();
        const Movement movement(shutter, times, *exposure);
        if (!(movement.largest > leastStreak()))
            return nullptr;
        exposure->isEverythingMoving = movement.isEverythingMoving;
        passes = expose(shutter, Plan(movement), *exposure);
    }
    VN_database.moment = {passes - 1, passes};
    return exposure;
}
