#include "core/matter/own_looks.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <map>
#include <span>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot_run.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

using Pictures = std::vector<__VN_LclMap *>;
using Materials = std::vector<__VN_Material *>;

static Pictures chainOf(__VN_LclMap *first)
{
    Pictures chain;
    for (; first; first = first->next)
        chain.push_back(first);
    return chain;
}

static Pictures operator+(Pictures a, const Pictures &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

static void tellWhatStays()
{
    displayStatusWarning("Some textures can't be adapted, and look different.");
}

// ---- Inherited looks. Materials, pictures and a solid texture each come from the nearest model up the hierarchy with
// some

enum Worn { MATERIALS, PICTURES, SOLID };
using Lenders = std::array<const __VN_Model *, 3>; // the lender of each kind; null: nothing is lent

static bool has(const __VN_Model *model, Worn kind)
{
    return kind == MATERIALS  ? model->nbMtrl > 0
           : kind == PICTURES ? model->txt != nullptr
                              : model->txt3D != nullptr;
}

// Returns the model whose materials or textures `model` shows, or null. `instances` are those already visited: a master
// may be a descendant of its own instance.
static __VN_Model *lenderOf(__VN_Model *model, Worn kind, std::vector<const __VN_Model *> instances = {})
{
    if (!model || has(model, kind))
        return model;
    if (model->role == VN_ALGO_INSTANCE) {
        if (std::ranges::count(instances, model))
            return nullptr;
        instances.push_back(model);
        __VN_Model *master = VN_modelMasterFromInstance(model), *lender = lenderOf(master, kind, instances);
        if (lender || has(model, MATERIALS) || (kind != MATERIALS && lenderOf(master, MATERIALS, instances)))
            return lender;
    }
    return lenderOf(model->father, kind, std::move(instances));
}

// Whether a model inherits from its father. An instance looks like its master, and inherits only if neither has a
// material
static bool inherits(__VN_Model *model, Worn kind)
{
    if (has(model, kind) || model->role != VN_ALGO_INSTANCE)
        return !has(model, kind);
    __VN_Model *master = VN_modelMasterFromInstance(model);
    return !has(model, MATERIALS) && !lenderOf(master, MATERIALS) && !lenderOf(master, kind);
}

static std::vector<__VN_Elem *> instancesOf(const __VN_Model *master)
{
    return vn_relatedElems(vn_currentDict(), VN_edGetElemFromModel(const_cast<__VN_Model *>(master), nullptr),
                           0, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER, VN_cid.id[VN_CHAP_MODELS]);
}

static Materials materialsOf(const __VN_Model *model)
{
    return model ? Materials(model->mtrl, model->mtrl + model->nbMtrl) : Materials();
}

static Pictures picturesOf(const __VN_Model *model)
{
    return chainOf(model ? model->txt : nullptr);
}

static void wear(__VN_Model *model, const Materials &materials)
{
    vn_modelSaveHistoryMaterials(model);
    vn_modelWear(model, materials);
}

static void wear(__VN_Model *model, const Pictures &pictures)
{
    vn_modelSaveHistoryTextures(model);
    vn_modelWear(model, pictures);
}

static void wear(__VN_Model *model, __VN_Texture3D *solid)
{
    if (model->txt3D)
        VN_texture3Dgdisassociate(model, model->txt3D, 1);
    if (model->nbMtrl == 0) // without a material a model can't have a solid texture
        wear(model, materialsOf(lenderOf(model, MATERIALS)));
    vn_texture3Dgassociate(model, solid);
}

static void wearCopies(__VN_Model *model, const __VN_Model *lender, Worn kind, bool moves)
{
    if (kind == MATERIALS) {
        Materials materials = materialsOf(lender);
        for (__VN_Material *&material : materials)
            material = vn_materialCopyWithTextures(material, lender, model, moves);
        wear(model, materials);
    } else if (kind == PICTURES) {
        Pictures pictures = picturesOf(lender);
        for (__VN_LclMap *&picture : pictures)
            picture = vn_textureCopyInScene(picture, model, moves);
        wear(model, pictures);
    } else {
        wear(model, vn_textureCopyInScene(lender->txt3D, moves));
    }
}

// Pictures are copied in any case, since a chain of pictures has only one owner.
static void wearAs(__VN_Model *model, const __VN_Model *lender, Worn kind)
{
    if (kind == MATERIALS)
        wear(model, materialsOf(lender));
    else if (kind == SOLID)
        wear(model, lender->txt3D);
    else
        wearCopies(model, lender, kind, true);
}

// All lenders are found before: an instance that has got a material no longer inherits the rest.
static void wearFrom(__VN_Model *model, const Lenders &lenders, bool copies)
{
    for (const Worn kind : {MATERIALS, PICTURES, SOLID})
        if (const __VN_Model *lender = lenders[kind])
            copies ? wearCopies(model, lender, kind, true) : wearAs(model, lender, kind);
}

void vn_keepInherited(__VN_Model *model, __VN_Model *father, bool copies)
{
    constexpr Worn kinds[] = {MATERIALS, PICTURES, SOLID};
    const auto isShown = [=](Worn kind) { // false for a group whose parts all have their own
        bool isAny = !model->son || model->nbdef > 0 || model->role == VN_ALGO_INSTANCE;
        for (__VN_Model *son = model->son; son; son = son->brother)
            isAny |= inherits(son, kind);
        return isAny && lenderOf(father, kind);
    };
    if (std::ranges::none_of(kinds, isShown))
        return;
    Lenders lenders = {};
    for (const Worn kind : kinds)
        if (const __VN_Model *lender = inherits(model, kind) ? lenderOf(father, kind) : nullptr;
            lender != lenderOf(model, kind))
            lenders[kind] = lender;
    wearFrom(model, lenders, copies);
}

// ---- Projections and own coordinates

static bool isRound(const __VN_LclMap &picture)
{
    return picture.method == VN_T2D_CYLINDRICAL || picture.method == VN_T2D_SPHERICAL;
}

static bool isProjected(const __VN_LclMap *picture)
{
    return picture->method <= VN_T2D_SPHERICAL && picture->method != VN_T2D_UV;
}

static bool areSame(const VN_Vector &a, const VN_Vector &b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

// A corner has only one pair of texture coordinates. Pictures can share them if they have the same projection; their
// windows may differ
static bool fitTogether(const __VN_LclMap *a, const __VN_LclMap *b)
{
    return a->method == b->method && areSame(a->rot, b->rot) && areSame(a->trans, b->trans) &&
           areSame(a->scal, b->scal);
}

// Of the pictures on the same polygons, those that can lie by texture coordinates taken from the first one's projection
static Pictures fitForCorners(const Pictures &pictures)
{
    Pictures fit;
    for (__VN_LclMap *each : pictures)
        if (each->method == VN_T2D_UV)
            return {};
        else if (isProjected(each) && (fit.empty() || fitTogether(fit[0], each)))
            fit.push_back(each);
    return fit;
}

// A periodic picture went on behind its end. Texture coordinates aren't periodic, so copies of the picture follow
// instead
static void layOften(int times, float &scale, int16_t &repeat, int16_t &alternate)
{
    alternate = alternate && repeat > 1;
    scale *= float(times);
    repeat = int16_t(times * repeat);
}

// With texture coordinates, the slopes of a bump map follow the edges of the polygons
static bool isBumpy(const __VN_LclMap *picture)
{
    return picture->roughness != 0;
}

// Whether keys or a formula drive an attribute: they would overwrite a new value
static bool isDriven(const __VN_Elem *texture, int first, int last)
{
    if (!texture)
        return false;
    for (const VN_ARelation &relation : vn_relations(texture->forward))
        if (relation.id >= first && relation.id <= last)
            return true;
    return vn_isDrivenByFormula(texture, first, last);
}

static bool isDriven(__VN_LclMap *picture, int attribute)
{
    return isDriven(VN_edGetElemFromTexture2D(picture, nullptr), attribute, attribute);
}

static bool isProjectionDriven(__VN_LclMap *picture)
{
    return isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_ROTATION) ||
           isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_SCALING) ||
           isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_TRANSLATION);
}

vn_Unrolled vn_unrolled(__VN_LclMap *picture)
{
    const float offset = picture->uOffset, scale = picture->uScale;
    const bool slides = isDriven(picture, VN_ATTR_TEXTURE2D_U_OFFSET),
               grows = isDriven(picture, VN_ATTR_TEXTURE2D_U_SCALE);
    if (!isRound(*picture))
        return {0, 0, 1, true};
    if (std::fabs(scale) != 1)
        return {std::min(offset, offset + scale), std::fabs(scale), 1, !slides && !grows};

    const int group = VN_fcvGetRelGrpFromType(VN_FCV_TEXTURE2D_U_OFFSET);
    __VN_Elem *elem = VN_edGetElemFromTexture2D(picture, nullptr);
    const fcurve *curve = slides ? VN_edFindFcv(elem, group, VN_ATTR_TEXTURE2D_U_OFFSET) : nullptr;
    fcurve read = curve ? *curve : fcurve{}; // a copy, since curves remember what was set by hand
    read.held = 0;
    float least = offset, most = offset;
    const vn_FilmFrames sliding = curve ? vn_framesOf({curve}) : vn_FilmFrames{0, -1};
    for (int frame = sliding.first; frame <= sliding.last; ++frame) {
        const float then = VN_fcurveFrameValue(&read, frame);
        least = std::min(least, then);
        most = std::max(most, then);
    }
    const float rounds = 2 + std::ceil(most - least);
    const bool fits = rounds * float(picture->uRepeat) <= INT16_MAX;
    return {scale > 0 ? most : least - 2, 2, fits ? int(rounds) : 2, fits && !grows && (curve || !slides)};
}

// Whether a picture looks different by texture coordinates: animation of its projection ends, and a picture that is
// longer than its round no longer overlaps itself.
static bool changesByCorners(__VN_LclMap *picture)
{
    return isBumpy(picture) || isProjectionDriven(picture) || !vn_unrolled(picture).isWhole ||
           (isRound(*picture) && std::fabs(picture->uScale) > 1);
}

// Whether a polygon lies across the axis of a round picture, like the top of a box: its corners say nothing about its
// middle.
static bool isAnyAcross(const __VN_LclMap *round, const VN_Mesh *mesh, int material)
{
    return isRound(*round) &&
           std::any_of(mesh->polygons, mesh->polygons + mesh->nbPolygons, [=](const VN_Polygon &each) {
               float least = FLT_MAX, most = -FLT_MAX;
               for (const VN_Node &corner : std::span(each.nodes, size_t(each.nbNodes)))
                   if (corner.vertex >= 0) {
                       least = std::min(least, corner.u);
                       most = std::max(most, corner.u);
                   }
               return (material == -1 || each.material == material) && most - least > 0.5f;
           });
}

// Whether instances with materials or textures of their own show pictures by the texture coordinates of their master.
static bool isAnyOnInstances(__VN_Model *master)
{
    for (const __VN_Elem *elem : instancesOf(master)) {
        auto *instance = static_cast<__VN_Model *>(elem->data);
        Pictures own;
        if (const __VN_Model *painted = lenderOf(instance, PICTURES); painted != lenderOf(master, PICTURES))
            own = picturesOf(painted);
        if (const __VN_Model *wearer = lenderOf(instance, MATERIALS); wearer != lenderOf(master, MATERIALS))
            for (const __VN_Material *material : materialsOf(wearer))
                own = own + chainOf(material->texture2D);
        if (std::ranges::count(own, VN_T2D_UV, &__VN_LclMap::method))
            return true;
    }
    return false;
}

// Stores a projection in the texture coordinates of the model's first shape. False: a part of it, or an instance, will
// look different
static bool takeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *picture, int material)
{
    VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                                VN_GEOTARGET_GEOMETRY);
    vn_modelTakeProjection(model, source, picture, material);
    return !isAnyAcross(picture, static_cast<VN_Mesh *>(model->data[0]), material) &&
           !isAnyOnInstances(model);
}

// The window of the picture stays.
static void layByCorners(__VN_LclMap *picture)
{
    if (const int rounds = vn_unrolled(picture).rounds; rounds > 1)
        layOften(rounds, picture->uScale, picture->uRepeat, picture->uAlternate);
    picture->method = VN_T2D_UV;
    picture->uWrap = picture->vWrap = 0;
    picture->glUpdate = 7; // shaded views show round pictures twice
    VN_updTxt2dEffects(picture);
    VN_texture2DSetDirty(picture);
}

// ---- Positions of textures

namespace
{
// The position of a texture: pictures use the first two fields, solid textures the last three
struct Place {
    int method;
    VN_Vector rotation, scale, translation;

    bool operator==(const Place &other) const
    {
        return method == other.method && areSame(rotation, other.rotation) && areSame(scale, other.scale) &&
               areSame(translation, other.translation);
    }
};
using Places = std::vector<Place>;
} // namespace

static Place placeOf(const __VN_LclMap *picture)
{
    return {picture->method, picture->rot, {}, {}};
}

static Place placeOf(const __VN_Texture3D *solid)
{
    return {0, solid->rotation, solid->scale, solid->translation};
}

static Places placesNow(const __VN_Material *material)
{
    Places places;
    for (const __VN_LclMap *each : chainOf(material->texture2D))
        places.push_back(placeOf(each));
    if (material->texture3D)
        places.push_back(placeOf(material->texture3D));
    return places;
}

static void put(__VN_LclMap *picture, const Place &place)
{
    if (place == placeOf(picture))
        return;
    if (place.method != picture->method)
        layByCorners(picture);
    picture->rot = place.rotation;
    VN_texture2DSetDirty(picture);
}

static void put(__VN_Texture3D *solid, const Place &place)
{
    if (place == placeOf(solid))
        return;
    solid->rotation = place.rotation;
    solid->scale = place.scale;
    solid->translation = place.translation;
    VN_updTxt3dTurb(solid);
    VN_texture3DSetDirty(solid);
}

static void put(__VN_Material *material, const Places &places)
{
    auto place = places.begin();
    for (__VN_LclMap *each : chainOf(material->texture2D))
        put(each, *place++);
    if (material->texture3D)
        put(material->texture3D, *place);
}

// Splits a matrix into unit axes and their lengths. False: the matrix skews or mirrors
static bool takeAxes(float axes[4][4], float (&size)[3])
{
    VN_Vector rows[3];
    for (int i = 0; i < 3; ++i) {
        rows[i] = {axes[i][0], axes[i][1], axes[i][2]};
        size[i] = length(rows[i]);
        for (int k = 0; k < 3 && size[i] > 0; ++k)
            axes[i][k] /= size[i];
    }
    bool isSquare = VN_matrixDeterminant3(axes) > 0;
    for (int i = 0; i < 3; ++i)
        isSquare &= std::fabs(dot(rows[i], rows[(i + 1) % 3])) <= 1e-4f * size[i] * size[(i + 1) % 3];
    return isSquare;
}

// Solid textures fill a space, so they must show in the new space what they show in the old one, to which `back` leads.
// Returns false if the texture can't follow, because `back` skews or something drives it
static bool findPlace(__VN_Texture3D *solid, const float back[4][4], Place *place)
{
    float pattern[4][4], size[3];
    VN_matrixMultiply(back, solid->tform, pattern);
    const VN_Vector translation = {pattern[3][0], pattern[3][1], pattern[3][2]};
    *place = placeOf(solid);
    if (!takeAxes(pattern, size) || isDriven(VN_edGetElemFromTexture3D(solid, nullptr),
                                             VN_ATTR_TEXTURE3D_SCALING, VN_ATTR_TEXTURE3D_TRANSLATION))
        return VN_matrixEqual(back, VN_identite);
    VN_matrixExtractXyzRotation(pattern, &place->rotation);
    place->scale = {size[0], size[1], size[2]};
    place->translation = translation;
    return true;
}

// ---- New models

std::vector<vn_Look> vn_looksOf(__VN_Model *model)
{
    __VN_Model *wearer = lenderOf(model, MATERIALS);
    Materials materials = materialsOf(wearer);
    if (materials.empty())
        materials.push_back(nullptr);
    std::vector<vn_Look> looks;
    for (__VN_Material *material : materials)
        looks.push_back({material, model, wearer, lenderOf(model, PICTURES), lenderOf(model, SOLID)});
    return looks;
}

static __VN_Texture3D *solidOf(const vn_Look &look)
{
    __VN_Texture3D *own = look.material ? look.material->texture3D : nullptr;
    return own ? own : look.filled ? look.filled->txt3D : nullptr;
}

// Looks with a solid texture are equal only on the same model, since the texture fills the space of each model.
bool vn_Look::operator==(const vn_Look &other) const
{
    return material == other.material && painted == other.painted && filled == other.filled &&
           (shown == other.shown || !solidOf(*this));
}

static Pictures picturesOf(const vn_Look &look)
{
    return chainOf(look.material ? look.material->texture2D : nullptr) + picturesOf(look.painted);
}

void vn_meshTakeProjections(VN_Mesh *part, const __VN_Model *model, __VN_Model *shown)
{
    float into[4][4];
    vn_intoPlacement(shown->gmat, into);
    VN_matrixMultiply(model->gmat, into, into);
    const std::vector<vn_Look> looks = vn_looksOf(shown);
    for (size_t i = 0; i < looks.size(); ++i)
        if (const Pictures fit = fitForCorners(picturesOf(looks[i])); !fit.empty()) {
            const int material = looks.size() == 1 ? -1 : int(i);
            vn_meshTakeProjection(part, shown, fit[0], material, model == shown ? nullptr : into);
            if (isAnyAcross(fit[0], part, material))
                tellWhatStays();
        }
}

// Adds the textures that lay over all materials of a part to this material.
static void paintOver(__VN_Material *material, const vn_Look &look, __VN_Model *made)
{
    for (__VN_LclMap *over : picturesOf(look.painted))
        vn_materialAddTexture(material, vn_textureCopyInScene(over, made, true));
    if (look.filled && !material->texture3D)
        vn_texture3Dlassociate(material, vn_textureCopyInScene(look.filled->txt3D, true));
}

// Keeps a solid texture in its place in the world. False: it can't follow
static bool moveSolid(__VN_Texture3D *solid, const __VN_Model &from, const __VN_Model &to)
{
    float back[4][4];
    vn_intoPlacement(from.gmat, back);
    VN_matrixMultiply(to.gmat, back, back);
    Place place;
    const bool follows = findPlace(solid, back, &place);
    put(solid, place);
    return follows;
}

void vn_copyLooks(const std::vector<vn_Look> &looks, __VN_Model *made, vn_LookCopy how)
{
    const bool moves = how != VN_LOOKS_OF_NOW, byCorners = how == VN_LOOKS_BY_CORNERS;
    if (looks.empty() || (!looks[0].wearer && !byCorners))
        return;

    const bool isMesh = made->type == VN_MODELTYPE_MESH;
    bool isAnyLeft = false;
    for (const vn_Look &look : looks) {
        __VN_Material *copy = look.material
                                  ? vn_materialCopyWithTextures(look.material, look.wearer, made, moves)
                                  : vn_materialCopyInScene(&VN_defaultMaterial);
        VN_materialAssociate(made, copy, 1, 0, VN_T2D_UV);
        if (!byCorners)
            continue;
        paintOver(copy, look, made);
        const Pictures pictures = chainOf(copy->texture2D);
        if (isMesh)
            for (__VN_LclMap *each : fitForCorners(pictures)) {
                isAnyLeft |= changesByCorners(each);
                layByCorners(each);
            }
        isAnyLeft |= isMesh ? std::any_of(pictures.begin(), pictures.end(), isProjected) : !pictures.empty();
        if (copy->texture3D)
            isAnyLeft |= !moveSolid(copy->texture3D, *look.shown, *made);
    }
    if (!byCorners)
        vn_modelMakeMaterialCurrent(made, looks[0].wearer->curMtrl);
    if (isAnyLeft)
        tellWhatStays();
    for (const Worn kind : {PICTURES, SOLID})
        if (const __VN_Model *lender = kind == PICTURES ? looks[0].painted : looks[0].filled;
            lender && !byCorners)
            wearCopies(made, lender, kind, moves);
}

// ---- Changes of points

namespace
{
struct SharedCopy {
    const __VN_Material *source;
    Places places;
    __VN_Material *copy;
};
} // namespace

static std::vector<SharedCopy> sharedCopies;
static int sharing = 0;

vn_SharedLooks::vn_SharedLooks()
{
    ++sharing;
}

vn_SharedLooks::~vn_SharedLooks()
{
    if (--sharing == 0)
        sharedCopies.clear();
}

// The number of materials and models that have a texture of their own right, not by inheritance
static size_t nbWearers(const __VN_Elem *texture, VN_RelationType onMaterials, VN_RelationType onModels)
{
    return vn_wearers<__VN_Material>(texture, onMaterials, VN_CHAP_MATERIALS).size() +
           vn_wearers<__VN_Model>(texture, onModels, VN_CHAP_MODELS).size();
}

static size_t nbWearers(__VN_LclMap *picture)
{
    return nbWearers(VN_edGetElemFromTexture2D(picture, nullptr), VN_REL_LOCAL_TEXTURE2D,
                     VN_REL_GLOBAL_TEXTURE2D);
}

static size_t nbWearers(__VN_Texture3D *solid)
{
    return nbWearers(VN_edGetElemFromTexture3D(solid, nullptr), VN_REL_LOCAL_TEXTURE3D,
                     VN_REL_GLOBAL_TEXTURE3D);
}

static bool sharesTextures(const __VN_Material *material)
{
    const Pictures pictures = chainOf(material->texture2D);
    return (material->texture3D && nbWearers(material->texture3D) > 1) ||
           std::any_of(pictures.begin(), pictures.end(), [](auto *each) { return nbWearers(each) > 1; });
}

// Turns the box of a picture with the points. False: the box would be skewed, or a round picture stretched or moved
static bool turnBox(const __VN_LclMap &picture, const float back[4][4], VN_Vector *rotation)
{
    float former[4][4], turn[4][4], axes[4][4], size[3];
    VN_matrixXyzRotation(&picture.rot, former);
    VN_matrixMultiplySub3(back, former, turn);
    VN_matrixTranspose(turn, axes);
    const bool isSquare = takeAxes(axes, size);
    VN_matrixTranspose(axes, turn);
    const bool isTurned = !VN_matrixEqual(turn, former);
    *rotation = picture.rot;
    if (isTurned)
        VN_matrixExtractXyzRotation(turn, rotation);
    if (!isRound(picture))
        return isSquare;
    const auto isLong = [&](int axis) { return std::fabs(size[axis] - size[0]) > 1e-4f * size[0]; };
    const bool isMoved = isTurned || back[3][0] != 0 || back[3][1] != 0 || back[3][2] != 0;
    return isSquare && !isLong(2) && !(picture.method == VN_T2D_SPHERICAL && isLong(1)) &&
           !(isMoved &&
             !areSame(picture.trans, {})); // the box reaches as far from its centre as the model
}

namespace
{
class Carrying
{
  public:
    // The pictures are projected on `source`: the model itself, or the one that it was copied from.
    Carrying(__VN_Model *carried, __VN_Model *source, const float change[4][4])
        : model(carried), source(source), bends(!change || !VN_matrixInverse(change, back))
    {
    }

    void run()
    {
        __VN_Model *const wearer = lender(MATERIALS), *const painted = lender(PICTURES),
                          *const filled = lender(SOLID);
        const Materials materials = materialsOf(wearer);
        const Pictures over = picturesOf(painted);

        Pictures all = over;
        for (const __VN_Material *material : materials)
            all = all + chainOf(material->texture2D);
        const bool wholly = isAnyStuck(over) && takeCorners(all, all, -1);
        std::vector<Places> places;
        for (size_t i = 0; i < materials.size(); ++i) {
            const Pictures own = chainOf(materials[i]->texture2D);
            places.push_back(
                isOfMaster(materials[i])
                    ? placesNow(materials[i])
                    : placesOf(own, materials[i]->texture3D, wholly || takeCorners(own, own + over, int(i))));
        }
        const Places above = placesOf(over, nullptr, wholly);
        for (__VN_LclMap *each : all) // so that their supports are measured again
            VN_texture2DSetDirty(each);
        wearMaterials(wearer, materials, places);
        wearPictures(painted, over, above);
        wearSolid(filled);
        if (isAnyLeft)
            tellWhatStays();
    }

  private:
    __VN_Model *const model, *const source;
    float back[4][4];
    const bool bends;
    bool isAnyLeft = false;

    // The model that lends materials or textures; null if an instance shares them with its master, and so follows it.
    __VN_Model *lender(Worn kind) const
    {
        __VN_Model *found = lenderOf(model, kind);
        return model->role == VN_ALGO_INSTANCE && found == lenderOf(source, kind) ? nullptr : found;
    }
    bool isOfMaster(const __VN_Material *material) const
    {
        const Materials its = materialsOf(lenderOf(source, MATERIALS));
        return model->role == VN_ALGO_INSTANCE && std::ranges::count(its, material);
    }

    // Whether a picture can't stay a projection.
    bool isStuck(const __VN_LclMap *picture) const
    {
        VN_Vector rotation;
        return isProjected(picture) && (bends || !turnBox(*picture, back, &rotation));
    }
    bool isAnyStuck(const Pictures &pictures) const
    {
        return std::any_of(pictures.begin(), pictures.end(), [this](auto *each) { return isStuck(each); });
    }

    // Stores the projection in the corners of polygons with this material, on which all pictures of `beside` lie
    bool takeCorners(const Pictures &pictures, const Pictures &beside, int material)
    {
        Pictures stuck;
        std::copy_if(pictures.begin(), pictures.end(), std::back_inserter(stuck),
                     [this](const __VN_LclMap *each) { return isStuck(each); });
        const auto isTaken = [](const __VN_LclMap *each) { return each->method == VN_T2D_UV; };
        const auto canLie = [&](__VN_LclMap *each) {
            return fitTogether(stuck[0], each) && !isProjectionDriven(each) && vn_unrolled(each).isWhole;
        };
        if (stuck.empty() || model->type != VN_MODELTYPE_MESH ||
            std::any_of(beside.begin(), beside.end(), isTaken) ||
            !std::all_of(stuck.begin(), stuck.end(), canLie))
            return false;
        isAnyLeft |= !takeProjection(model, source, stuck[0], material);
        return true;
    }

    // The position of a texture after the change
    Place placeOf(__VN_LclMap *picture, bool byCorners)
    {
        Place place = ::placeOf(picture);
        if (!isProjected(picture))
            return place;
        const bool follows = !bends && turnBox(*picture, back, &place.rotation);
        if (!follows && byCorners) {
            isAnyLeft |= changesByCorners(picture);
            return {VN_T2D_UV, picture->rot, {}, {}};
        }
        const bool isTurned = !areSame(place.rotation, picture->rot);
        if (isTurned && isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_ROTATION))
            place.rotation = picture->rot;
        isAnyLeft |= !follows || (isTurned && areSame(place.rotation, picture->rot));
        return place;
    }
    Place placeOf(__VN_Texture3D *solid)
    {
        Place place = ::placeOf(solid);
        isAnyLeft |= bends || !findPlace(solid, back, &place);
        return place;
    }
    Places placesOf(const Pictures &pictures, __VN_Texture3D *solid, bool byCorners)
    {
        Places places;
        for (__VN_LclMap *each : pictures)
            places.push_back(placeOf(each, byCorners));
        if (solid)
            places.push_back(placeOf(solid));
        return places;
    }

    // ---- Other models with the same looks

    static bool borrows(__VN_Model *son, Worn kind)
    {
        const bool isSeen = son->nbdef > 0 || son->son || son->role == VN_ALGO_INSTANCE;
        return isSeen && inherits(son, kind);
    }
    static bool lends(const __VN_Model *model, Worn kind)
    {
        bool isLent = false;
        for (__VN_Model *son = model->son; son; son = son->brother)
            isLent |= borrows(son, kind);
        return isLent;
    }
    bool isOnlyMine(const __VN_Model *lender, Worn kind) const
    {
        return lender == model && !lends(model, kind);
    }
    // The sons of a master show the look of its instance, too. They can't get another one there
    void tellOfSons(Worn kind) { isAnyLeft |= model->role == VN_ALGO_INSTANCE && lends(source, kind); }
    // An instance keeps all that it inherits, since inheritance ends with its first material.
    static Lenders lendersOf(__VN_Model *son, const __VN_Model *lender, Worn kind)
    {
        Lenders lenders = {};
        if (son->role == VN_ALGO_INSTANCE && kind != PICTURES)
            for (const Worn each : {MATERIALS, PICTURES, SOLID})
                lenders[each] = inherits(son, each) ? lenderOf(son, each) : nullptr;
        lenders[kind] = lender;
        return lenders;
    }
    // The sons get as their own what they inherited, and so does the model. Instances with a look of their own no
    // longer show it on these sons
    void leaveToSons(const __VN_Model *lender, Worn kind)
    {
        const __VN_Model *top = lends(model, kind) ? model : model == lender ? nullptr : model->father;
        for (__VN_Model *son = model->son; son; son = son->brother)
            if (borrows(son, kind))
                wearFrom(son, lendersOf(son, lender, kind), false);
        for (; top; top = top == lender ? nullptr : top->father)
            for (const __VN_Elem *elem : instancesOf(top)) {
                const auto *instance = static_cast<const __VN_Model *>(elem->data);
                const bool isAlike = kind == MATERIALS && materialsOf(instance) == materialsOf(lender);
                isAnyLeft |= has(instance, kind) && !isAlike;
            }
    }

    // The instances of the model that use the material: they show the same points
    std::vector<__VN_Model *> instancesWith(__VN_Material *material, bool *isOthers) const
    {
        std::vector<__VN_Model *> instances;
        for (__VN_Model *each : vn_wearers<__VN_Model>(VN_edGetElemFromMaterial(material, nullptr),
                                                       VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
            if (each->role == VN_ALGO_INSTANCE && VN_modelMasterFromInstance(each) == model)
                instances.push_back(each);
            else
                *isOthers |= each != model;
        return instances;
    }

    // ---- Materials and textures after the change

    void wearMaterials(const __VN_Model *lender, const Materials &materials,
                       const std::vector<Places> &places)
    {
        Materials now = materials;
        std::vector<__VN_Model *> alike = {model};
        for (size_t i = 0; i < materials.size(); ++i) {
            __VN_Material *const material = materials[i];
            if (places[i] == placesNow(material))
                continue;
            tellOfSons(MATERIALS);
            bool isOthers = !isOnlyMine(lender, MATERIALS) || sharesTextures(material);
            const std::vector<__VN_Model *> instances = instancesWith(material, &isOthers);
            const auto known =
                std::find_if(sharedCopies.begin(), sharedCopies.end(), [&](const SharedCopy &each) {
                    return each.source == material && each.places == places[i];
                });
            if (!isOthers) {
                put(material, places[i]);
                if (known != sharedCopies.end())
                    giveUpCopy(known->copy, material);
                std::erase_if(sharedCopies, [=](const SharedCopy &each) { return each.source == material; });
                continue;
            }
            if (known != sharedCopies.end()) {
                now[i] = known->copy;
            } else {
                now[i] = vn_materialCopyWithTextures(material, lender, model, true);
                put(now[i], places[i]);
                if (sharing)
                    sharedCopies.push_back({material, places[i], now[i]});
            }
            alike.insert(alike.end(), instances.begin(), instances.end());
        }
        if (now == materials)
            return;

        leaveToSons(lender, MATERIALS);
        for (__VN_Model *each : alike)
            exchange(each, each == model ? materials : materialsOf(each), materials, now);
    }

    static void exchange(__VN_Model *wearer, Materials worn, const Materials &former, const Materials &now)
    {
        for (__VN_Material *&material : worn)
            if (const auto found = std::find(former.begin(), former.end(), material); found != former.end())
                material = now[size_t(found - former.begin())];
        wear(wearer, worn);
    }

    // All users of the original have changed alike: they use it again in place of the copy, since others may know its
    // name
    static void giveUpCopy(__VN_Material *copy, __VN_Material *original)
    {
        for (__VN_Model *wearer : vn_wearers<__VN_Model>(VN_edGetElemFromMaterial(copy, nullptr),
                                                         VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
            exchange(wearer, materialsOf(wearer), {copy}, {original});
        VN_edDisposeMaterial(copy, 1);
    }

    // Whether an instance no longer inherits from the lender, because it now has a material of its own
    bool hasLost(const __VN_Model *lender, Worn kind) const
    {
        return lender && lenderOf(model, kind) != lender;
    }

    void wearPictures(const __VN_Model *lender, const Pictures &pictures, const Places &places)
    {
        bool changes = false, isShared = !isOnlyMine(lender, PICTURES);
        for (size_t i = 0; i < pictures.size(); ++i) {
            changes |= !(places[i] == ::placeOf(pictures[i]));
            isShared |= nbWearers(pictures[i]) > 1;
        }
        if (!changes && !hasLost(lender, PICTURES))
            return;
        tellOfSons(PICTURES);
        if (isShared) {
            leaveToSons(lender, PICTURES);
            wearCopies(model, lender, PICTURES, true);
        }
        __VN_LclMap *picture = model->txt;
        for (const Place &place : places) {
            put(picture, place);
            picture = picture->next;
        }
    }

    void wearSolid(const __VN_Model *lender)
    {
        if (!lender)
            return;
        const Place place = placeOf(lender->txt3D);
        if (place == ::placeOf(lender->txt3D) && !hasLost(lender, SOLID))
            return;
        tellOfSons(SOLID);
        if (!isOnlyMine(lender, SOLID) || nbWearers(lender->txt3D) > 1) {
            leaveToSons(lender, SOLID);
            wearCopies(model, lender, SOLID, true);
        }
        put(model->txt3D, place);
    }
};
} // namespace

void vn_carryLooks(__VN_Model *model, const float change[4][4])
{
    if (model->nbdef == 0 || (change && VN_matrixEqual(change, VN_identite)))
        return;
    const vn_HistoryStep step;
    for (const __VN_Elem *instance : instancesOf(model)) // instances show the same points
        Carrying(static_cast<__VN_Model *>(instance->data), model, change).run();
    Carrying(model, model, change).run();
}

static bool hasRestOf(const __VN_Model *copy, const __VN_Model *source)
{
    const auto *own = static_cast<const VN_Mesh *>(vn_restGeometry(copy)),
               *former = static_cast<const VN_Mesh *>(vn_restGeometry(source));
    return own->nbVertices != former->nbVertices ||
           std::equal(own->vertices, own->vertices + own->nbVertices, former->vertices,
                      [](const VN_Vertex &a, const VN_Vertex &b) { return areSame(a.position, b.position); });
}

void vn_keepProjections(__VN_Model *copy, __VN_Model *source)
{
    if (copy->type == VN_MODELTYPE_MESH && source->type == VN_MODELTYPE_MESH && copy->nbdef > 0 &&
        source->nbdef > 0 && !hasRestOf(copy, source))
        Carrying(copy, source, nullptr).run();
}

// ---- One picture gets texture coordinates

namespace
{
// The part of a model that shows a picture
struct Shown {
    int material;      // index of the material whose polygons show it; -1: all polygons
    Pictures pictures; // all pictures on these polygons
};
} // namespace

static bool holds(const Pictures &pictures, const __VN_LclMap *picture)
{
    return std::find(pictures.begin(), pictures.end(), picture) != pictures.end();
}

static std::vector<Shown> whereShown(__VN_Model *model, const __VN_LclMap *picture)
{
    const Pictures over = picturesOf(lenderOf(model, PICTURES));
    const Materials materials = materialsOf(lenderOf(model, MATERIALS));
    std::vector<Shown> places;
    Pictures all = over;
    for (size_t i = 0; i < materials.size(); ++i) {
        const Pictures own = chainOf(materials[i]->texture2D);
        all = all + own;
        if (holds(own, picture))
            places.push_back({materials.size() == 1 ? -1 : int(i), own + over});
    }
    return holds(over, picture) ? std::vector<Shown>{{-1, all}} : places;
}

std::vector<__VN_Model *> vn_modelsWithTexture(const __VN_LclMap *picture)
{
    std::vector<__VN_Model *> models;
    const VN_ElemList &chapter = vn_chapterOfKind(vn_currentDict(), VN_CHAP_MODELS);
    for (int i = 0; i < chapter.nbElems; ++i)
        if (__VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), VN_cid.id[VN_CHAP_MODELS], i))
            if (auto *model = static_cast<__VN_Model *>(elem->data);
                model && !whereShown(model, picture).empty())
                models.push_back(model);
    return models;
}

static bool isLaid(const std::vector<Shown> &places)
{
    return std::any_of(places.begin(), places.end(), [](const Shown &place) {
        return std::any_of(place.pictures.begin(), place.pictures.end(),
                           [](const __VN_LclMap *each) { return each->method == VN_T2D_UV; });
    });
}

// Whether a model can go on showing the picture when it lies by texture coordinates. `others`: models other than the
// edited one can, too. Instances use the texture coordinates of their master
static bool canFollow(__VN_Model *model, const __VN_LclMap *picture, const __VN_Model *edited, bool others)
{
    const std::vector<Shown> places = whereShown(model, picture);
    if (model->role != VN_ALGO_INSTANCE)
        return model == edited ||
               (others && model->type == VN_MODELTYPE_MESH && !places.empty() && !isLaid(places));
    __VN_Model *master = VN_modelMasterFromInstance(model);
    const auto isSame = [](const Shown &a, const Shown &b) { return a.material == b.material; };
    return master && std::ranges::equal(places, whereShown(master, picture), isSame) &&
           canFollow(master, picture, edited, others);
}

// Models that share a material share its copy, too.
static void goOnWithCopy(__VN_Model *model, const __VN_LclMap *picture,
                         std::map<const __VN_Material *, __VN_Material *> *copies)
{
    const __VN_Model *wearer = lenderOf(model, MATERIALS), *painted = lenderOf(model, PICTURES);
    if (holds(picturesOf(painted), picture))
        wearCopies(model, painted, PICTURES, true);
    const Materials former = materialsOf(wearer);
    Materials now = former;
    for (__VN_Material *&material : now)
        if (holds(chainOf(material->texture2D), picture)) {
            __VN_Material *&copy = (*copies)[material];
            if (!copy)
                copy = vn_materialCopyWithTextures(material, wearer, model, true);
            material = copy;
        }
    if (now != former)
        wear(model, now);
}

void vn_layByCorners(__VN_LclMap *picture, __VN_Model *edited)
{
    const vn_HistoryStep step;
    const bool isMesh = edited->type == VN_MODELTYPE_MESH, changes = changesByCorners(picture);
    bool isWhole = !changes && !isLaid(whereShown(edited, picture));
    std::vector<__VN_Model *> leaving;
    for (__VN_Model *model : vn_modelsWithTexture(picture))
        if (!canFollow(model, picture, edited, isMesh && !changes))
            leaving.push_back(model);
    std::ranges::stable_partition( // models that inherit their materials come last: they follow their lenders
        leaving, [](__VN_Model *each) { return lenderOf(each, MATERIALS) == each; });
    std::map<const __VN_Material *, __VN_Material *> copies;
    for (__VN_Model *model : leaving)
        goOnWithCopy(model, picture, &copies);

    if (!isMesh) { // a surface has coordinates of its own, which the whole picture covers
        picture->method = VN_T2D_UV;
        picture->uvSwap = 0;
        picture->uScale = picture->vScale = 1;
        picture->uOffset = picture->vOffset = 0;
        picture->glUpdate = 7;
        VN_txt2dSetWrap(edited, picture);
        return VN_texture2DSetDirty(picture);
    }
    for (__VN_Model *model : vn_modelsWithTexture(picture)) {
        if (model->role == VN_ALGO_INSTANCE)
            continue;
        for (const Shown &place : whereShown(model, picture))
            isWhole &= takeProjection(model, model, picture, place.material);
    }
    layByCorners(picture);
    if (!isWhole)
        tellWhatStays();
}

void vn_showPart(__VN_Model *piece, bool alongV, float first, float last)
{
    Pictures pictures = picturesOf(piece);
    for (const __VN_Material *material : materialsOf(piece))
        pictures = pictures + chainOf(material->texture2D);
    const bool isOpened = last >= first + 1; // nothing was cut off, and projected pictures stay as they are
    bool isAnyLeft = false;
    for (__VN_LclMap *picture : pictures) {
        if (picture->method != VN_T2D_UV && isOpened)
            continue;
        if (picture->method != VN_T2D_UV ||
            isDriven(picture, alongV ? VN_ATTR_TEXTURE2D_V_SCALE : VN_ATTR_TEXTURE2D_U_SCALE) ||
            isDriven(picture, alongV ? VN_ATTR_TEXTURE2D_V_OFFSET : VN_ATTR_TEXTURE2D_U_OFFSET)) {
            isAnyLeft = true;
            continue;
        }
        float &offset = alongV ? picture->vOffset : picture->uOffset,
              &scale = alongV ? picture->vScale : picture->uScale;
        offset = (offset - first) / (last - first);
        if (isOpened && std::fabs(scale) == 1) { // the picture was periodic
            alongV ? layOften(2, scale, picture->vRepeat, picture->vAlternate)
                   : layOften(2, scale, picture->uRepeat, picture->uAlternate);
            offset -= scale > 0 ? std::ceil(offset) : std::floor(offset) - 1;
        }
        scale /= last - first;
        VN_texture2DSetDirty(picture);
    }
    if (isAnyLeft)
        tellWhatStays();
}
