/*
 * Renders the shadow maps of lights by looking at the scene from the light with the renderer's own
 * camera and span code. vn_lightDepthMap saves the global render state, turns the camera to the
 * light, bins the models and fills the map in parallel bands of rows. A pixel gets a depth between
 * the nearest two surfaces on its ray. VN_ren and VN_database describe the light's view meanwhile,
 * so nothing else may rely on them until the function returns. While a vn_KeepShadowMaps exists,
 * maps of unchanged lights and models can be copied instead of rendered.
 */
#include "core/render/shading/shadow_map.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "core/geometry/digest.h"
#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/model.h"
#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/ray/eye_triangle.h"
#include "core/render/render_matrix.h"
#include "core/render/sampling/sample_spans.h"
#include "core/system/chunk.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// ---- The pixels of a map

// A row of rays, with the distances of the nearest two surfaces so far
struct MapRow {
    // Rounded up to a multiple of eight, so that meetRow can read and write eight floats at once
    // up to the last column: 13 columns take 16.
    explicit MapRow(int columns) : paddedWidth((columns + 7) / 8 * 8)
    {
        for (std::vector<float> &part : direction)
            part.resize(paddedWidth);
    }

    // Directions get unit length, so that hits are measured as distances along the ray; depth()
    // turns them back into depths with the z part.
    void begin(int firstColumn, int row)
    {
        const VN_FrameState &frame = VN_database;
        const float y = frame.gridOrigin.y + float(row) * frame.gridStep[1], z = frame.gridOrigin.z;
        for (int i = 0; i < paddedWidth; ++i) {
            const float x = frame.gridOrigin.x + float(firstColumn + i) * frame.gridStep[0];
            const float size = sqrtf(x * x + y * y + z * z);
            direction[0][i] = x / size;
            direction[1][i] = y / size;
            direction[2][i] = z / size;
        }
        nearest.assign(paddedWidth, emptyDepth);
        second.assign(paddedWidth, emptyDepth);
    }

    // The value lies halfway between the two surfaces, so that rounding neither shades the nearer
    // one by itself nor lights the farther one. Distances 4 and 6 give 5.0001, which a z direction
    // of -0.8 turns into about -4. If a ray meets a single surface, nothing lies behind it to be
    // shaded, and the pixel stays empty.
    float depth(int i) const
    {
        const bool isAlone = second[i] == emptyDepth || second[i] == nearest[i];
        const float between = nearest[i] + (second[i] - nearest[i]) / 2 + 0.0001f;
        return (isAlone ? emptyDepth : between) * direction[2][i];
    }

    static constexpr float emptyDepth = 100000;
    int paddedWidth;
    std::vector<float> direction[3], nearest, second;
};

VN_EIGHT_LANES static void meetRow(const vn_EyeTriangle &triangle, MapRow &row, int from, int to)
{
    // Starts at a multiple of eight: columns 13 to 18 are handled as 8 to 15 and 16 to 23. The
    // extra columns do no harm, since `hit` is decided for each ray.
    for (int i = from / 8 * 8; i <= to; i += 8) {
        vn_EyeRays rays;
        VN_Floats key, weights[3], nearest, second;
        VN_Ints hit;
        for (int k = 0; k < 3; ++k)
            memcpy(&rays.direction[k], &row.direction[k][i], sizeof key);
        memcpy(&nearest, &row.nearest[i], sizeof key);
        memcpy(&second, &row.second[i], sizeof key);

        triangle.intersect(rays, key, weights, hit);
        // Lanes without a hit can hold any value here, even infinity; `hit` masks them below.
        const VN_Floats t = 1.0f / key;
        const VN_Floats farther = t < nearest ? nearest : t;
        // Where triangles join, a ray hits both, but they are one surface.
        const VN_Floats gap = farther - (t < nearest ? t : nearest);
        // The farther of the new and the nearest distance competes for second place. With 4 and 9
        // stored, a hit at 6 gives 4 and 6, and a hit at 3 gives 3 and 4. A hit at 4.00001 counts
        // as the same surface and changes nothing.
        second = hit & (farther < second) & (gap > 1e-5f * farther) ? farther : second;
        nearest = hit & (t < nearest) ? t : nearest;
        memcpy(&row.nearest[i], &nearest, sizeof key);
        memcpy(&row.second[i], &second, sizeof key);
    }
}

static void fillMap(const light &source)
{
    const VN_FrameState &frame = VN_database;
    const int left = std::max(frame.colMin, 0), right = std::min(frame.colMax, source.mapSize - 1);
    const int low = std::max(frame.lineMin, 0), high = std::min(frame.lineMax, source.mapSize - 1);
    // Nothing to draw inside the map, so all of it keeps the empty depth from allocateMap.
    if (left > right || low > high)
        return;

    const vn_SpanIndex spans;
    // Each batch has its own rows of rays and writes only its own rows of the map, so the threads
    // need no locks.
    VN_parallelFor(high - low + 1, /*batchSize=*/16, [&](int64_t first, int64_t end) {
        const int bottom = low + int(first), top = low + int(end) - 1;
        std::vector<MapRow> rows(end - first, MapRow(right - left + 1));
        for (int row = bottom; row <= top; ++row)
            rows[row - bottom].begin(left, row);

        spans.visit(std::min(top, spans.highest()), bottom, [&](const vn_SampleSpan &span) {
            // What the light doesn't reach casts no shadow from it either.
            if (!vn_lightReaches(&source, span.triangle->elemIndex))
                return;
            vn_EyeTriangle triangle;
            vn_prepareTriangles(&span.triangle, /*count=*/1, &triangle);
            vn_coverSamples(span, {left, right, bottom, top}, [&](const vn_SampleWindow &covered) {
                for (int row = covered.low; row <= covered.high; ++row)
                    meetRow(triangle, rows[row - bottom], covered.left - left, covered.right - left);
            });
        });

        // Written only after all spans, since any triangle may still change the nearest two
        // distances.
        for (int row = bottom; row <= top; ++row)
            for (int column = left; column <= right; ++column)
                source.map[row][column] = rows[row - bottom].depth(column - left);
    });
}

// ---- A shadow map is a small render of its own

// Saves the renderer's state, and restores it at the end, also after an exception
class SavedRender
{
  public:
    SavedRender() : control(VN_ren), frame(VN_database), stats(VN_stats) {}
    ~SavedRender()
    {
        VN_ren = control;
        VN_database = frame;
        // This drops what the map's render has counted, except for changes made to the copy
        // itself.
        VN_stats = stats;
    }
    SavedRender(const SavedRender &) = delete;
    SavedRender &operator=(const SavedRender &) = delete;

    const VN_RenControl control;
    const VN_FrameState frame;
    VN_RenderStats stats; // changes of this copy are kept
};

// Needs the size from chooseSize, whose limit of INT16_MAX lets it fit the cast.
static void lookFrom(const light &source)
{
    VN_ren.xres = VN_ren.yres = int16_t(source.mapSize);
    VN_ren.ratio = 1;
    VN_ren.sampling = 1;
    VN_ren.prvsbfrm = VN_ren.rndsbfrm = 0;
    VN_ren.resume = 0; // it belongs to the lines of the picture
    VN_ren.rtflags = 0;
    VN_database.isForShadowMap = true;
    VN_database.moment = {};

    VN_Camera &camera = VN_database.camera;
    camera.position = source.position;
    camera.interest = source.interest;
    camera.fov = source.cone + source.spread;
    // An angle of zero would leave the projection without any width.
    if (fabsf(camera.fov) < 0.0001f)
        camera.fov = 0.0001f;
    camera.rotation.z = 0;
    // Nearer than 0.1 units in small scenes, where lamps are close to what they light
    camera.nearPlane = 0.1f * std::clamp(length(source.interest - source.position), 0.0001f, 1.0f);
    camera.farPlane = 100000;
    camera.dofType = VN_DOF_NONE;
    camera.projPlaneActive = 0;
}

// Chooses the size of a map. One that is much finer than the picture would take gigabytes without a visible effect. The
// filter keeps its width on the surfaces.
static void chooseSize(light &source)
{
    constexpr int finest = 4, enough = 2048; // pixels of the map for each sample; always allowed
    const int samples = std::max(VN_ren.xres, VN_ren.yres) * std::max<int>(VN_ren.sampling, 1);
    // With a picture of 640 x 480 and sampling 2, samples is 1280 and the limit 5120, so a wanted
    // resolution of 8000 becomes 5120.
    source.mapSize =
        std::clamp(source.mapResolution, 1, std::min(std::max(finest * samples, enough), INT16_MAX));

    // In that example the scale is 0.64, and a filterSize of 10 gets the radius int(5 * 0.64 +
    // 0.5) = 3.
    const float scale = float(source.mapSize) / float(std::max(source.mapResolution, 1));
    source.filterRadius = int(float(source.filterSize / 2) * scale + 0.5f);
    constexpr int mostInARow = 64; // pixels read in each direction for a point; more make no difference
    // Wide filters skip pixels: a radius of 200 needs a step of at least 400 / 64 = 6. The step is
    // never below 1.
    source.frameStep =
        std::max({int(float(source.filterStep) * scale + 0.5f), 2 * source.filterRadius / mostInARow, 1});
}

static void allocateMap(light &source)
{
    const int64_t size = source.mapSize;
    source.map = vn_fromArena<float *>(size);
    for (int64_t row = 0; row < size; ++row) {
        source.map[row] = vn_fromArena<float>(size);
        std::fill_n(source.map[row], size, -MapRow::emptyDepth);
    }
}

// ---- Maps that are kept between moments

namespace
{
struct KeptMap {
    uint64_t state = 0;
    std::vector<float> depths; // filled when the same state occurs again
};
} // namespace

// Null while no vn_KeepShadowMaps exists; then each map is rendered anew.
static std::unordered_map<const light *, KeptMap> *kept;

// Only one such object may exist at a time, since they share this pointer.
vn_KeepShadowMaps::vn_KeepShadowMaps()
{
    kept = new std::unordered_map<const light *, KeptMap>;
}

vn_KeepShadowMaps::~vn_KeepShadowMaps()
{
    delete kept;
    kept = nullptr;
}

// A hash of everything that a map shows; 0: unknown
static uint64_t stateOf(const light &source, const std::vector<__VN_Model *> &models)
{
    vn_Digest digest;
    for (const VN_Vector &end : {source.position, source.interest})
        digest.add(&end, sizeof end);
    digest.add(source.cone + source.spread);
    for (const __VN_Model *model : models) {
        // Metaballs can change with the same source.
        if (!model->renSource || model->type == VN_MODELTYPE_META_SYSTEM)
            return 0;
        digest.add(model);
        digest.add(model->renSource);
        digest.add(vn_sceneModel(const_cast<__VN_Model *>(model))->triFlags);
        digest.add((model->latdep ? model->latdep : model)->gmat, sizeof model->gmat);
    }
    return digest.value();
}

static void makeMap(const light &source, const std::vector<__VN_Model *> &models)
{
    vn_binModels(models);
    vn_setBounds();
    fillMap(source);
}

static void makeOrReuseMap(const light &source, const std::vector<__VN_Model *> &models)
{
    if (!kept)
        return makeMap(source, models);
    // A new light gets an entry with state 0, which never counts as the same.
    auto &[state, depths] = (*kept)[&source];
    const uint64_t now = stateOf(source, models);
    // Depths are stored only when a state repeats, so moving lights cost no memory. For a light at
    // rest, the first call renders and notes the state, the second renders and stores the depths,
    // and the third copies them.
    const bool isSame = now && now == state;
    const auto size = size_t(source.mapSize);
    if (isSame && !depths.empty()) {
        for (size_t row = 0; row < size; ++row)
            std::copy_n(&depths[row * size], size, source.map[row]);
        return;
    }
    makeMap(source, models);
    state = now;
    // Depths of an earlier state must not stay, or they would be taken for the new one at the next
    // call.
    depths.clear();
    for (size_t row = 0; isSame && row < size; ++row)
        depths.insert(depths.end(), source.map[row], source.map[row] + size);
}

bool vn_hasShadowMap(const light &source)
{
    return source.shadowType == VN_SHADOW_MAP || source.shadowType == VN_SHADOW_FILTERED_MAP;
}

void vn_lightDepthMap(light *source)
{
    // The map stays null for a light without a direction.
    source->map = nullptr;
    if (length(source->interest - source->position) == 0)
        return; // a light without a direction lights nothing

    SavedRender saved;
    // Must come before lookFrom, which overwrites the picture's resolution and sampling that the
    // size depends on.
    chooseSize(*source);
    allocateMap(*source);
    // Added to the saved copy, since VN_stats itself is overwritten by it at the end.
    saved.stats.shadowWords += int64_t(source->mapSize) * source->mapSize;

    lookFrom(*source);
    vn_initViewport();
    VN_camera();
    // Leads from the picture's view space to the light's, so it needs the picture's inverse view
    // from the saved frame; VN_database already holds the light's view. The next product adds the
    // light's projection.
    VN_mmul(saved.frame.invView, VN_database.viewMatrix, source->depthMatrix);
    VN_mmul(source->depthMatrix, VN_database.projMatrix, source->mapProjection);

    int mark;
    // Whatever is taken from this chunk from here on is given back at the end. The map was
    // allocated before the mark and survives.
    VN_chunkSaveCurrent(VN_renChunk, &mark);
    // New spans keep the light's triangles apart from the picture's, whose spans return with the
    // saved frame.
    VN_database.spans = vn_newBinnedSpans();
    vn_traverseExpandedInstance(VN_database.root);
    makeOrReuseMap(*source, vn_gatherModels(VN_database.root));
    VN_chunkReclaim(VN_renChunk, mark);
}
