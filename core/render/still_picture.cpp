#include "core/render/still_picture.h"

#include <math.h>
#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <atomic>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/geometry/digest.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/model.h"
#include "core/render/bounds.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/kept_frame.h"
#include "core/render/live_elements.h"
#include "core/render/render_flags.h"
#include "core/render/render_matrix.h"
#include "core/render/sampling/picture_effects.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"
#include "core/tt/txt3d.h"

// ---- State that affects all pixels

// Adds a record that is read while samples are coloured; `forget` clears the fields that don't affect colours
template <class Record>
static void addRecord(vn_Digest *digest, const Record &record, void (*forget)(Record &copy))
{
    alignas(Record) char bytes[sizeof(Record)];
    memcpy(bytes, &record, sizeof record); // including the padding between fields
    forget(*reinterpret_cast<Record *>(bytes));
    digest->add(bytes, sizeof bytes);
}

static bool isBlurred(const VN_Jitter &jitter)
{
    return jitter.amount > 0.01f; // by random numbers that each frame chooses
}

static bool addLight(vn_Digest *digest, const light &source)
{
    if (source.selective || isBlurred(source.jitter) || (vn_hasShadowMap(source) && source.visible))
        return false;
    addRecord<light>(digest, source, [](light &copy) {
        copy.next = nullptr;
        copy.map = nullptr;
        copy.dirty = 0;
    });
    return true;
}

// Returns 0 if pixels may change for reasons that the hash can't cover
static uint64_t stateOfView()
{
    const VN_FrameState &frame = VN_database;
    if (VN_ren.motnblur || VN_ren.onfields || VN_ren.dotabs || VN_ren.dither || VN_ren.resume ||
        frame.camera.dofType != VN_DOF_NONE)
        return 0;

    vn_Digest digest;
    for (const light *source = frame.lights; source; source = source->next)
        if (!addLight(&digest, *source))
            return 0;
    addRecord<VN_RenControl>(&digest, VN_ren, [](VN_RenControl &copy) {
        copy.rcurfrm = copy.rstrtfrm = copy.rendfrm = copy.rfrminc = 0;
        copy.rleprefx = copy.prescrpt = copy.pstscrpt = nullptr;
        copy.statfile = nullptr;
        copy.tracer = {};
    });
    digest.add(vn_renNoSpecAlpha);
    digest.add(vn_gathersPicture());
    digest.add(&frame.viewMatrix, sizeof frame.viewMatrix);
    digest.add(&frame.projMatrix, sizeof frame.projMatrix);
    digest.add(&frame.gridOrigin, sizeof frame.gridOrigin);
    digest.add(&frame.gridStep, sizeof frame.gridStep);
    for (const float limit :
         {frame.nearZ, frame.farZ, frame.winXMin, frame.winXMax, frame.winYMin, frame.winYMax})
        digest.add(limit);
    return digest.value();
}

// ---- The look of a model

namespace
{
struct MaterialState {
    uint64_t state = 0; // 0: unknown
    bool showsOthers = false;
};

// The looks of materials; each is computed once. If a picture's file has no known state, all its texels are hashed.
// While the view changes this isn't needed, since everything is sampled
class MaterialStates
{
  public:
    explicit MaterialStates(bool withTexels) : withTexels(withTexels) {}

    const MaterialState &of(const __VN_Material *material)
    {
        const auto [entry, isNew] = known.try_emplace(material);
        if (isNew)
            entry->second = make(*material);
        return entry->second;
    }

    // Its tables of powers are left out, since they depend on the exponents before them.
    void addMaterial(vn_Digest *digest, const __VN_Material &material)
    {
        const auto add = [&](size_t from, size_t to) {
            digest->add(reinterpret_cast<const char *>(&material) + from, to - from);
        };
        add(0, offsetof(__VN_Material, specularTable));
        add(offsetof(__VN_Material, reflect), offsetof(__VN_Material, next));
        add(offsetof(__VN_Material, work), offsetof(__VN_Material, decayTable));
        addTextures(digest, material.texture2D, material.texture3D);
    }

    void addTextures(vn_Digest *digest, const __VN_LclMap *first, const __VN_Texture3D *solid)
    {
        for (const __VN_LclMap *texture = first; texture; texture = texture->next) {
            addRecord<__VN_LclMap>(digest, *texture, [](__VN_LclMap &copy) {
                copy.picName = copy.name = copy.fileName = copy.frameName = nullptr;
                copy.boundKey = copy.glTexId = copy.glUpdate = 0;
            });
            if (texture->mapEntry)
                digest->add(stateOf(*texture->mapEntry));
        }
        if (!solid)
            return;
        addRecord<__VN_Texture3D>(digest, *solid, [](__VN_Texture3D &copy) { copy.name = nullptr; });
        if (solid->txt3d)
            digest->add(solid->txt3d, sizeof *solid->txt3d);
    }

  private:
    MaterialState make(const __VN_Material &material)
    {
        if (material.staticBlur || isBlurred(material.reflectBlur) || isBlurred(material.transpBlur))
            return {};
        vn_Digest digest;
        addMaterial(&digest, material);
        return {digest.value(), (material.renderFlags & VN_RENDER_NEEDS_RAYS) != 0};
    }

    uint64_t stateOf(const glb_map &map)
    {
        if (map.fileState)
            return map.fileState;
        const auto [entry, isNew] = texels.try_emplace(&map);
        if (!isNew || !map.texels || !withTexels)
            return entry->second;
        constexpr int64_t rows = 16;
        std::vector<vn_Digest> parts(size_t((map.height - 1) / rows + 1));
        const size_t texelSize = 5, border = 3 * texelSize;
        const size_t rowSize = texelSize * size_t(map.width) + border;
        VN_parallelFor(map.height, rows, [&](int64_t first, int64_t last) {
            parts[size_t(first / rows)].add(map.texels + rowSize * size_t(first),
                                            rowSize * size_t(last - first) - border);
        });
        vn_Digest all;
        all.add(map.width);
        for (const vn_Digest &digest : parts)
            all.add(digest.value());
        return entry->second = all.value();
    }

    const bool withTexels;
    std::unordered_map<const __VN_Material *, MaterialState> known;
    std::unordered_map<const glb_map *, uint64_t> texels;
};
} // namespace

uint64_t vn_stateOfColours()
{
    vn_Digest digest;
    digest.add(&VN_ren.fog, sizeof VN_ren.fog);
    digest.add(&VN_ren.fade, sizeof VN_ren.fade);

    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return digest.value();
    MaterialStates materialStates(/*withTexels=*/false);
    vn_forLiveElements<__VN_Material>(dict, VN_CHAP_MATERIALS, [&](__VN_Elem *, __VN_Material *material) {
        materialStates.addMaterial(&digest, *material);
    });
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&](__VN_Elem *, __VN_Model *model) {
        digest.add(model->shown);
        materialStates.addTextures(&digest, model->txt, model->txt3D);
    });
    return digest.value();
}

uint64_t vn_stateOfScene()
{
    vn_Digest digest;
    digest.add(vn_stateOfColours());
    digest.add(&VN_ren, sizeof VN_ren);
    digest.add(&VN_database.camera, sizeof VN_database.camera);
    for (const light *source = VN_database.lights; source; source = source->next)
        digest.add(source, sizeof *source);

    bool isKnown = true;
    if (VN_ElemDict *dict = vn_currentDict())
        vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&](__VN_Elem *, __VN_Model *model) {
            digest.add(model->gmat, sizeof model->gmat);
            digest.add(vn_shapeState(model));
            // Metaballs report changes only to their system, which then drops its triangles.
            isKnown &= model->type != VN_MODELTYPE_META_SYSTEM || model->renSource;
        });
    return isKnown ? digest.value() : 0;
}

static const float (&matrixOf(const __VN_Model *model))[4][4]
{
    return (model->latdep ? model->latdep : model)->gmat;
}

static MaterialState materialStateOf(const __VN_Model *model, MaterialStates *materialStates)
{
    // The triangles of metaballs can change while the source stays the same: a change only drops them.
    if (!model->renSource || model->type == VN_MODELTYPE_META_SYSTEM)
        return {};
    vn_Digest digest;
    digest.add(model->renSource);
    digest.add(&matrixOf(model), sizeof(float[4][4]));
    digest.add(vn_sceneModel(const_cast<__VN_Model *>(model))->triFlags);
    materialStates->addTextures(&digest, model->txt, model->txt3D);
    bool showsOthers = vn_sceneModel(const_cast<__VN_Model *>(model))->triFlags & VN_RENDER_NEEDS_RAYS;
    for (int i = 0; i < std::max(model->nbMtrl, 1); ++i) {
        const __VN_Material *material = i < model->nbMtrl ? model->mtrl[i] : nullptr;
        const MaterialState &materialState = materialStates->of(material ? material : &VN_defaultMaterial);
        if (!materialState.state)
            return {};
        digest.add(materialState.state);
        showsOthers |= materialState.showsOthers;
    }
    return {digest.value(), showsOthers};
}

// ---- Bounds in the scene

static constexpr int64_t batchSize = 16384;

// The largest distance between a smooth surface and its triangles. Rays to lights may pass that far beside the visible
// point (lighting.cpp)
static float bulgeOf(const __VN_Model *model)
{
    std::vector<float> highest(size_t(model->nbRenTri / batchSize) + 1);
    VN_parallelFor(model->nbRenTri, batchSize, [&](int64_t first, int64_t last) {
        float height = 0;
        for (int64_t i = first; i < last; ++i)
            for (const VN_RVertex *a : model->renTri[i].vertex)
                for (const VN_RVertex *b : model->renTri[i].vertex)
                    height = std::max(height, fabsf(dot(b->camPosition - a->camPosition, a->camNormal)));
        highest[size_t(first / batchSize)] = height;
    });
    return *std::max_element(highest.begin(), highest.end());
}

// Replaces a box by one that reaches farther by `width` on all sides
static void widen(VN_Vector (&corners)[8], float width)
{
    VN_Bound bound = vn_emptyBound;
    for (const VN_Vector &corner : corners)
        for (const float offset : {-width, width})
            vn_include(&bound, corner + VN_Vector{offset, offset, offset});
    for (int i = 0; i < 8; ++i)
        corners[i] = vn_cornerOf(bound, i);
}

// ---- Areas of the picture

namespace
{
// An area in pixels; left, right, low and high are included
struct Area {
    int left = 1 << 24, right = -(1 << 24), low = 1 << 24, high = -(1 << 24);

    bool isEmpty() const { return left > right || low > high; }
    int64_t size() const { return isEmpty() ? 0 : (int64_t{right} - left + 1) * (int64_t{high} - low + 1); }
    void add(const Area &other)
    {
        if (other.isEmpty())
            return;
        left = std::min(left, other.left);
        right = std::max(right, other.right);
        low = std::min(low, other.low);
        high = std::max(high, other.high);
    }
    void cut(const Area &other)
    {
        left = std::max(left, other.left);
        right = std::min(right, other.right);
        low = std::max(low, other.low);
        high = std::min(high, other.high);
    }
};
} // namespace

static constexpr Area everywhere = {-(1 << 24), 1 << 24, -(1 << 24), 1 << 24};

// The area that the convex hull of these points in the scene covers, and the pixels that share samples with it
template <size_t count>
static Area areaOf(const VN_Vector (&points)[count])
{
    float left = INFINITY, right = -INFINITY, low = INFINITY, high = -INFINITY;
    for (const VN_Vector &point : points) {
        VN_Vector seen;
        VN_rawToWorld(&point, &seen);
        if (!(seen.z <= VN_database.nearZ))
            return everywhere;
        VN_Pspoint position;
        VN_worldToPrsp2(&seen, &position);
        if (!(fabsf(position.x) < 1e6f && fabsf(position.y) < 1e6f))
            return everywhere;
        left = std::min(left, position.x);
        right = std::max(right, position.x);
        low = std::min(low, position.y);
        high = std::max(high, position.y);
    }
    constexpr float margin = 3;
    const auto sampling = float(VN_ren.sampling);
    return {int(floorf(left / sampling - margin)), int(ceilf(right / sampling + margin)),
            int(floorf(low / sampling - margin)), int(ceilf(high / sampling + margin))};
}

// ---- Shadows

static constexpr float VN_Vector::*const axes[] = {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z};

// The area where shadows of one box can fall on another one. On each plane across an axis, the shadow is the convex
// hull of the caster's projected corners. These move along straight lines from plane to plane, so the two outermost
// planes are enough.
static Area shadowArea(const VN_Vector (&caster)[8], const VN_Vector (&receiver)[8], const light &source)
{
    const bool isFar = vn_lightIsFar(&source);
    VN_Vector from = source.position;
    if (isFar)
        vn_worldToRaw(&source.direction, &from);

    Area area = everywhere;
    for (const auto axis : axes) {
        float low = INFINITY, high = -INFINITY, casterLow = INFINITY, casterHigh = -INFINITY;
        for (int i = 0; i < 8; ++i) {
            low = std::min(low, receiver[i].*axis);
            high = std::max(high, receiver[i].*axis);
            casterLow = std::min(casterLow, caster[i].*axis);
            casterHigh = std::max(casterHigh, caster[i].*axis);
        }

        // If the light shines parallel to the planes, there are no such points.
        const float margin = 1e-3f * (isFar ? 1 : casterHigh - casterLow + fabsf(from.*axis));
        const bool isAbove = isFar ? from.*axis > margin : from.*axis > casterHigh + margin;
        const bool isBelow = isFar ? from.*axis < -margin : from.*axis < casterLow - margin;
        if (isAbove)
            high = std::min(high, casterHigh);
        else if (isBelow)
            low = std::max(low, casterLow);
        else
            continue;
        if (low > high)
            return {}; // the receiver is between light and caster

        VN_Vector positions[16];
        for (int i = 0; i < 16; ++i) {
            const VN_Vector &corner = caster[i / 2];
            const VN_Vector direction = isFar ? from : corner - from;
            const float start = isFar ? corner.*axis : from.*axis;
            positions[i] =
                (isFar ? corner : from) + ((i % 2 ? high : low) - start) / (direction.*axis) * direction;
        }
        area.cut(areaOf(positions));
    }
    return area;
}

// ---- From frame to frame

namespace
{
struct ShownModel {
    MaterialState materialState;
    uint64_t source = 0;  // vn_renderSourceState of the model when the box was measured
    VN_Bound box = {};    // in the model's own space
    VN_Vector corners[8]; // of the box, in the scene
    bool hasPosition = false;
    float bulge = -1; // below 0: not computed yet

    void place(const __VN_Model *model)
    {
        if (!materialState.state || model->renSource != source)
            box = vn_renderBox(model);
        source = model->renSource;
        for (int i = 0; i < 8; ++i) {
            const VN_Vector corner = vn_cornerOf(box, i);
            vn_projectPoint(&corner, matrixOf(model), &corners[i]);
        }
        if (model->nbMtrl > 0 && model->mtrl[0]->staticBlur)
            widen(corners, model->mtrl[0]->blurWidth); // the blur reaches beyond the triangles
        hasPosition = true;
        bulge = -1;
    }
};
} // namespace

static size_t widthOfLines()
{
    return size_t(VN_database.xMax) + 1;
}

struct vn_StillPicture {
    void compare(std::span<__VN_Model *const> compared);
    void leaveOutStill();
    vn_PictureLine line(int number);
    vn_PictureLine begin(int number);
    bool matchesKept(int number, int first, const vn_PictureLine &sampled, int count);
    void forgetIfLarge();

    bool hasChanged() const { return !reusesLast || !changed.empty(); }

  private:
    Area changedArea();
    void addShadows(const VN_Vector (&caster)[8], Area *area);

    uint64_t view = 0;
    std::vector<ShownModel> shown;
    int64_t visible = 0;
    // By line and column. Each frame fills them completely, unless it reuses the last one
    std::vector<uint8_t, VN_LargeAllocator<uint8_t>> colours; // for each line red, green, blue, alpha
    std::vector<float, VN_LargeAllocator<float>> depths;      // empty unless depths are needed
    std::atomic<int> nbLines = 0;                             // number of lines that have been begun

    // The current frame
    bool reusesLast = false, isReusable = false; // whether the next frame can reuse this one
    bool isCompared = false;
    std::vector<__VN_Model *> models;
    std::vector<size_t> changed;
    std::vector<ShownModel> former; // the changed models as they were before
    Area sampled = everywhere;
};

#ifdef LUMACAST_CHECKS
static constexpr bool samplesAll = true; // and compares them with the kept pixels
#else
static constexpr bool samplesAll = false;
#endif

// After the first frame of a view it is unknown whether the view stays. The second frame is kept, and the third reuses
// it.
void vn_StillPicture::compare(std::span<__VN_Model *const> compared)
{
    const uint64_t before = std::exchange(view, stateOfView());
    const bool isSameView = view && view == before && compared.size() == shown.size();
    isCompared = true;
    reusesLast = isSameView && isReusable && nbLines == vn_renderedArea().height;
    isReusable = isSameView;
    nbLines = 0;
    models.assign(compared.begin(), compared.end());
    changed.clear();
    former.clear();

    MaterialStates materialStates(isSameView);
    shown.resize(models.size());
    for (size_t i = 0; i < models.size(); ++i) {
        ShownModel &own = shown[i];
        const MaterialState materialState = materialStateOf(models[i], &materialStates);
        const bool isStill =
            isSameView && materialState.state && materialState.state == own.materialState.state;
        if (isStill && own.hasPosition)
            continue;
        if (!isStill)
            changed.push_back(i);
        if (own.hasPosition)
            former.push_back(own);
        own.materialState = materialState;
        own.hasPosition = false;
        if (isSameView)
            own.place(models[i]);
    }
}

void vn_StillPicture::addShadows(const VN_Vector (&caster)[8], Area *area)
{
    for (size_t i = 0, next = 0; i < shown.size(); ++i) {
        if (next < changed.size() && changed[next] == i) {
            ++next; // its pixels are sampled in any case
            continue;
        }
        ShownModel &receiver = shown[i];
        const Area own = areaOf(receiver.corners);
        if (receiver.materialState.showsOthers)
            area->add(own);
        if (receiver.bulge < 0)
            receiver.bulge = bulgeOf(models[i]);
        VN_Vector wide[8]; // so that it covers all rays to lights
        std::copy_n(caster, 8, wide);
        widen(wide, receiver.bulge);
        for (const light *source = VN_ren.doshadow ? VN_database.lights : nullptr; source;
             source = source->next)
            if (source->visible && source->shadowType == VN_SHADOW_TRACED) {
                Area shaded = shadowArea(wide, receiver.corners, *source);
                shaded.cut(own);
                area->add(shaded);
            }
    }
}

Area vn_StillPicture::changedArea()
{
    for (const size_t i : changed)
        former.push_back(shown[i]);
    Area area;
    for (const ShownModel &changedModel : former)
        area.add(areaOf(changedModel.corners));

    // If there are too many pairs, one box around all changed models replaces them.
    if (constexpr size_t maxPairs = 1 << 14; former.size() * shown.size() > maxPairs) {
        VN_Bound all = vn_emptyBound;
        for (const ShownModel &changedModel : former)
            for (const VN_Vector &corner : changedModel.corners)
                vn_include(&all, corner);
        VN_Vector corners[8];
        for (int i = 0; i < 8; ++i)
            corners[i] = vn_cornerOf(all, i);
        addShadows(corners, &area);
    } else {
        for (const ShownModel &changedModel : former)
            addShadows(changedModel.corners, &area);
    }
    return area;
}

void vn_StillPicture::leaveOutStill()
{
    VN_FrameState &frame = VN_database;
    const vn_PictureArea rendered = vn_renderedArea();
    const Area picture = {rendered.left, rendered.right(), rendered.low, rendered.high()};
    sampled = everywhere;
    isReusable &= std::exchange(isCompared, false); // a frame that wasn't compared can't be reused
    if (isReusable) {
        sampled = changedArea();
        sampled.cut(picture);
    }
    const Area seen = {frame.colMin, frame.colMax, frame.lineMin, frame.lineMax};
    reusesLast &= isReusable && (changed.empty() || sampled.size() < seen.size());
    const size_t size = widthOfLines() * size_t(rendered.height);
    colours.resize(4 * size);
    depths.resize(VN_ren.zinfo || vn_gathersPicture() ? size : 0);
    if (reusesLast && !samplesAll) {
        // This includes background where a model has left
        frame.colMin = sampled.left;
        frame.colMax = sampled.right;
        frame.lineMin = sampled.low;
        frame.lineMax = sampled.high;
        if (changed.empty())
            VN_stats.visible = visible;
    }
    visible = VN_stats.visible;
}

vn_PictureLine vn_StillPicture::line(int number)
{
    const size_t width = widthOfLines(), start = width * size_t(number - vn_renderedArea().low);
    uint8_t *const red = &colours[4 * start];
    return {{red, red + width, red + 2 * width, red + 3 * width}, depths.empty() ? nullptr : &depths[start]};
}

vn_PictureLine vn_StillPicture::begin(int number)
{
    const vn_PictureLine own = line(number);
    if (!reusesLast || samplesAll) {
        const VN_RGBAZO ground = vn_background();
        const float channels[4] = {ground.r, ground.g, ground.b, ground.a};
        for (int k = 0; k < 4; ++k)
            memset(own.colours[k], int(channels[k] * 255), widthOfLines());
        if (own.depths)
            std::fill_n(own.depths, widthOfLines(), vn_noDistance);
    }
    ++nbLines;
    return own;
}

bool vn_StillPicture::matchesKept(int number, int first, const vn_PictureLine &row, int count)
{
    if (!reusesLast)
        return true;
    const vn_PictureLine own = line(number);
    for (int i = 0; i < count; ++i) {
        const bool isLeftOut = number < sampled.low || number > sampled.high || first + i < sampled.left ||
                               first + i > sampled.right;
        for (int k = 0; isLeftOut && k < 4; ++k)
            if (row.colours[k][i] != own.colours[k][first + i])
                return false;
    }
    return true;
}

// Frees the pixels of very large pictures, which would take too much memory.
void vn_StillPicture::forgetIfLarge()
{
    constexpr size_t maxBytes = 256 << 20;
    if (colours.size() <= maxBytes)
        return;
    colours = {};
    depths = {};
    isReusable = false;
}

// ---- The functions of the header

static int nbKeepers;

vn_KeepStillPixels::vn_KeepStillPixels()
{
    ++nbKeepers;
}
vn_KeepStillPixels::~vn_KeepStillPixels()
{
    --nbKeepers;
    if (vn_keptForNextFrame) // null if there was no memory for it
        vn_keptFrame().picture->forgetIfLarge();
}

static vn_StillPicture *keptPicture()
{
    return nbKeepers > 0 ? vn_keptFrame().picture.get() : nullptr;
}

bool vn_isAsInLastFrame(std::span<__VN_Model *const> models)
{
    vn_StillPicture *picture = keptPicture();
    if (!picture)
        return false;
    picture->compare(models);
    return !picture->hasChanged() && !samplesAll;
}

void vn_leaveOutStillPixels()
{
    if (vn_StillPicture *picture = keptPicture())
        picture->leaveOutStill();
}

vn_PictureLine vn_pictureLine(int line)
{
    return vn_keptFrame().picture->line(line);
}

vn_PictureLine vn_beginLine(int line)
{
    return vn_keptFrame().picture->begin(line);
}

bool vn_isAsKept(int line, int first, const vn_PictureLine &sampled, int count)
{
    return vn_keptFrame().picture->matchesKept(line, first, sampled, count);
}

vn_KeptFrame::vn_KeptFrame() : picture(std::make_unique<vn_StillPicture>()) {}
vn_KeptFrame::~vn_KeptFrame() = default;

vn_KeptFrame &vn_keptFrame()
{
    if (!vn_keptForNextFrame)
        vn_keptForNextFrame = std::make_shared<vn_KeptFrame>();
    return *static_cast<vn_KeptFrame *>(vn_keptForNextFrame.get());
}
