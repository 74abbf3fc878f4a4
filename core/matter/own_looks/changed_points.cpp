// Points change, and textures move along.

#include "core/matter/own_looks/looks.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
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
#include "core/model/edited_models.h"
#include "core/model/instance.h"
#include "core/model/model.h"

using namespace looks;

namespace
{
// Keeps textures in place on a model whose points move. PictureMove first finds which models own
// the materials, pictures and solid texture that the model shows, and works out new positions for
// materials and global pictures before it writes them. A texture turns with the points, becomes
// texture coordinates of the mesh, or is reported to the user. Changes are made in place if nobody
// else shows the look. Otherwise the model gets copies, after its sons have been given the former
// look. While a vn_ScopedLookSharing lives, the static list lets later models with the same change
// reuse copied materials.
struct SharedCopy {
    const __VN_Material *source;
    TexturePositions positions;
    __VN_Material *copy;
};
} // namespace

// The records don't own the copies, which belong to the models that use them. A record is valid
// only as long as its source keeps the former look.
static std::vector<SharedCopy> sharedCopies;
static int sharing = 0;

vn_ScopedLookSharing::vn_ScopedLookSharing()
{
    // Scopes can nest, so they are counted. With two alive, the end of the inner one takes the
    // count from 2 to 1, and the list stays for the outer one.
    ++sharing;
}

vn_ScopedLookSharing::~vn_ScopedLookSharing()
{
    if (--sharing == 0)
        sharedCopies.clear();
}

// The number of materials and models that have a texture of their own right, not by inheritance
static size_t nbUsers(const __VN_Elem *texture, VN_RelationType onMaterials, VN_RelationType onModels)
{
    return vn_usersOf<__VN_Material>(texture, onMaterials, VN_CHAP_MATERIALS).size() +
           vn_usersOf<__VN_Model>(texture, onModels, VN_CHAP_MODELS).size();
}

static size_t nbUsers(__VN_LclMap *picture)
{
    return nbUsers(vn_elementOf(picture), VN_REL_LOCAL_TEXTURE2D, VN_REL_GLOBAL_TEXTURE2D);
}

static size_t nbUsers(__VN_Texture3D *solid)
{
    return nbUsers(vn_elementOf(solid), VN_REL_LOCAL_TEXTURE3D, VN_REL_GLOBAL_TEXTURE3D);
}

// A texture can belong to several materials, and moving it would change them all. The given
// material is itself one user, hence the comparison with 1.
static bool sharesTextures(const __VN_Material *material)
{
    const Pictures pictures = chainOf(material->texture2D);
    return (material->texture3D && nbUsers(material->texture3D) > 1) ||
           std::any_of(pictures.begin(), pictures.end(), [](auto *picture) { return nbUsers(picture) > 1; });
}

// Turns the box of a picture with the points. False: the box would be skewed, or a round picture stretched or moved
static bool findBoxRotation(const __VN_LclMap &picture, const float back[4][4], VN_Vector *rotation)
{
    // `back` leads from the new points to the old ones, so `back` times the former rotation leads
    // from the new points to the axes of the box. These axes are the columns of the product. It is
    // transposed because splitIntoAxes works on rows.
    float former[4][4], turn[4][4], axes[4][4], size[3];
    VN_matrixXyzRotation(&picture.rot, former);
    VN_matrixMultiplySub3(back, former, turn);
    VN_matrixTranspose(turn, axes);
    const bool isSquare = splitIntoAxes(axes, size);
    VN_matrixTranspose(axes, turn);
    const bool isTurned = !VN_matrixEqual(turn, former);
    *rotation = picture.rot;
    // An unturned picture keeps its stored angles exactly. Angles extracted from a matrix could
    // differ from them though they mean the same rotation, and the picture would then count as
    // changed.
    if (isTurned)
        VN_matrixExtractXyzRotation(turn, rotation);
    // The box of a flat picture is measured again from the new points, so stretching along its
    // axes does no harm. With rotation 0 and x doubled, the sizes are 0.5, 1 and 1, and the
    // picture follows. With a box turned by 45 degrees about z, the same change skews the axes,
    // and the result is false.
    if (!isRound(picture))
        return isSquare;
    // Sizes are compared with the first one, with a tolerance of 1e-4 of it. Sizes 1, 3, 1 are
    // fine for a round picture that isn't spherical, since it may stretch along axis 1. A
    // spherical one needs all three alike.
    const auto isLong = [&](int axis) { return std::fabs(size[axis] - size[0]) > 1e-4f * size[0]; };
    const bool isMoved = isTurned || back[3][0] != 0 || back[3][1] != 0 || back[3][2] != 0;
    return isSquare && !isLong(2) && !(picture.method == VN_T2D_SPHERICAL && isLong(1)) &&
           // The box reaches as far from its centre as the model
           !(isMoved && !areSame(picture.trans, {}));
}

namespace
{
class PictureMove
{
  public:
    // The pictures are projected on `source`: the model itself, or the one that it was copied from.
    PictureMove(__VN_Model *changed, __VN_Model *source, const float change[4][4])
        : model(changed), source(source), bends(!change || !VN_matrixInverse(change, back))
    {
    }

    void run()
    {
        // The owners are looked up before anything changes. Once useMaterials gives an instance a
        // material of its own, the instance stops inheriting, and a later search would miss the
        // pictures and the solid texture that it showed until now.
        __VN_Model *const owner = lookOwner(MATERIALS), *const painted = lookOwner(PICTURES),
                          *const filled = lookOwner(SOLID);
        const Materials materials = materialsOf(owner);
        const Pictures globalPictures = picturesOf(painted);

        Pictures allPictures = globalPictures;
        for (const __VN_Material *material : materials)
            allPictures = allPictures + chainOf(material->texture2D);
        // Global pictures lie on all polygons. If one of them can't stay a projection, a single
        // set of coordinates has to serve the pictures of all materials together. If that is
        // impossible, the loop below still tries each material by itself.
        const bool areAllInCorners =
            isAnyStuck(globalPictures) && projectIntoCorners(allPictures, allPictures, /*material=*/-1);
        std::vector<TexturePositions> positions;
        for (size_t i = 0; i < materials.size(); ++i) {
            const Pictures own = chainOf(materials[i]->texture2D);
            // A material that an instance has in common with its master keeps its position here.
            // The master is handled after its instances, and its own useMaterials then takes them
            // along.
            positions.push_back(
                isOfMaster(materials[i])
                    ? texturePositionsOf(materials[i])
                    : positionsOf(own, materials[i]->texture3D,
                                  areAllInCorners || projectIntoCorners(own, own + globalPictures, int(i))));
        }
        // Must come before any position is written, since positionOf compares with the former
        // method and rotation.
        const TexturePositions globalPositions =
            positionsOf(globalPictures, /*solid=*/nullptr, areAllInCorners);
        for (__VN_LclMap *picture : allPictures) // so that their supports are measured again
            VN_texture2DSetDirty(picture);
        // Materials come first: usePictures and useSolid ask hasLost whether this step has ended
        // the inheritance of an instance, and then give it copies even if no position changes.
        useMaterials(owner, materials, positions);
        usePictures(painted, globalPictures, globalPositions);
        useSolid(filled);
        if (isAnyUnadapted)
            warnOfUnadaptedTextures();
    }

  private:
    __VN_Model *const model, *const source;
    // Filled by the initialiser of `bends`, and so declared before it. It has no usable value
    // while `bends` is true, which is why each use tests `bends` first.
    float back[4][4];
    // The points don't move by an invertible matrix, so projections can't follow them
    const bool bends;
    bool isAnyUnadapted = false;

    // The model whose materials or textures are shown; null if an instance shares them with its master, and so follows
    // it.
    __VN_Model *lookOwner(LookKind kind) const
    {
        // A null owner leads to empty lists of materials and pictures, so the later steps return
        // without doing anything.
        __VN_Model *owner = lookOwnerOf(model, kind);
        return model->role == VN_ALGO_INSTANCE && owner == lookOwnerOf(source, kind) ? nullptr : owner;
    }
    bool isOfMaster(const __VN_Material *material) const
    {
        const Materials its = materialsOf(lookOwnerOf(source, MATERIALS));
        return model->role == VN_ALGO_INSTANCE && std::ranges::count(its, material);
    }

    // Whether a picture can't stay a projection.
    bool isStuck(const __VN_LclMap *picture) const
    {
        VN_Vector rotation;
        return isProjected(picture) && (bends || !findBoxRotation(*picture, back, &rotation));
    }
    bool isAnyStuck(const Pictures &pictures) const
    {
        return std::any_of(pictures.begin(), pictures.end(),
                           [this](auto *picture) { return isStuck(picture); });
    }

    // Stores the projection in the corners of polygons with this material, on which all pictures of `beside` lie.
    // material -1: of all polygons
    bool projectIntoCorners(const Pictures &pictures, const Pictures &beside, int material)
    {
        // Only the stuck pictures go into the corners. Those that can turn with the points stay
        // projections.
        Pictures stuck;
        std::copy_if(pictures.begin(), pictures.end(), std::back_inserter(stuck),
                     [this](const __VN_LclMap *picture) { return isStuck(picture); });
        const auto usesCorners = [](const __VN_LclMap *picture) { return picture->method == VN_T2D_UV; };
        // Called only when `stuck` isn't empty, since the condition below tests that first. All
        // stuck pictures must fit the projection of the first one, because only that one is
        // stored.
        const auto canLie = [&](__VN_LclMap *picture) {
            return fitTogether(stuck[0], picture) && !isProjectionDriven(picture) &&
                   vn_unrolled(picture).isWhole;
        };
        // A corner holds one pair of coordinates. If a picture beside these already lies by them,
        // storing a projection would move that picture, so the stuck ones are given up instead.
        if (stuck.empty() || model->type != VN_MODELTYPE_MESH ||
            std::any_of(beside.begin(), beside.end(), usesCorners) ||
            !std::all_of(stuck.begin(), stuck.end(), canLie))
            return false;
        // The result is true even if storeProjection reports a difference: the coordinates are
        // written by then, and the pictures have to use them. The difference only leads to the
        // warning.
        isAnyUnadapted |= !storeProjection(model, source, stuck[0], material);
        return true;
    }

    // The position of a texture after the change
    TexturePosition positionOf(__VN_LclMap *picture, bool byCorners)
    {
        TexturePosition position = looks::positionOf(picture);
        // Such a picture lies by the coordinates of the surface itself and moves with the points
        // anyway.
        if (!isProjected(picture))
            return position;
        // findBoxRotation sets the rotation even when it returns false. So a stuck picture that
        // can't use corners still takes the turn that was found, and the user is warned.
        const bool follows = !bends && findBoxRotation(*picture, back, &position.rotation);
        if (!follows && byCorners) {
            isAnyUnadapted |= changesByCorners(picture);
            return {VN_T2D_UV, picture->rot, {}, {}};
        }
        // Remembered before the next step may undo the turn. Keys or a formula would overwrite a
        // new rotation, so a driven picture keeps the former one. The comparison after that
        // recognises the dropped turn and reports it.
        const bool isTurned = !areSame(position.rotation, picture->rot);
        if (isTurned && isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_ROTATION))
            position.rotation = picture->rot;
        isAnyUnadapted |= !follows || (isTurned && areSame(position.rotation, picture->rot));
        return position;
    }
    TexturePosition positionOf(__VN_Texture3D *solid)
    {
        TexturePosition position = looks::positionOf(solid);
        isAnyUnadapted |= bends || !findPosition(solid, back, &position);
        return position;
    }
    TexturePositions positionsOf(const Pictures &pictures, __VN_Texture3D *solid, bool byCorners)
    {
        TexturePositions positions;
        for (__VN_LclMap *picture : pictures)
            positions.push_back(positionOf(picture, byCorners));
        // The solid texture comes last in the list, after the pictures in the order of their
        // chain.
        if (solid)
            positions.push_back(positionOf(solid));
        return positions;
    }

    // ---- Other models with the same looks

    static bool inheritsVisibly(__VN_Model *son, LookKind kind)
    {
        // A son without points still counts if it has sons, because it passes the look on to them.
        const bool isSeen = son->nbdef > 0 || son->son || son->role == VN_ALGO_INSTANCE;
        return isSeen && inherits(son, kind);
    }
    static bool sonsInherit(const __VN_Model *model, LookKind kind)
    {
        bool isAny = false;
        for (__VN_Model *son = model->son; son; son = son->brother)
            isAny |= inheritsVisibly(son, kind);
        return isAny;
    }
    bool isOnlyMine(const __VN_Model *lookOwner, LookKind kind) const
    {
        // If this is true, no other model shows the look by inheritance from this one. Direct
        // users of the same textures are counted separately by nbUsers.
        return lookOwner == model && !sonsInherit(model, kind);
    }
    // The sons of a master show the look of its instance, too. They can't get another one there
    void noteUnadaptedSons(LookKind kind)
    {
        isAnyUnadapted |= model->role == VN_ALGO_INSTANCE && sonsInherit(source, kind);
    }
    // An instance keeps all that it inherits, since inheritance ends with its first material.
    static LookOwners lookOwnersOf(__VN_Model *son, const __VN_Model *lookOwner, LookKind kind)
    {
        LookOwners lookOwners = {};
        if (son->role == VN_ALGO_INSTANCE && kind != PICTURES)
            for (const LookKind otherKind : {MATERIALS, PICTURES, SOLID})
                lookOwners[otherKind] = inherits(son, otherKind) ? lookOwnerOf(son, otherKind) : nullptr;
        lookOwners[kind] = lookOwner;
        return lookOwners;
    }
    // The sons get as their own what they inherited, and so does the model. Instances with a look of their own no
    // longer show it on these sons
    void leaveToSons(const __VN_Model *lookOwner, LookKind kind)
    {
        // Finds where the inherited look starts to break. If sons inherit through the model, its
        // own instances are concerned. If only the model inherits, its father is the first one,
        // and if it owns the look and no son shows it, there is nothing to check.
        const __VN_Model *top = sonsInherit(model, kind) ? model
                                : model == lookOwner     ? nullptr
                                                         : model->father;
        // This has to happen before the model gets its new look, or the sons would inherit that.
        // They share the former materials, without copies.
        for (__VN_Model *son = model->son; son; son = son->brother)
            if (inheritsVisibly(son, kind))
                useLooksOf(son, lookOwnersOf(son, lookOwner, kind), /*copies=*/false);
        // Climbs up to and including the owner. For a model below F, which is below the owner O,
        // the instances of F and O are checked. One with a look of its own showed it on the sons
        // and no longer does, which goes unnoticed only if its materials equal the former ones.
        for (; top; top = top == lookOwner ? nullptr : top->father)
            for (const __VN_Elem *elem : instancesOf(top)) {
                const __VN_Model *instance = vn_modelOf(elem);
                const bool isAlike = kind == MATERIALS && materialsOf(instance) == materialsOf(lookOwner);
                isAnyUnadapted |= has(instance, kind) && !isAlike;
            }
    }

    // The instances of the model that use the material: they show the same points
    std::vector<__VN_Model *> instancesWith(__VN_Material *material, bool *isOthers) const
    {
        // Any other user of the material sets `isOthers`, so that the material is copied and not
        // changed in place. The flag is only ever raised here, and the caller's earlier findings
        // stay.
        std::vector<__VN_Model *> instances;
        for (__VN_Model *user :
             vn_usersOf<__VN_Model>(vn_elementOf(material), VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
            if (user->role == VN_ALGO_INSTANCE && VN_modelMasterFromInstance(user) == model)
                instances.push_back(user);
            else
                *isOthers |= user != model;
        return instances;
    }

    // ---- Materials and textures after the change

    void useMaterials(const __VN_Model *lookOwner, const Materials &materials,
                      const std::vector<TexturePositions> &positions)
    {
        Materials now = materials;
        std::vector<__VN_Model *> alike = {model};
        for (size_t i = 0; i < materials.size(); ++i) {
            __VN_Material *const material = materials[i];
            // A material whose textures don't move stays shared with its other users.
            if (positions[i] == texturePositionsOf(material))
                continue;
            noteUnadaptedSons(MATERIALS);
            bool isOthers = !isOnlyMine(lookOwner, MATERIALS) || sharesTextures(material);
            const std::vector<__VN_Model *> instances = instancesWith(material, &isOthers);
            const auto known =
                std::find_if(sharedCopies.begin(), sharedCopies.end(), [&](const SharedCopy &shared) {
                    return shared.source == material && shared.positions == positions[i];
                });
            // Nobody else needs the former look, so the original itself changes. Example: A and B
            // share a material within one scope. A is changed first and gets a copy, as B still
            // uses the original. When B changes alike, the original moves, A returns to it, and
            // the copy is deleted.
            if (!isOthers) {
                setPosition(material, positions[i]);
                if (known != sharedCopies.end())
                    replaceCopyByOriginal(known->copy, material);
                // The original has left its former position, so records that start from it no
                // longer hold. `known` points into this list and must not be used after this.
                std::erase_if(sharedCopies,
                              [=](const SharedCopy &shared) { return shared.source == material; });
                continue;
            }
            if (known != sharedCopies.end()) {
                now[i] = known->copy;
            } else {
                // Copies are made from the unchanged original and moved afterwards, so the
                // original keeps its look for the others.
                now[i] = vn_materialCopyWithTextures(material, lookOwner, model, VN_WITH_ANIMATION);
                setPosition(now[i], positions[i]);
                if (sharing)
                    sharedCopies.push_back({material, positions[i], now[i]});
            }
            alike.insert(alike.end(), instances.begin(), instances.end());
        }
        // All changes, if there were any, were made in place, so no model needs another list.
        if (now == materials)
            return;

        leaveToSons(lookOwner, MATERIALS);
        // The model may only have inherited its materials. It therefore starts from the list that
        // it showed, and assign makes the result its own. Instances start from their own lists,
        // which may hold further materials.
        for (__VN_Model *user : alike)
            exchange(user, user == model ? materials : materialsOf(user), materials, now);
    }

    static void exchange(__VN_Model *owner, Materials used, const Materials &former, const Materials &now)
    {
        // Length and order stay the same, because polygons refer to materials by number. With A
        // replaced by C, the list A, B, A becomes C, B, C.
        for (__VN_Material *&material : used)
            if (const auto match = std::find(former.begin(), former.end(), material); match != former.end())
                material = now[size_t(match - former.begin())];
        assign(owner, used);
    }

    // All users of the original have changed alike: they use it again in place of the copy, since others may know its
    // name
    static void replaceCopyByOriginal(__VN_Material *copy, __VN_Material *original)
    {
        for (__VN_Model *owner :
             vn_usersOf<__VN_Model>(vn_elementOf(copy), VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS))
            exchange(owner, materialsOf(owner), {copy}, {original});
        // Only after the loop, when no model uses the copy any more.
        VN_edDisposeMaterial(copy, /*freeIt=*/1);
    }

    // Whether an instance no longer inherits from the owner, because it now has a material of its own
    bool hasLost(const __VN_Model *lookOwner, LookKind kind) const
    {
        return lookOwner && lookOwnerOf(model, kind) != lookOwner;
    }

    void usePictures(const __VN_Model *lookOwner, const Pictures &pictures, const TexturePositions &positions)
    {
        bool changes = false, isShared = !isOnlyMine(lookOwner, PICTURES);
        for (size_t i = 0; i < pictures.size(); ++i) {
            changes |= !(positions[i] == looks::positionOf(pictures[i]));
            isShared |= nbUsers(pictures[i]) > 1;
        }
        // An instance that has lost its inheritance goes on even if no picture moves, because it
        // needs copies to keep showing them.
        if (!changes && !hasLost(lookOwner, PICTURES))
            return;
        noteUnadaptedSons(PICTURES);
        if (isShared) {
            leaveToSons(lookOwner, PICTURES);
            useCopies(model, lookOwner, PICTURES, VN_WITH_ANIMATION);
        }
        // Now the chain is the model's own in both cases: either it was so before, or useCopies
        // has just made it. It runs parallel to `positions`, which has one entry for each picture
        // in the same order.
        __VN_LclMap *picture = model->txt;
        for (const TexturePosition &position : positions) {
            setPosition(picture, position);
            picture = picture->next;
        }
    }

    void useSolid(const __VN_Model *lookOwner)
    {
        if (!lookOwner)
            return;
        // Also raises the warning if the texture can't follow, even when the function then returns
        // early.
        const TexturePosition position = positionOf(lookOwner->txt3D);
        if (position == looks::positionOf(lookOwner->txt3D) && !hasLost(lookOwner, SOLID))
            return;
        noteUnadaptedSons(SOLID);
        if (!isOnlyMine(lookOwner, SOLID) || nbUsers(lookOwner->txt3D) > 1) {
            leaveToSons(lookOwner, SOLID);
            useCopies(model, lookOwner, SOLID, VN_WITH_ANIMATION);
        }
        setPosition(model->txt3D, position);
    }
};
} // namespace

// Points that stay where they are need no work. A null `change` isn't compared and goes on as a
// deformation.
void vn_carryLooks(__VN_Model *model, const float change[4][4])
{
    if (model->nbdef == 0 || (change && VN_matrixEqual(change, VN_identite)))
        return;
    const vn_HistoryStep step;
    // Instances go before their master, since PictureMove recognises common looks by comparing
    // with those that the master still has.
    for (const __VN_Elem *instance : instancesOf(model)) // instances show the same points
        PictureMove(vn_modelOf(instance), model, change).run();
    PictureMove(model, model, change).run();
}

static bool hasRestOf(const __VN_Model *copy, const __VN_Model *source)
{
    // The casts need two meshes, so vn_keepProjections tests both types before it calls this
    // function.
    const auto *own = static_cast<const VN_Mesh *>(vn_restGeometry(copy)),
               *former = static_cast<const VN_Mesh *>(vn_restGeometry(source));
    return own->nbVertices != former->nbVertices ||
           std::equal(own->vertices, own->vertices + own->nbVertices, former->vertices,
                      [](const VN_Vertex &a, const VN_Vertex &b) { return areSame(a.position, b.position); });
}

void vn_keepProjections(__VN_Model *copy, __VN_Model *source)
{
    // Without a matrix each projected picture counts as stuck. It is then stored in the corners of
    // the copy as it lies on `source`, or the user is warned.
    if (copy->type == VN_MODELTYPE_MESH && source->type == VN_MODELTYPE_MESH && copy->nbdef > 0 &&
        source->nbdef > 0 && !hasRestOf(copy, source))
        PictureMove(copy, source, /*change=*/nullptr).run();
}
