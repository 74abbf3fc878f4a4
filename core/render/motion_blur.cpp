// While the shutter is open the scene moves, and with it the camera. So the samples of a picture are taken at several moments:
// each moment is a frame of its own, from evaluating the scene to its shadows and mirrors, of which only some samples are
// looked at. Neighbours belong to different moments, so that each pixel and its surroundings see all of the time.

#include "core/render/motion_blur.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <new>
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
#include "core/opensyst/custom_effect.h"
#include "core/render/driver.h"
#include "core/render/frame.h"
#include "core/render/frame_memory.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/exposure.h"
#include "core/render/shading/shadow_map.h"
#include "core/render/still_picture.h"
#include "core/system/memory_refusals.h"
#include "core/system/vector_operators.h"

bool vn_isShutterOpen()
{
    return VN_ren.renmode == 2 && VN_ren.motnblur && VN_ren.wshtspd > 0;
}

// ---- The scene while the shutter is open

namespace
{
class OpenShutter
{
  public:
    explicit OpenShutter(float time) : opens(time), framePart(VN_framePart)
    {
        if (isAdaptive) { // what moves is sampled evenly, and shows no finer steps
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

    // Programs of effects are asked for both ends, and for nothing in between (vn_CusKeptAnswers)
    void askPrograms() const
    {
        if (vn_cusAsking() != VN_CUS_ASKS_NOBODY)
            for (const float part : {0.0f, 1.0f})
                vn_evaluateScene(goTo(part));
    }

    // Makes a frame of it: 0 when the shutter opens, 1 when it closes
    void standAt(float part, const vn_Moment &moment) const
    {
        VN_database.moment = moment;
        VN_database.moment.around = vn_Exposure::margin;
        VN_database.moment.divided = isAdaptive ? VN_ren.sampling : 1;
        VN_update(goTo(part));
        if (vn_memoryRefusals() != refusals) // something isn't as it should be
            throw std::bad_alloc();
    }

  private:
    // Answers the time. Formulas see it as the frame, too
    float goTo(float part) const
    {
        const float framesLater = VN_ren.wshtspd * part;
        VN_framePart = framePart + framesLater;
        return opens + framesLater / VN_frameRate;
    }

    const vn_KeepShadowMaps shadowMaps;
    const float opens, framePart;
    const bool isAdaptive = VN_ren.antalias == VN_ANTIALIAS_ADAPTIVE;
    const int16_t sampling = VN_ren.sampling;
    const int64_t refusals = vn_memoryRefusals();
};
} // namespace

// ---- How far things get

// On the picture; what moves less leaves no streak that could be told from a sharp edge
static float leastStreak()
{
    return VN_ren.rwminmov / 5;
}

namespace
{
class Movement
{
  public:
    // Looks at the scene now and then: what turns may be back at the end.
    Movement(const OpenShutter &shutter, vn_Exposure &exposure) : exposure(exposure)
    {
        const int step = apart * VN_ren.sampling;
        for (int i = 0; i < looks; ++i) {
            const vn_FrameMemory memory;
            shutter.standAt(end * float(i) / (looks - 1),
                            {1, 1 << 20, step, step / 2, step / 2}); // hardly any progress
            effort = 0;
            areMapsRemade = false;
            largestUnseen = 0;
            lookAt(VN_database.root);
            lookAtLights();
            lookAtView();
            lookAtColours();
            if (exposure.findMovement()) // a shadow may be seen, or a mirror shows it
                largest = std::max(largest, std::min(largestUnseen, anything()));
        }
    }

    float largest = 0;    // on the picture, in pixels
    bool isOfAll = false; // the camera moves
    int64_t effort = 0;   // what a moment takes before it is sampled, in triangles that keep their shape

  private:
    using Places = std::vector<VN_Vector>; // column, row and depth
    struct Seen {
        Places places;
        uint64_t state = 0, shape = 0;
    };

    static constexpr int looks = 5;
    static constexpr float end = 0.99f; // the next frame may be another shot
    static constexpr int apart = 4;     // pixels from sample to sample

    void lookAt(__VN_Model *root)
    {
        for (__VN_Model *model = root; model; model = model->brother) {
            if (vn_modelHasSurface(model) && model->nbRenTri > 0)
                lookAtSurface(*model);
            lookAt(model->son);
        }
    }

    void lookAtSurface(__VN_Model &model)
    {
        Places now = placesOf(model);
        const uint64_t state = stateOf(model);
        const auto [entry, isNew] = seen.try_emplace(&model);
        auto &[before, stateBefore, shape] = entry->second;
        const bool isRemade = model.renSource != shape || model.type == VN_MODELTYPE_META_SYSTEM;
        effort += int64_t{model.nbRenTri} * (isRemade ? 4 : 1);
        areMapsRemade |= state != stateBefore;
        if (!isNew && state != stateBefore) // what a mirror shows gets farther than the mirror
            largestUnseen = std::max(largestUnseen, mirroringOf(model) * anything());
        if (isNew)
            model.blurMove = 0;
        else if (const float way = wayOf(before, now, state != stateBefore); way > 0.1f) {
            model.blurMove = std::max(model.blurMove, way);
            largest = std::max(largest, way);
            setMovement(before, now);
        }
        model.blurred = model.blurMove > leastStreak();
        before = std::move(now);
        stateBefore = state;
        shape = model.renSource;
    }

    static float mirroringOf(const __VN_Model &model)
    {
        float most = 0;
        for (const tn *each = model.renTri; VN_ren.doreflct && each < model.renTri + model.nbRenTri; ++each)
            if (each->renderFlags & (VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION))
                most = std::max(most, each->material->reflect);
        return most;
    }

    // Of its shape and its place in the scene, wherever the camera is
    static uint64_t stateOf(const __VN_Model &model)
    {
        vn_Digest digest;
        digest.add(model.renSource);
        digest.add((model.latdep ? model.latdep : &model)->gmat, sizeof model.gmat);
        return digest.value();
    }

    void lookAtLights()
    {
        Places now;
        int64_t maps = 0;
        for (const light *source = VN_database.lights; source; source = source->next) {
            if (source->visible && vn_hasShadowMap(*source))
                maps += effort + int64_t{source->mapSize} * source->mapSize / 8;
            const VN_RGBA &colour = source->colour;
            now.insert(now.end(), {source->position,
                                   source->interest,
                                   {colour.red, colour.green, colour.blue},
                                   {source->cone, source->spread, source->penumbra},
                                   {source->start, source->end, source->umbra}});
        }
        const auto isSame = [](const VN_Vector &a, const VN_Vector &b) { return length(a - b) == 0; };
        if (!lights.empty() && !std::equal(now.begin(), now.end(), lights.begin(), lights.end(), isSame)) {
            largestUnseen = std::max(largestUnseen, anything()); // so do shadows
            areMapsRemade = true;
        }
        effort += areMapsRemade ? maps : 0;
        lights = std::move(now);
    }

    void lookAtView()
    {
        std::vector<float> now;
        for (const auto &matrix : {VN_database.viewMatrix, VN_database.projMatrix})
            now.insert(now.end(), &matrix[0][0], &matrix[0][0] + 16);
        const auto isSame = [](float a, float b) { return fabsf(a - b) <= 1e-5f * std::max(fabsf(a), 1.0f); };
        isOfAll |= !view.empty() && !std::equal(now.begin(), now.end(), view.begin(), isSame);
        view = std::move(now);
    }

    void lookAtColours()
    {
        const uint64_t now = vn_stateOfColours();
        if (colours && now != colours)
            largestUnseen = std::max(largestUnseen, unknown());
        colours = now;
    }

    // Of surfaces that are cut anew each time, of light and colours
    static float unknown() { return 2 * VN_ren.rwminmov; }
    static float anything() { return 5 * unknown(); }

    // All corners; of large triangles also points between them, since their corners may lie far outside
    static Places placesOf(const __VN_Model &model)
    {
        Places places;
        const int cuts = int(sqrtf(4096.0f / float(model.nbRenTri)));
        if (cuts < 2) {
            for (const VN_RVertex *vertex = model.renVrt; vertex < model.renVrt + model.nbRenVrt; ++vertex)
                places.push_back({vertex->screen.x, vertex->screen.y, vertex->camPosition.z});
            return places;
        }
        for (const tn *triangle = model.renTri; triangle < model.renTri + model.nbRenTri; ++triangle) {
            const VN_RVertex *const *corners = triangle->vertex;
            if (!corners[0] || !corners[1] || !corners[2])
                continue;
            const VN_Vector &from = corners[0]->camPosition, a = corners[1]->camPosition - from,
                            b = corners[2]->camPosition - from;
            for (int i = 0; i <= cuts; ++i)
                for (int k = 0; k <= cuts - i; ++k) {
                    const VN_Vector point =
                        from + a * (float(i) / float(cuts)) + b * (float(k) / float(cuts));
                    VN_Pspoint at;
                    VN_worldToPrsp1(&point, &at);
                    places.push_back({at.x, at.y, point.z});
                }
        }
        return places;
    }

    static bool isBefore(const VN_Vector &at) { return at.z <= VN_database.nearZ; }

    // In the whole picture, whatever part of it is rendered
    static bool isSeen(const VN_Vector &at)
    {
        const VN_FrameState &frame = VN_database;
        return at.x >= 0 && at.x <= float(frame.xMax) / apart && at.y >= 0 &&
               at.y <= float(frame.yMax) / apart;
    }

    // As far as they would get at this speed while the shutter is open
    float wayOf(const Places &before, const Places &now, bool movesItself)
    {
        if (before.size() != now.size())
            return unknown();
        float way = 0;
        for (size_t i = 0; i < now.size(); ++i) {
            const VN_Vector &from = before[i], &to = now[i];
            const bool hasPlace = isBefore(from) && isBefore(to);
            const float own =
                hasPlace ? (looks - 1) * apart * hypotf(to.x - from.x, to.y - from.y) : INFINITY;
            if (hasPlace && (isSeen(from) || isSeen(to)))
                way = std::max(way, own);
            else if (movesItself)
                largestUnseen = std::max(largestUnseen, own);
        }
        return way;
    }

    void setMovement(const Places &before, const Places &now)
    {
        const VN_FrameState &frame = VN_database;
        const float limits[] = {frame.winXMin, frame.winXMax, frame.winYMin, frame.winYMax};
        float box[] = {limits[1], limits[0], limits[3], limits[2]};
        for (const Places *places : {&before, &now})
            for (const VN_Vector &at : *places)
                for (int i = 0; i < 4; i += 2) { // what lies behind the camera may reach anywhere
                    const float place = i == 0 ? at.x : at.y;
                    box[i] = std::min(box[i], isBefore(at) ? std::max(place, limits[i]) : limits[i]);
                    box[i + 1] =
                        std::max(box[i + 1], isBefore(at) ? std::min(place, limits[i + 1]) : limits[i + 1]);
                }
        if (box[0] <= box[1] && box[2] <= box[3])
            exposure.setMovement(box[0], box[1], box[2], box[3]);
    }

    vn_Exposure &exposure;
    float largestUnseen = 0; // since the last look: of what isn't on the picture itself
    std::unordered_map<const __VN_Model *, Seen> seen;
    Places lights;
    std::vector<float> view;
    uint64_t colours = 0;
    bool areMapsRemade = false;
};
} // namespace

// ---- Which samples are taken when

namespace
{
// How many rounds there are, in each of which each sample is taken once: at first everywhere, then where the picture varies. At
// each moment, one pixel of `apart` both ways has one.
struct Plan {
    int first, more, apart = 1;

    explicit Plan(const Movement &movement)
    {
        // For each pixel as many samples as leave little grain; the user may want it finer or coarser
        const float least = VN_ren.rwminmov;
        const int enough = std::clamp(int(80 / least), 8, 64);
        const int sampling = VN_ren.sampling, each = sampling * sampling;
        int rounds = (enough + each - 1) / each;

        // To make slow moments ready may take about as long as to sample them, and no longer. Fast ones need their number
        const int64_t nbSamples = int64_t{VN_ren.xres} * VN_ren.yres * each;
        const bool isDear = rounds * each * movement.effort > std::max(nbSamples, int64_t{1'000'000}) ||
                            vn_cusAsking() == VN_CUS_ASKS_ALWAYS;
        const bool isFast = 5 * movement.largest / least > float(enough);
        if (isDear && !isFast)
            rounds = (rounds + 1) / 2;
        first = sampling > 1 ? 1 : isFast ? 4 : 2;
        more = rounds - first;

        // Where things are fast, pixels take other moments than their neighbours, so that thin ones leave no rows of copies. With
        // depth of field a sample spreads over its neighbours
        if (isFast && VN_database.camera.dofType == VN_DOF_NONE && vn_cusAsking() != VN_CUS_ASKS_ALWAYS)
            apart = 2;
    }
};

struct Place {
    int column, row;
};
} // namespace

// All places of a square, so that the first ones, however many, are spread evenly, beyond its borders too: each next one lies
// where there is most room.
static std::vector<Place> spreadPlaces(int side)
{
    const auto nearness = [side](int a, int b) {
        const int apart = abs(a - b), way = std::min(apart, side - apart);
        return expf(-0.5f * float(way * way));
    };
    std::vector<float> crowd(size_t(side) * side);
    std::vector<Place> places;
    while (places.size() < crowd.size()) {
        const int emptiest = int(std::min_element(crowd.begin(), crowd.end()) - crowd.begin());
        const Place next = {emptiest % side, emptiest / side};
        places.push_back(next);
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column)
                crowd[row * side + column] += nearness(column, next.column) * nearness(row, next.row);
        crowd[emptiest] = INFINITY;
    }
    return places;
}

// ---- The picture

// Returns how many times all samples are taken, as far as the progress goes. The last time is that of the sharp picture.
static int expose(const OpenShutter &shutter, const Plan &plan, vn_Exposure &exposure)
{
    const int passes = 1 + plan.first + plan.more + 1;

    // The sharp picture is no measure for what stands still where its samples lie elsewhere, or spread by a finer blur.
    if (!exposure.isOfAll && (VN_database.moment.divided > 1 || VN_database.camera.dofType != VN_DOF_NONE)) {
        const int side = VN_ren.sampling;
        for (int i = 0; i < side * side; ++i) {
            const vn_FrameMemory memory;
            shutter.standAt(0, {i, side * side * passes, side, i % side, i / side});
            exposure.add();
        }
        exposure.beginMovement();
    }

    const int step = VN_ren.sampling * plan.apart;
    const std::vector<Place> places = spreadPlaces(step);
    const int each = int(places.size()), count = each * passes;
    int number = each;
    // Each place has its moments evenly apart, and so have the first of all places together, however few these are
    const int rounds = plan.first + plan.more, nbFirst = each * plan.first;
    const auto isOfFirst = [&](int i) {
        const int start = i % each * std::max(rounds, nbFirst) / nbFirst;
        return ((start + rounds - i / each) * plan.first + rounds / (2 * each)) % rounds < plan.first;
    };
    const auto exposeRounds = [&](bool isFirst) {
        for (int i = 0; i < each * rounds; ++i) {
            if (isOfFirst(i) != isFirst)
                continue;
            const vn_FrameMemory memory;
            const auto [column, row] = places[size_t(i % each)];
            shutter.standAt((float(i) + 0.5f) / float(each * rounds), {number++, count, step, column, row});
            exposure.add();
            if (VN_pictureProgress)
                VN_pictureProgress(float(number) / float(count));
        }
    };
    exposeRounds(true);
    if (plan.more > 0 && exposure.goOnWhereItVaries())
        exposeRounds(false);
    exposure.end(plan.first, plan.more);
    return passes;
}

std::unique_ptr<vn_Exposure> vn_exposePicture(float time)
{
    VN_database.moment = {};
    vn_setWholeBounds();
    auto exposure = std::make_unique<vn_Exposure>();
    int passes;
    {
        const OpenShutter shutter(time);
        shutter.askPrograms();
        const Movement movement(shutter, *exposure);
        if (!(movement.largest > leastStreak()))
            return nullptr;
        exposure->isOfAll = movement.isOfAll;
        passes = expose(shutter, Plan(movement), *exposure);
    }
    VN_database.moment = {passes - 1, passes};
    return exposure;
}
