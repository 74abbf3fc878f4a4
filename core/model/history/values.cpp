// Undo for single records: cameras, lights, f-curves, and values of the spreadsheet.

#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/history/curve_copy.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/relations.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/system/text.h"

using namespace history;

// A null curve or a failed allocation leaves the copy null, and the constructor returns before it
// reads the curve. The copy has no owner until release() gives it one.
CurveCopy::CurveCopy(const fcurve *curve)
    : copy(curve ? VN_fcurveAllocate(curve->type, /*owner=*/nullptr) : nullptr)
{
    if (!copy)
        return;
    // Some values of models are only in curves, which may belong to a cluster or lattice of the model.
    std::optional<vn_WithUsersValues> users;
    // The optional starts the scope only for a held curve, yet lets it last to the end of the
    // constructor, so that both transfers below are covered.
    if (curve->held)
        users.emplace(vn_currentDict());
    VN_fcurveTransfer(curve, copy);
    if (curve->aux && (copy->aux = VN_fcurveAllocate(curve->type, /*owner=*/nullptr)))
        VN_fcurveTransfer(curve->aux, copy->aux);
}

// The fields that count as a change, without those that depend on the keys or on the last reading
static auto valuesOf(const fcurve &curve)
{
    // The last time and value count only for a held curve. For others both sides get 0, so two
    // curves that differ just in when they were last read, say at 1 and at 2, are equal.
    const bool isHeld = curve.held != 0;
    return std::tuple(curve.type, curve.nbKeys, curve.preExtrap, curve.postExtrap, curve.flags, curve.interp,
                      curve.active, curve.rangeStart, curve.rangeEnd, curve.shown, curve.held,
                      isHeld ? curve.lastTime : 0, isHeld ? curve.lastValue : 0);
}

static bool isSameKey(const VN_Fcvkey &a, const VN_Fcvkey &b)
{
    // Bytes are compared up to the end of interp, and the fields behind the padding one by one,
    // because padding can differ between equal keys. If interp began at byte 40 and took 4, front
    // would be 44. The owner is left out on purpose: each key points to its own curve, so it
    // differs between a curve and its copy.
    constexpr size_t front = offsetof(VN_Fcvkey, interp) + sizeof a.interp; // padding follows
    return memcmp(&a, &b, front) == 0 && a.tag == b.tag && a.keyType == b.keyType &&
           a.pathPoint == b.pathPoint && a.spare == b.spare;
}

bool CurveCopy::isOf(const fcurve *curve) const
{
    // The number of keys is part of valuesOf(), so the keys are compared only when both arrays are
    // equally long. The curve and the copy must both exist.
    return valuesOf(*curve) == valuesOf(*copy) &&
           std::equal(curve->keys, curve->keys + curve->nbKeys, copy->keys, isSameKey);
}

// Each key points back to the curve that holds it, so this must run whenever a key array has moved
// to another curve.
static void setKeyOwners(fcurve *curve)
{
    for (int i = 0; i < curve->nbKeys; ++i)
        curve->keys[i].owner = curve;
}

void CurveCopy::exchange(fcurve *curve)
{
    // The whole records change places, key arrays included, and the fields that must stay are then
    // swapped back. A second call restores the first state, which is what makes redo work.
    std::swap(*curve, *copy);

    // The identity of the curve stays, and so does its mark for a change.
    std::swap(curve->owner, copy->owner);
    std::swap(curve->name, copy->name);
    std::swap(curve->changed, copy->changed);
    // An empty aux after the swap means that the copy had none; swapping again returns the curve's
    // own.
    if (!curve->aux) // the copy is older than the snapshot, which a curve gets when the curve editor shows it
        std::swap(curve->aux, copy->aux);
    setKeyOwners(curve);
    setKeyOwners(copy);
    vn_fcurveSetChanged(curve);
}

fcurve *CurveCopy::release(void *owner)
{
    if (copy)
        copy->owner = owner;
    // Ownership passes to the caller, and a second call returns null.
    return std::exchange(copy, nullptr);
}

namespace
{

// Takes the fields from `kept` that views and renderers write, that other objects own, or that belong to the views,
// like the picture's format.
VN_Camera settingsOf(VN_Camera camera, const VN_Camera &kept)
{
    // The camera comes in by value with the settings to apply; each field overwritten here keeps
    // its present value in the scene. A new field that isn't a setting must be added here, or undo
    // will change it.
    camera.name = kept.name;
    camera.viewType = kept.viewType;
    camera.schematicFlags = kept.schematicFlags;
    camera.aspect = kept.aspect;
    camera.pictureFormat = kept.pictureFormat;
    camera.customAspect = kept.customAspect;
    camera.customWidth = kept.customWidth;
    camera.customHeight = kept.customHeight;
    camera.positionPath = kept.positionPath;
    camera.interestPath = kept.interestPath;
    memcpy(camera.window, kept.window, sizeof kept.window);
    memcpy(camera.screenMatrix, kept.screenMatrix, sizeof kept.screenMatrix);
    memcpy(camera.frustum, kept.frustum, sizeof kept.frustum);
    camera.userData = kept.userData;
    return camera;
}

// Works as for the camera. The links to the next light, the paths, the shader and the sun stay
// those of the present light, so an old record can't bring back outdated pointers for them. The
// contents of the sun are handled by LightSettings.
light settingsOf(light source, const light &kept)
{
    memcpy(source.name, kept.name, sizeof kept.name);
    source.renPosition = kept.renPosition;
    source.direction = kept.direction;
    source.spotDir = kept.spotDir;
    source.innerCos = kept.innerCos;
    source.outerCos = kept.outerCos;
    source.cosSpan = kept.cosSpan;
    source.falloffOn = kept.falloffOn;
    memcpy(source.depthMatrix, kept.depthMatrix, sizeof kept.depthMatrix);
    memcpy(source.mapProjection, kept.mapProjection, sizeof kept.mapProjection);
    source.map = kept.map;
    source.mapSize = kept.mapSize;
    source.filterRadius = kept.filterRadius;
    source.frameStep = kept.frameStep;
    source.filterFactor = kept.filterFactor;
    source.next = kept.next;
    source.positionPath = kept.positionPath;
    source.interestPath = kept.interestPath;
    source.selectiveCount = kept.selectiveCount;
    source.selectiveList = kept.selectiveList;
    source.sun = kept.sun;
    source.elemIndex = kept.elemIndex;
    source.dirty = kept.dirty;
    source.shader = kept.shader;
    source.userData = kept.userData;
    return source;
}

// Keeps a whole camera or light by value and exchanges it with the present one. The object is
// looked up anew at each use, since it may be deleted and come back between undo and redo.
template <class Record>
class Settings : public State
{
  public:
    explicit Settings(const __VN_GrafNode *node) : object(node)
    {
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        saved = *static_cast<Record *>(node->data);
    }

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        if (!node) // the camera or light may come back
            return false;
        const auto &present = *static_cast<const Record *>(node->data);
        // Both records take the kept fields from the present one, so only settings can differ: a
        // camera whose window alone has changed is idle.
        const Record now = settingsOf(present, present), then = settingsOf(saved, present);
        return memcmp(static_cast<const void *>(&now), static_cast<const void *>(&then), sizeof now) == 0;
    }

    bool exchange(Changes &) override
    {
        const __VN_GrafNode *node = object.node();
        // A missing object isn't a failure. Returning false would make replay() exchange the
        // states before it back and refuse the whole step.
        if (!node)
            return true;
        auto &present = *static_cast<Record *>(node->data);
        // The present record is copied before it is overwritten. With 5 saved and 8 present, the
        // first call leaves 5 in the scene and 8 saved, and the next one turns this round.
        const Record now = present;
        present = settingsOf(saved, present);
        saved = now;
        touch(present);
        return true;
    }

  protected:
    Object object;

  private:
    // The type of the record picks the overload: a light is marked dirty after the exchange, a
    // camera needs nothing.
    static void touch(VN_Camera &) {}
    static void touch(light &source) { source.dirty = 1; }

    Record saved;
};

// The display state of an object, for commands that hide or show it
class Display : public State
{
  public:
    explicit Display(const __VN_GrafNode *node) : object(node), display(node->display) {}

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        // Unlike for Settings, a missing node makes this state idle.
        return !node || node->display == display;
    }
    bool exchange(Changes &) override
    {
        if (__VN_GrafNode *node = object.node())
            std::swap(node->display, display);
        return true;
    }

  private:
    Object object;
    int32_t display; // VN_ShowState
};

// A light, with the place and time of a sun
class LightSettings : public Settings<light>
{
  public:
    explicit LightSettings(const __VN_GrafNode *node) : Settings(node)
    {
        // The scope in the base constructor has already ended here, so the sun needs one of its
        // own.
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        sun = sunOf(node);
    }

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        // The node is tested first because sunOf() reads the light through it.
        return node && Settings::isIdle() && sunOf(node) == sun;
    }

    bool exchange(Changes &changes) override
    {
        const __VN_GrafNode *node = object.node();
        VN_SunData *present = node ? vn_lightOf(node)->sun : nullptr;
        // The sun's values are exchanged only if the light had a sun when saved and has one now.
        // The former values are copied first, since sun is overwritten with the present ones
        // before they are applied. The base class then exchanges the rest and leaves the pointer
        // to the sun alone.
        if (const std::optional<Sun> former = sun; present && former) {
            sun = sunOf(node);
            VN_strSet(&present->location, former->location.c_str());
            present->latitude = former->latitude;
            present->longitude = former->longitude;
            present->time = former->time;
        }
        return Settings::exchange(changes);
    }

  private:
    struct Sun {
        std::string location;
        int32_t latitude, longitude;
        int64_t time;
        bool operator==(const Sun &) const = default;
    };
    static std::optional<Sun> sunOf(const __VN_GrafNode *node)
    {
        const VN_SunData *data = vn_lightOf(node)->sun;
        if (!data)
            return std::nullopt;
        // A null location is read as an empty text, so the two count as equal in isIdle().
        return Sun{data->location ? data->location : "", data->latitude, data->longitude, data->time};
    }

    std::optional<Sun> sun;
};

// A value that was typed into the spreadsheet or came from a device
class TypedValue : public State
{
  public:
    TypedValue(const VN_ElemIdentity &elem, const VN_AttGrpIndex &attribute) : elem(elem), index(attribute) {}

    bool read()
    {
        const __VN_Elem *foundElem = vn_elementAt(vn_currentDict(), elem);
        const vn_WithUsersValues users(vn_currentDict(), foundElem ? foundElem->data.object : nullptr);
        value = {};
        if (VN_edElementAttValueGet(&elem, &index, &value) != 1)
            return false;
        if (value.type == VN_TYP_STRING) {
            if (!value.value.s)
                return false;
            // The text is copied because the pointer in value belongs to others and may not
            // outlast the next change. For strings only this copy is used later.
            text = value.value.s;
        }
        if (const __VN_Model *turned = model())
            turns = {turned->pathParam[0], turned->pathParam[1]};
        return true;
    }

    bool isIdle() const override
    {
        TypedValue now(elem, index);
        // A value that reaches beyond the node itself never counts as idle, since reading this one
        // element doesn't show what the others have.
        return !isOfBranch() && now.read() && now.turns == turns && now.has(value, text);
    }

    bool exchange(Changes &) override
    {
        VN_AttributeValue former = value;
        std::string formerText = text;
        const std::array<float, 2> formerTurns = turns;
        if (!read())
            return true;
        // After read(), value holds what the scene has now, for the way back. With a former 2 and
        // a present 5, 2 is set and 5 stays saved; if the scene already has 2, setting is skipped,
        // except for values of a branch.
        const bool isThere = has(former, formerText);
        // The saved pointer may be outdated, so it is set to the local text, which lives until the
        // call below has returned.
        if (former.type == VN_TYP_STRING)
            former.value.s = formerText.c_str();
        // Another state of the step may have restored the value already. Setting it again would also change models that
        // follow.
        if (!isThere || isOfBranch())
            VN_edElementAttValueSet(&elem, &index, &former);
        // This follows the setting of the value, so that the saved turns are what remains in the
        // model.
        if (__VN_Model *turned = model())
            std::ranges::copy(formerTurns, turned->pathParam);
        return true;
    }

  private:
    bool has(const VN_AttributeValue &other, const std::string &otherText) const
    {
        return other.type == VN_TYP_STRING ? otherText == text
                                           : memcmp(&other.value, &value.value, sizeof value.value) == 0;
    }

    __VN_Model *model() const
    {
        const __VN_Elem *foundElem =
            elem.chapter == chapters::models ? vn_elementAt(vn_currentDict(), elem) : nullptr;
        return vn_modelOf(foundElem);
    }

    bool isOfBranch() const
    {
        const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, &index);
        return attribute && attribute->scope != VN_SCOPE_NODE;
    }

    VN_ElemIdentity elem;
    VN_AttGrpIndex index;
    VN_AttributeValue value = {};
    std::string text;
    std::array<float, 2> turns = {}; // of a model under direction constraints
};

} // namespace

std::unique_ptr<State> history::copyLight(const __VN_GrafNode *node)
{
    return std::make_unique<LightSettings>(node);
}

std::unique_ptr<State> history::copyCamera(const __VN_GrafNode *node)
{
    return std::make_unique<Settings<VN_Camera>>(node); // as for models, hiding alone makes no step
}

bool vn_grafnodeSaveHistoryDisplay(__VN_GrafNode *node)
{
    if (!records() || !node)
        return false;
    // The state takes the display as it is now, so callers must save before they hide or show the
    // object.
    save(std::make_unique<Display>(node));
    return true;
}

// Saves nothing and returns 0, the same answer that VN_sprdSaveHistory() gives when it has kept no
// state.
int VN_cameraSaveHistory(__VN_GrafNode *)
{
    return 0;
}

int VN_lightSaveHistory(__VN_GrafNode *)
{
    return 0;
}

int VN_fcurveSaveHistory(__VN_Elem *)
{
    return 0;
}

int VN_sprdSaveHistory(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index)
{
    if (!records() || !elem || !index)
        return 0;
    auto value = std::make_unique<TypedValue>(*elem, *index);
    // A state whose value can't be read is dropped here, so a step holds only states with
    // something to restore. As with the display, the call must come before the new value is set.
    if (!value->read())
        return 0;
    save(std::move(value));
    return 1;
}
