/*
 * Stores the fields of models as bytes, finds the fields in which two such records differ, and
 * restores chosen fields in place. A record starts with a table of the ends of its fields,
 * followed by their contents in the order of `fields`, so single fields can be compared and read
 * back. Recorder writes them with the functions for files, or with ones from here where addresses
 * or other contents are needed. Most restoring functions read into a temporary model and then copy
 * or swap the result, and the temporary model frees what is left over. Positions, simulated chains
 * and skins depend on several models, so they are updated after all the models are restored.
 */
#include "core/database/elementfile/model_record.h"

#include <stddef.h>
#include <stdio.h>
#include <stdio_ext.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <new>
#include <set>
#include <unordered_set>
#include <utility>

#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/elementfile/records.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/records.h"
#include "core/deform/envelope/skeleton.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/check.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// ---- Fields that differ from those in files

// Objects of the scene are stored by their address. Readers check whether the object still exists.
static void writeReference(RecordWriter &out, const void *object)
{
    out.write<uint64_t>(uintptr_t(object));
}

// The address counts only if the dictionary has an element of this kind for it; otherwise the
// result is null. `kind` has to match Object, since nothing else checks the cast. The 8 bytes are
// consumed in both cases, so references that follow stay aligned.
template <class Object>
static Object *readReference(RecordReader &in, VN_ChapKind kind)
{
    auto *object = reinterpret_cast<Object *>(uintptr_t(in.next<uint64_t>()));
    const bool isThere = object && VN_elemdictFindElemByData(vn_currentDict(), VN_cid.id[kind], object) >= 0;
    return isThere ? object : nullptr;
}

// Objects that no longer exist are left out and the others move up: A, B, C gives A, C if B was
// deleted. `ended` stops the loop if the data is shorter than its count says.
template <class Object>
static std::vector<Object *> readReferences(RecordReader &in, VN_ChapKind kind)
{
    std::vector<Object *> objects;
    for (int32_t remaining = in.next<int32_t>(); remaining > 0 && !in.ended; --remaining)
        if (auto *object = readReference<Object>(in, kind))
            objects.push_back(object);
    return objects;
}

static void writeMaterials(RecordWriter &out, __VN_Model *model)
{
    out.write<int32_t>(model->nbMtrl);
    for (int i = 0; i < model->nbMtrl; ++i)
        writeReference(out, model->mtrl[i]);
}

static void writeTextures2d(RecordWriter &out, __VN_Model *model)
{
    // The reader takes this many references, so nbTxt has to agree with the length of the list.
    out.write<int32_t>(model->nbTxt);
    for (const __VN_LclMap *texture = model->txt; texture; texture = texture->next)
        writeReference(out, texture);
}

static void writeTexture3d(RecordWriter &out, __VN_Model *model)
{
    writeReference(out, model->txt3D);
}

// The animation curve decides whether a model is simulated at this frame, so this isn't part of the record.
static void writeRole(RecordWriter &out, __VN_Model *model)
{
    out.write<int32_t>(vn_roleWithoutSimulation(model->role));
}

// Files only contain the order of a joint's skins, so their addresses are added.
static void writeEnvelope(RecordWriter &out, __VN_Model *model)
{
    // restoreEnvelope reads one address for each binding in the record, so the addresses must
    // follow in the order of the list.
    vn_modelFieldWrite(out, 17, model);
    for (const envlist *binding = vn_firstSkin(model->envInfo); binding; binding = binding->next)
        writeReference(out, binding->model);
}

// The settings of a chain that the user can change: all fields from `friction` on, and whether it is simulated.
constexpr size_t firstSetting = offsetof(__VN_DynaChnVars, friction),
                 endOfSettings = offsetof(__VN_DynaChnVars, geomUpdate) + sizeof(int32_t);

static char *settingsOf(__VN_DynaChnVars *chain)
{
    return reinterpret_cast<char *>(chain) + firstSetting;
}

static void writeChainSettings(RecordWriter &out, __VN_Model *model)
{
    out.write<int16_t>(model->chnVars != nullptr);
    if (!model->chnVars)
        return;
    // This field lies outside the range that is copied below, so it is stored separately.
    out.write<int32_t>(model->chnVars->freeze);
    // This is a plain image of part of the struct. Moving a member into or out of the range
    // changes what is recorded and restored.
    out.write(settingsOf(model->chnVars), endOfSettings - firstSetting);
}

// User data with both kinds of tags, except that of custom effects, which create it for each save.
static void writeUserData(RecordWriter &out, __VN_Model *model)
{
    int32_t entries;
    // Only the number of entries is used here, which the reader needs before the data.
    vn_userDataSize(model->userData, /*withoutCustom=*/1, &entries);
    out.write<int32_t>(entries);
    vn_userDataWrite(out, model->userData, /*withoutCustom=*/1);
}

// Puts a cluster and the user data of its elements into one field, since they are restored
// together.
template <int clusterCode, int dataCode>
static void writeSubelements(RecordWriter &out, __VN_Model *model)
{
    vn_modelFieldWrite(out, clusterCode, model);
    vn_modelFieldWrite(out, dataCode, model);
}

// For codes whose content is stored with another one. Their fields are empty in all records, so
// they never count as different.
static void writeNothing(RecordWriter &, __VN_Model *) {}

// ---- Restoring fields

// Reads fields with the readers for files, into a temporary model
struct ReadFields {
    // The codes share one stream and must be given in the order in which they were written. The
    // type is set before reading, because the layout of some fields depends on it: points of faces
    // have two indexes.
    ReadFields(RecordReader &in, const __VN_Model *model, std::initializer_list<int> codes)
    {
        parts.type = model->type;
        for (const int code : codes)
            vn_modelFieldRead(in, code, &parts);
    }
    // Restoring functions take over a record by swapping it with the model's, so what is freed
    // here is then the model's former one. Clusters aren't included, since restoreClusters takes
    // their list apart itself.
    ~ReadFields()
    {
        free(parts.name);
        free(parts.envRest);
        free(parts.phyProps);
        free(parts.jntInfo);
        free(parts.jntVars);
        free(parts.kineInfo);
        VN_invKinDispose(&parts.invKin);
        VN_envelopInfoDispose(&parts.envInfo);
        VN_classicMdlCompInfoDispose(&parts.cCompList);
        VN_subelUserDataDispose(&parts.vrtUserKl, &parts.vrtUserData);
        VN_subelUserDataDispose(&parts.polUserKl, &parts.polUserData);
    }
    // A copy would free the same records a second time.
    ReadFields(const ReadFields &) = delete;

    // Starts with zeros, so pointers that no field has set are null when they are freed.
    __VN_Model parts{};
};

// For fields that are stored in the model itself
template <int code, auto... members>
static void restoreValue(RecordReader &in, __VN_Model *model)
{
    // The members must be ones that the reader for this code sets. They can't be pointers to
    // records that belong to the model, since `read` frees those when it ends.
    const ReadFields read(in, model, {code});
    ((model->*members = read.parts.*members), ...);
}

// For records to which only the model has a pointer: an existing one gets the new values
template <int code, auto member>
static void restoreRecord(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {code});
    auto *&own = model->*member, *&wanted = read.parts.*member;
    // With both present, the model's record keeps its address. Otherwise swapping either gives the
    // model the new record or takes its own away, which the temporary model then frees. The
    // assignment is flat, so this suits only records that don't own further memory.
    if (own && wanted)
        *own = *wanted;
    else
        std::swap(own, wanted);
}

static void restoreName(RecordReader &in, __VN_Model *model)
{
    const ReadFields read(in, model, {1});
    __VN_Elem *elem = vn_elementOf(model);
    // A model in the element list is renamed as an element, which takes an empty name instead of
    // null. Otherwise only the model itself gets the name.
    if (elem && elem->listNode)
        vn_edNameElement(elem, chapters::models, read.parts.name ? read.parts.name : "");
    else
        VN_modelChangeName(model, read.parts.name);
}

// If the model has geometry, that decides the type: for example the end of a chain that grew later was a null model.
static void restoreType(RecordReader &in, __VN_Model *model)
{
    const ReadFields read(in, model, {2});
    // A recorded type that needs geometry is skipped as well, because records contain no geometry
    // for it.
    if (model->nbdef == 0 && !vn_geometryChunk(read.parts.type))
        model->type = read.parts.type;
}

static void restoreRotation(RecordReader &in, __VN_Model *model)
{
    // The matrix isn't part of the record, so it is computed again from the restored angles.
    restoreValue<5, &__VN_Model::vrot>(in, model);
    VN_matrixXyzRotation(&model->vrot, model->mrot);
}

static void restoreTurns(RecordReader &in, __VN_Model *model)
{
    const ReadFields read(in, model, {0x0821});
    std::copy_n(read.parts.pathParam, 2, model->pathParam);
}

static void restoreShear(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {0xFF22});
    std::copy_n(read.parts.cComp, 2, model->cComp);
    // The former keys go to the temporary model, which disposes of them.
    std::swap(model->cCompList, read.parts.cCompList);
    // Only the mark for shear is replaced, and the model's other flags stay. The temporary model
    // began with flags of 0, so it has just those that reading the shear has set.
    model->flags = (model->flags & ~uint32_t(VN_MARK_COMPENSATED)) | read.parts.flags;
}

static void restoreMaterials(RecordReader &in, __VN_Model *model)
{
    vn_modelSetMaterials(model, readReferences<__VN_Material>(in, VN_CHAP_MATERIALS));
}

static void restoreTextures2d(RecordReader &in, __VN_Model *model)
{
    vn_modelSetTextures(model, readReferences<__VN_LclMap>(in, VN_CHAP_TEXTURES2D));
}

static void restoreTexture3d(RecordReader &in, __VN_Model *model)
{
    // The relation to the former texture is ended while txt3D still points to it. The new one may
    // be null if that texture is gone.
    if (model->txt3D)
        VN_texture3Dgdisassociate(model, model->txt3D, VN_END_RELATION);
    model->txt3D = readReference<__VN_Texture3D>(in, VN_CHAP_TEXTURES3D);
    if (model->txt3D)
        VN_edModelSetGTexture3D(model, model->txt3D);
}

static void restoreRole(RecordReader &in, __VN_Model *model)
{
    stored<int32_t>(in, model->role);
}

// Values that are computed from the geometry stay.
static void restoreMatter(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {14});
    // If both exist, the values are copied into the model's record. If only one does, swapping
    // adds or removes it.
    if (model->phyProps && read.parts.phyProps)
        VN_dynamatterCopy(read.parts.phyProps, model->phyProps);
    else
        std::swap(model->phyProps, read.parts.phyProps);
}

static void restoreChainSettings(RecordReader &in, __VN_Model *model)
{
    if (in.next<int16_t>() == 0) {
        // The transitions are freed first, as they can't be reached once the record is gone.
        if (model->chnVars)
            vn_dynaTransitionsFree(model->chnVars);
        free(std::exchange(model->chnVars, nullptr));
        return;
    }
    // The record may have been removed since. A new one keeps its initial values for all that
    // isn't a setting.
    if (!model->chnVars)
        model->chnVars = VN_dynachnvarAllocate(/*posLock=*/0);
    // Leaving the rest unread doesn't disturb other fields, since each is read from a stream of
    // its own.
    if (!model->chnVars)
        return;
    model->chnVars->freeze = in.next<int32_t>();
    in.read(settingsOf(model->chnVars), endOfSettings - firstSetting);
}

// The chain's goal isn't restored, since it belongs to the motion.
static void restoreChain(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {20});
    VN_InvKin *own = model->invKin, *wanted = read.parts.invKin;
    // An existing chain keeps its record and takes over only these three values. If either is
    // missing, the whole record is added or removed.
    if (own && wanted) {
        own->chainType = wanted->chainType;
        own->nbJoints = wanted->nbJoints;
        own->prot = wanted->prot;
    } else {
        std::swap(model->invKin, read.parts.invKin);
    }
}

static void restoreEnvelope(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {17});
    __VN_EnvSkelJnt *record = read.parts.envInfo;
    // One address is read for each binding, also for those that are dropped because their skin no
    // longer exists. `next` is fetched first, because disposing of a binding makes its link
    // unusable.
    for (envlist *binding = record ? record->lists : nullptr; binding;) {
        envlist *next = binding->next;
        binding->model = readReference<__VN_Model>(in, VN_CHAP_MODELS);
        if (!binding->model)
            vn_envelopListDispose(binding, record);
        binding = next;
    }
    model->envRole = read.parts.envRole;
    // The former bindings go to the temporary model, which disposes of them.
    std::swap(model->envInfo, read.parts.envInfo);
}

static void restoreUserData(RecordReader &in, __VN_Model *model)
{
    __VN_UserNode *former = std::exchange(model->userData, nullptr);
    vn_userDataRead(in, &model->userData);
    __VN_UserNode **end = &model->userData;
    while (*end)
        end = &(*end)->next;
    // The record replaces the nodes with ordinary tags, so these stay in `former` and are freed.
    // Nodes of effects and nodes without a tag are moved behind the restored ones. For example A,
    // effect E, B and a record with only A give the restored A and then E.
    for (__VN_UserNode **link = &former; *link;) {
        __VN_UserNode *node = *link;
        if (node->tag && !vn_isEffectTag(node->tag)) {
            link = &node->next;
            continue;
        }
        *link = std::exchange(node->next, nullptr);
        *end = node;
        end = &node->next;
    }
    VN_userDataDispose(&former);
}

static void restorePointData(RecordReader &in, __VN_Model *model)
{
    // Same order as in writeSubelements.
    ReadFields read(in, model, {0xFF1D, 0xFF1E});
    // The cluster and the data are swapped together, because the data is indexed by the points of
    // its cluster.
    std::swap(model->vrtUserKl, read.parts.vrtUserKl);
    std::swap(model->vrtUserData, read.parts.vrtUserData);
}

static void restorePolygonData(RecordReader &in, __VN_Model *model)
{
    ReadFields read(in, model, {0xFF1F, 0xFF20});
    std::swap(model->polUserKl, read.parts.polUserKl);
    std::swap(model->polUserData, read.parts.polUserData);
}

// ---- Clusters

static bool haveSamePoints(const kluster *a, const kluster *b, int perPoint)
{
    // Comparing the counts first keeps the second step within both arrays. The order matters: 1, 2
    // and 2, 1 are different.
    return a->nbPoints == b->nbPoints &&
           std::equal(a->indexes, a->indexes + size_t(a->nbPoints) * perPoint, b->indexes);
}

// The model's cluster for a stored one: the cluster with the same name. If there is none, a cluster with the same
// points whose name isn't stored must have been renamed, and gets its name back.
static kluster *findCluster(__VN_Model *model, const kluster *wanted, kluster *allWanted)
{
    if (kluster *named = VN_klusterGetByName(model, wanted->name))
        return named;
    // A cluster whose name is in the record belongs to that entry and can't be a renamed one.
    const auto isWanted = [=](const kluster *cluster) {
        const kluster *other = allWanted;
        while (other && strcmp(other->name, cluster->name) != 0)
            other = other->next;
        return other != nullptr;
    };
    // If the record has A with points 1, 2 and the model has only B with the same points, B
    // becomes A again. If the record has B too, B is left alone and A has to be created.
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->name && !isWanted(cluster) &&
            haveSamePoints(cluster, wanted, model->type == VN_MODELTYPE_FACE ? 2 : 1)) {
            // From now on the name is found in the record, so a second stored cluster with the
            // same points can't claim this one.
            vn_klusterRename(model, cluster, wanted->name);
            return cluster;
        }
    return nullptr;
}

// Existing clusters keep their elements and their keys.
static void restoreClusters(RecordReader &in, __VN_Model *model)
{
    // No codes are given, since the clusters are read below without making elements for them. They
    // serve only as a description of what the model should have.
    ReadFields read(in, model, {});
    for (int remaining = in.next<int16_t>(); remaining > 0 && !in.ended; --remaining)
        vn_klusterBinaryRead(in, &read.parts, /*makesElement=*/0);

    // The entry at i is the model's cluster for the stored cluster at i, or null if one must be
    // created.
    std::vector<kluster *> order;
    for (const kluster *wanted = read.parts.klusters; wanted; wanted = wanted->next)
        order.push_back(findCluster(model, wanted, read.parts.klusters));
    // All matches are made before anything is deleted; otherwise a renamed cluster would be lost
    // together with its keys. What no stored cluster has claimed is then removed in one go.
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (std::find(order.begin(), order.end(), cluster) == order.end())
            cluster->state = VN_CLUSTERSTATE_DELETE;
    VN_klusterDisposeFlagged(model);

    size_t i = 0;
    for (kluster *wanted = read.parts.klusters; wanted; ++i) {
        // The name is copied, because the stored one is freed below. If no cluster can be created,
        // the entry stays null and is skipped from here on.
        if (!order[i])
            order[i] = VN_klusterAddToList(model, strdup(wanted->name), /*makesElement=*/1);
        if (order[i]) {
            // Swapping passes the former indexes to the stored cluster, with which they are freed.
            std::swap(order[i]->indexes, wanted->indexes);
            order[i]->nbPoints = wanted->nbPoints;
            order[i]->state = wanted->state;
        }
        // `wanted` moves on before its node is freed.
        kluster *processed = std::exchange(wanted, wanted->next);
        free(processed->name);
        free(processed->indexes);
        free(processed);
    }

    // Links the clusters in the order of the record. The unclaimed ones are gone by now, so none
    // is lost by writing the list anew.
    kluster **end = &model->klusters;
    for (kluster *cluster : order)
        if (cluster) {
            *end = cluster;
            end = &cluster->next;
        }
    *end = nullptr;
}

// ---- The fields

struct Field {
    int code;
    void (*restore)(RecordReader &in, __VN_Model *model); // null: restored together with another field
    uint32_t changes;                                              // VN_ModelChange
    void (*write)(RecordWriter &out, __VN_Model *model) = nullptr; // null: as in files
};

// All fields that a model has in files, except its geometry, children and siblings. User data has two blocks in files,
// and points and polygons with user data have two fields each: here the first one contains both.
static const Field fields[] = {
    {1, restoreName, VN_CHANGED_NAME},
    {2, restoreType, VN_CHANGED_GEOMETRY},
    {4, restoreValue<4, &__VN_Model::scal>, VN_CHANGED_SCALING},
    {5, restoreRotation, VN_CHANGED_ROTATION},
    {6, restoreValue<6, &__VN_Model::trans>, VN_CHANGED_TRANSLATION},
    {7, restoreMaterials, VN_CHANGED_MATERIALS, writeMaterials},
    {8, restoreTextures2d, VN_CHANGED_TEXTURES, writeTextures2d},
    {9, restoreTexture3d, VN_CHANGED_TEXTURES, writeTexture3d},
    {12, restoreValue<12, &__VN_Model::shapeInterp>, VN_CHANGED_GEOMETRY},
    {16, restoreRole, VN_CHANGED_DYNAMICS, writeRole},
    {14, restoreMatter, VN_CHANGED_DYNAMICS},
    {18, restoreChainSettings, VN_CHANGED_DYNAMICS, writeChainSettings},
    {19, restoreRecord<19, &__VN_Model::jntInfo>, VN_CHANGED_DYNAMICS},
    {20, restoreChain, VN_CHANGED_ROTATION},
    {17, restoreEnvelope, VN_CHANGED_GEOMETRY, writeEnvelope},
    {25, restoreRecord<25, &__VN_Model::envRest>, VN_CHANGED_GEOMETRY},
    {21, restoreClusters, VN_CHANGED_GEOMETRY},
    {22, restoreUserData, VN_CHANGED_NAME, writeUserData},
    {0xFF1C, nullptr, 0, writeNothing},
    {0xFF1D, restorePointData, VN_CHANGED_GEOMETRY, writeSubelements<0xFF1D, 0xFF1E>},
    {0xFF1E, nullptr, 0, writeNothing},
    {0xFF1F, restorePolygonData, VN_CHANGED_GEOMETRY, writeSubelements<0xFF1F, 0xFF20>},
    {0xFF20, nullptr, 0, writeNothing},
    {23, restoreValue<23, &__VN_Model::renderFlags>, VN_CHANGED_MATERIALS},
    {24, restoreValue<24, &__VN_Model::renderMode>, VN_CHANGED_MATERIALS},
    {0x041A, restoreValue<0x041A, &__VN_Model::matte>, VN_CHANGED_MATERIALS},
    {0x021B, restoreValue<0x021B, &__VN_Model::matteMode>, VN_CHANGED_MATERIALS},
    {0x0821, restoreTurns, VN_CHANGED_ROTATION},
    {0xFF22, restoreShear, VN_CHANGED_ROTATION},
};
// The place of a field in the table is also its place in each record, and fields are restored in
// the same order.
constexpr size_t nbFields = std::size(fields);

// ---- Creating records

namespace
{
// Four sums that are computed independently, since each step of one sum has to wait for the step before
class Sum
{
  public:
    // Takes 32 bytes at a time, 8 for each sum, and adds the rest to the first sum byte by byte.
    // For example 70 bytes are two steps of 32 and 6 single bytes.
    void add(const void *bytes, size_t count)
    {
        const char *from = static_cast<const char *>(bytes);
        for (; count >= sizeof sums; from += sizeof sums, count -= sizeof sums) {
            uint64_t words[4];
            // Copied, since the bytes may not be aligned for 64-bit words.
            memcpy(words, from, sizeof words);
            for (int i = 0; i < 4; ++i)
                sums[i] = mixed(sums[i] ^ words[i]);
        }
        for (; count > 0; ++from, --count)
            sums[0] = mixed(sums[0] ^ uint8_t(*from));
    }
    // The lowest bit is set so that the result is never 0, which vn_modelRecordDigest returns if
    // it has no digest.
    uint64_t value() const { return mixed(sums[0] ^ mixed(sums[1] ^ mixed(sums[2] ^ mixed(sums[3])))) | 1; }

  private:
    // Multiplying by an odd number and combining the word with its upper half can both be
    // reversed, so two different words never become equal here. The shift brings the upper bits,
    // which the product changes most, back to the lower half.
    static uint64_t mixed(uint64_t word)
    {
        word *= 0x9e3779b97f4a7c15;
        return word ^ (word >> 32);
    }
    // Different starting values, so that the same word has a different effect in each sum.
    uint64_t sums[4] = {1, 2, 3, 4};
};
} // namespace

uint64_t vn_modelRecordDigest(const __VN_Model *model)
{
    if (model->userData || model->cCompList || model->klusters || model->vrtUserKl || model->polUserKl ||
        model->invKin || model->phyProps || model->jntInfo || model->chnVars || model->envInfo ||
        model->envRest)
        return 0;

    // The whole model, except values derived from its place, working data of renders, and data that isn't in records
    const char *const bytes = reinterpret_cast<const char *>(model);
    constexpr size_t derived = offsetof(__VN_Model, hscl), next = offsetof(__VN_Model, cComp);
    Sum sum;
    // Two ranges are added: the start of the struct up to hscl, and cComp up to `shown`.
    sum.add(bytes, derived);
    sum.add(bytes + next, offsetof(__VN_Model, shown) - next);
    // The text itself is added, because it can change while its address stays the same.
    if (model->name)
        sum.add(model->name, strlen(model->name));
    // Materials and textures count by their addresses and order. Changes within them don't alter
    // the digest.
    sum.add(model->mtrl, size_t(model->nbMtrl) * sizeof *model->mtrl);
    for (const __VN_LclMap *texture = model->txt; texture; texture = texture->next)
        sum.add(&texture, sizeof texture);
    return sum.value();
}

using Ends = std::array<uint32_t, nbFields>; // ends of the fields, relative to the first one

static Ends endsOf(const vn_ModelRecord &record)
{
    Ends ends = {};
    if (record.bytes.size() >= sizeof ends)
        memcpy(ends.data(), record.bytes.data(), sizeof ends);
    return ends;
}

// Ends of 12 and 14 mean that the first field has bytes 0 to 11 after the table and the second has
// 2 bytes. Equal neighbours mean an empty field. The result points into the record and is valid
// only as long as that is.
static std::string_view fieldOf(const vn_ModelRecord &record, const Ends &ends, size_t i)
{
    const size_t first = i > 0 ? ends[i - 1] : 0;
    return std::string_view(record.bytes).substr(sizeof ends + first, ends[i] - first);
}

// A stream that stores what is written to it. One stream is used for many records.
class Recorder
{
  public:
    // The writers need a FILE, so this one passes its buffer to `append` whenever it has to be
    // emptied.
    Recorder() : file(fopencookie(this, "w", {nullptr, append, nullptr, nullptr}))
    {
        if (!file)
            throw std::bad_alloc();
        // The buffer has to be set before anything is written to the stream.
        setvbuf(file, buffer, _IOFBF, sizeof buffer);
        // Turns off locking for each call, so a Recorder must be used by one thread at a time.
        __fsetlocking(file, FSETLOCKING_BYCALLER);
    }
    // Closing may still call `append`, and `written` exists until this body has ended.
    ~Recorder() { fclose(file); }
    Recorder(const Recorder &) = delete;

    vn_ModelRecord record(__VN_Model *model)
    {
        // This changes the model itself, so two threads must not record the same model at once.
        for (VN_Vector *vector : {&model->trans, &model->vrot, &model->scal})
            *vector = *vector + VN_Vector{0, 0, 0}; // makes all zeros positive, since their sign is no change
        Ends ends;
        // Reserves space for the table, which is filled in at the end when all sizes are known.
        written.assign(sizeof ends, 0);
        RecordWriter out{{file, VN_versionOutput}};
        for (size_t i = 0; i < nbFields; ++i) {
            fields[i].write ? fields[i].write(out, model) : vn_modelFieldWrite(out, fields[i].code, model);
            // Bytes still in the stream's buffer are counted too, which saves flushing after each
            // field. With 16384 bytes passed on after the table and 50 waiting, the end is 16434.
            ends[i] = uint32_t(written.size() + __fpending(file) - sizeof ends);
        }
        if (fflush(file) != 0 || ferror(file)) // later writes may succeed even after one has failed
            throw std::bad_alloc();
        memcpy(written.data(), ends.data(), sizeof ends);
        // Returns a copy, because `written` is used again for the next record.
        return {written};
    }

  private:
    static ssize_t append(void *self, const char *bytes, size_t count)
    {
        try {
            static_cast<Recorder *>(self)->written.append(bytes, count);
        } catch (const std::bad_alloc &) { // exceptions must not pass through the C library
            // Tells the stream that nothing was written. It then reports an error, from which
            // `record` throws again.
            return 0;
        }
        return ssize_t(count);
    }

    std::string written;
    char buffer[1 << 14];
    FILE *file;
};

std::vector<vn_ModelRecord> vn_modelRecordsOf(std::span<__VN_Model *const> models)
{
    VN_CHECK(vn_hasUsersValues(vn_currentDict()));
    std::vector<vn_ModelRecord> records(models.size());
    // Each range has a Recorder of its own and sets only its own elements of `records`, whose size
    // is fixed beforehand, so the threads need no lock.
    VN_parallelFor(int64_t(models.size()), 2048, [&](int64_t first, int64_t last) {
        Recorder recorder;
        for (int64_t i = first; i < last; ++i)
            records[i] = recorder.record(models[i]);
    });
    return records;
}

vn_ModelRecord vn_modelRecordOf(__VN_Model *model)
{
    VN_CHECK(vn_hasUsersValues(vn_currentDict(), model));
    return Recorder().record(model);
}

vn_FieldSet vn_modelRecordDifferences(const vn_ModelRecord &a, const vn_ModelRecord &b)
{
    if (a == b)
        return 0;
    const Ends endsOfA = endsOf(a), endsOfB = endsOf(b);
    vn_FieldSet set = 0;
    // Contents are compared and not positions. A longer name moves all the fields after it, but
    // only the name counts as different.
    for (size_t i = 0; i < nbFields; ++i)
        if (fieldOf(a, endsOfA, i) != fieldOf(b, endsOfB, i))
            set |= vn_field(fields[i].code);
    return set;
}

// ---- Restoring records

// Records within fields use the same table as in files.
static const vn_Prototypes *fieldTable()
{
    // Made at the first call and kept until the program ends. The table is written to memory as
    // for a file and read back from there.
    static const vn_Prototypes *table = [] {
        vn_Prototypes *made = vn_prototypeAllocate();
        char *bytes = nullptr;
        size_t size = 0;
        FILE *file = open_memstream(&bytes, &size);
        VN_prototypeBinaryWrite(file, VN_versionOutput);
        // Closing completes `bytes` and `size`, so it has to come before they are used.
        fclose(file);
        file = fmemopen(bytes, size, "rb");
        RecordReader in{{file, VN_versionOutput}};
        // The written table starts with a 32-bit value that isn't part of what
        // vn_prototypeBinaryRead reads.
        in.next<uint32_t>();
        vn_prototypeBinaryRead(file, made);
        fclose(file);
        free(bytes);
        return made;
    }();
    return table;
}

static void restoreField(__VN_Model *model, const Field &field, std::string_view bytes)
{
    if (!field.restore || bytes.empty())
        return;
    // The stream is opened only for reading, so the record isn't changed despite the cast.
    FILE *file = fmemopen(const_cast<char *>(bytes.data()), bytes.size(), "rb");
    // The version has to be the one with which Recorder wrote the field.
    RecordReader in{{file, VN_versionOutput}, fieldTable()};
    field.restore(in, model);
    fclose(file);
    vn_modelMarkChanged(model, field.changes);
}

// Creates the motion data of a simulated model, or frees it if the model isn't simulated any more.
static void updateMotionData(__VN_Model *model)
{
    const bool isSimulated = model->phyProps || model->jntInfo || model->chnVars;
    if (!isSimulated) {
        free(std::exchange(model->jntVars, nullptr));
        free(std::exchange(model->kineInfo, nullptr));
        model->nextJnt = model->prevJnt = model->lastJnt = nullptr;
        return;
    }
    // Only what is missing is created, so existing motion data keeps its state.
    if (model->jntInfo && !model->jntVars)
        model->jntVars = VN_dynajntvarAllocate();
    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
}

static void updatePositions(const std::unordered_set<__VN_Model *> &moved)
{
    // Updating a branch includes everything below it, so models with a moved model anywhere above
    // them are skipped. If an arm and its hand have both moved, only the arm's branch is updated,
    // even if the forearm between them hasn't.
    for (__VN_Model *model : moved) {
        const __VN_Model *above = model->father;
        while (above && !moved.count(const_cast<__VN_Model *>(above)))
            above = above->father;
        if (!above)
            vn_modelUpdateBranch(model->father, model);
    }
}

static void updateSkins(const std::unordered_set<__VN_Model *> &bound)
{
    // Changed models can be skins themselves or joints with skins. The set makes sure that a skin
    // bound to several changed joints is computed once.
    std::set<__VN_Model *> skins;
    for (__VN_Model *model : bound) {
        if (vn_isLocalEnvelope(model) || vn_isGlobalEnvelope(model))
            skins.insert(model);
        for (const envlist *binding = vn_firstSkin(model->envInfo); binding; binding = binding->next)
            skins.insert(binding->model);
    }
    // Called when all bindings are in place and before a skin is computed from them.
    vn_envelopRecordsChanged();
    for (__VN_Model *skin : skins) {
        vn_skinBegins(skin);
        VN_envelopCompUpdate(skin);
    }
}

void vn_modelRecordsRestore(std::span<const vn_RecordChange> changes)
{
    constexpr vn_FieldSet physics = vn_field(14) | vn_field(16) | vn_field(18) | vn_field(19),
                          envelopes = vn_field(17) | vn_field(25), chains = vn_field(20);
    std::unordered_set<__VN_Model *> moved, bound;
    bool isSimulated = false;

    for (const vn_RecordChange &change : changes) {
        // An earlier step may have restored some fields already.
        __VN_Model *model = change.model;
        const vn_FieldSet set =
            vn_modelRecordDifferences(vn_modelRecordOf(model), *change.to) & change.fields;
        const Ends ends = endsOf(*change.to);
        for (size_t i = 0; i < nbFields; ++i)
            if (set & vn_field(fields[i].code))
                restoreField(model, fields[i], fieldOf(*change.to, ends, i));

        // Restoring a chain can move its joints too, though it isn't one of the fields for the
        // place.
        if (set & (vn_placeFields | chains))
            moved.insert(model);
        if (set & envelopes)
            bound.insert(model);
        // Has to wait until all fields of the model are restored, because matter, joint and chain
        // are separate fields and together decide whether it is simulated.
        if (set & physics) {
            updateMotionData(model);
            isSimulated = true;
        }
        // Otherwise the next evaluation would bend chains towards their former goal.
        if (set & vn_placeFields) {
            VN_invKinGoalInvalidate(model);
            if (model->invKin)
                model->invKin->goalState = VN_IKGOAL_NONE;
        }
    }

    // Done once, when all models have their motion data. The pointers within a chain are set
    // before its geometry is updated.
    if (isSimulated)
        vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) {
            VN_dynachnSetChnListPtrs(chain);
            VN_dynachnGeometryUpdate(chain);
        });
    // Skins come last, since they follow the positions of their joints.
    updatePositions(moved);
    if (!bound.empty())
        updateSkins(bound);
}

// Restores only what differs between the two records, and leaves later changes to other fields
// alone. If they differ in the name and the model was moved since, it gets its name back and stays
// where it is.
void vn_modelRecordRestore(__VN_Model *model, const vn_ModelRecord &from, const vn_ModelRecord &to)
{
    const vn_RecordChange change = {model, &to, vn_modelRecordDifferences(from, to)};
    vn_modelRecordsRestore({&change, 1});
}
