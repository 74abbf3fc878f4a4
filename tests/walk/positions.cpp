/*
 * Turns the state of the scene into named lists of floats, so that two states can be compared
 * without knowing what each number means. positions() reads the scene as it stands, and
 * positionsAt() runs the same reading in a forked child at another frame and parses what the child
 * sends back. differing() compares lists number by number, so the order in which values are added
 * matters, while strayed() looks at points alone and accepts them in any order. Both take the
 * tolerance from isNear().
 */
#include "tests/walk/positions.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <sstream>

#include "core/anim/always_evaluated.h"
#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/custom_value.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/database/scenefile/merged_materials.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "tests/walk/program.h"

static void add(std::vector<float> &numbers, std::initializer_list<VN_Vector> vectors)
{
    for (const VN_Vector &vector : vectors)
        numbers.insert(numbers.end(), {vector.x, vector.y, vector.z});
}

// These prefixes keep a model's points and looks in entries apart from its own values. strayed()
// finds the point lists by the first one, so other keys must not start with it.
static constexpr char POINTS[] = "points of ", LOOKS[] = "looks of ";

// Adds the materials and textures that a model shows, including those from its fathers and its master.
static void addLooks(std::vector<float> &numbers, __VN_Model *model)
{
    for (const vn_Look &look : vn_looksOf(model)) {
        const __VN_Material *material = look.material;
        // A look without a material adds nothing here. The list gets shorter, which differing()
        // reports as well.
        if (material) {
            for (const VN_RGBA &colour : {material->ambient, material->diffuse, material->specular})
                numbers.insert(numbers.end(), {colour.red, colour.green, colour.blue});
            numbers.insert(numbers.end(), {material->exponent, material->reflect, material->transp,
                                           float(material->texture3D != nullptr)});
        }
        for (const __VN_LclMap *picture :
             {material ? material->texture2D : nullptr, look.pictureOwner ? look.pictureOwner->txt : nullptr})
            for (; picture; picture = picture->next) {
                const std::string name = std::filesystem::path(picture->picName).filename();
                // The file name without its folder becomes a number from 0 to 996. That range
                // suits isNear(): even at 996 the tolerance is 0.997, so two different remainders
                // are never taken as equal.
                numbers.insert(numbers.end(), {float(std::hash<std::string>()(name) % 997),
                                               float(picture->method), picture->uOffset, picture->vOffset,
                                               picture->uScale, picture->vScale, picture->blending});
            }
    }
}

Positions positions()
{
    const vn_WithoutMergedMaterials unmerged(vn_currentDict());
    Positions result;
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES,
                                   VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D}) {
        const VN_ElemList &list = vn_chapterOfKind(vn_currentDict(), kind);
        for (int i = 0; i < list.nbElems; ++i) {
            const __VN_Elem *elem = list.elems[i];
            // Deleted elements stay in the list with another state, so they are passed over here.
            if (elem->deleteState != VN_ELEM_LIVE || !elem->data || !elem->listNode)
                continue;
            const std::string name = std::string(list.name) + " " + elem->listNode->name;
            // This creates the entry even if no number follows, so differing() can notice that an
            // element is gone. The reference stays valid while more entries are added below, as a
            // std::map doesn't move its elements.
            std::vector<float> &numbers = result[name];
            if (kind == VN_CHAP_MODELS) {
                __VN_Model *model = vn_modelOf(elem);
                add(numbers, {model->scal, model->vrot, model->trans, model->gtrs});
                void *points = &result[POINTS + name];
                // The lambda can't capture anything because it is passed with a separate data
                // argument. That argument is the address of the local variable points, hence the
                // two levels of pointer.
                VN_modelTraverseCVs(
                    model,
                    [](VN_Vector *point, int, void **data) {
                        add(*static_cast<std::vector<float> *>(*data), {*point});
                    },
                    &points, /*ownMatrix=*/0);
                addLooks(result[LOOKS + name], model);
                if (model->role == VN_ALGO_INSTANCE) // its matrix places the points of the master
                    for (const float *row : model->gmat)
                        add(result[POINTS + name], {{row[0], row[1], row[2]}});
            } else if (kind == VN_CHAP_CAMERAS) {
                const auto &camera = *vn_cameraOf(elem);
                add(numbers, {camera.position, camera.interest, camera.rotation});
            } else if (kind == VN_CHAP_LIGHTS) {
                const auto &lamp = *vn_lightOf(elem);
                add(numbers, {lamp.position, lamp.interest});
            }
            history::eachCurve(elem, [&](const VN_ARelation &relation, const fcurve *curve) {
                const vn_CurveTarget *target = vn_curveTarget(relation.id, curve->type);
                // Curves without a known target, or whose target finds no record in this element,
                // are skipped. Angles flagged as degrees are converted, so a stored 1.5708 is
                // added as about 90 and compared at that scale.
                if (const void *record = target ? target->table->recordOf(elem->data.object) : nullptr)
                    numbers.push_back(
                        float(vn_fieldNumber(record, target->field, 0) * (target->degrees ? 180 / M_PI : 1)));
            });
        }
    }
    const custom_effect_list_struct *effects = VN_cusModel.sceneEffects;
    // The first node of the effect list is only a head without an effect of its own, and so is the
    // first of each value list. Effects of the same name add to one entry, in list order.
    for (const custom_effect_list_struct *effect = effects ? effects->next : nullptr; effect;
         effect = effect->next)
        for (const custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
            for (const fcurve *curve : value->fcv)
                if (curve && curve->nbKeys > 0) {
                    fcurve probe = *curve; // reading changes the curve's cache
                    result[std::string("effect ") + effect->name].push_back(
                        VN_fcurveValue(&probe, VN_frameToSec(VN_frameCurrent), VN_READ_ACTIVE_RANGE));
                }
    return result;
}

Positions positionsAt(int frame)
{
    // The child has its own copy of memory, so the new frame and the update never reach this
    // process. The update must come before positions(), which only reads. Each entry is sent as
    // the name, a line with the count, then the raw bytes of the floats.
    std::istringstream told(toldByChild([=](std::ostream &text) {
        vn_dopeHideZone(); // models don't move outside the zone
        VN_frameCurrent = frame;
        const vn_AlwaysEvaluated evaluated;
        VN_sceneUpdate(VN_frameToSec(frame));
        for (const auto &[name, numbers] : positions()) {
            text << name << '\n' << numbers.size() << '\n';
            text.write(reinterpret_cast<const char *>(numbers.data()),
                       std::streamsize(numbers.size() * sizeof(float)));
        }
    }));
    Positions result;
    size_t count = 0;
    for (std::string name; getline(told, name); name.clear()) {
        std::vector<float> &numbers = result[name];
        // Text that isn't a record ends up here. After a crash the child's text is just "\nended
        // with 11" or similar: the name is empty, "ended" is no number, and the result holds one
        // empty entry. Compared with a real state, the missing names then show up as different.
        if (!(told >> count)) // the process ended early
            break;
        // Takes the line break after the count, which would otherwise be read as the first byte of
        // the floats.
        told.get();
        numbers.resize(count);
        told.read(reinterpret_cast<char *>(numbers.data()), std::streamsize(count * sizeof(float)));
    }
    return result;
}

static bool isNear(float a, float b)
{
    // The tolerance grows with the size of a: 0.001 at 0 and 0.101 at 100. Two NaN count as equal,
    // though a plain comparison would never say so.
    return std::fabs(a - b) <= 1e-3f * (1 + std::fabs(a)) || (std::isnan(a) && std::isnan(b));
}

std::string differing(const Positions &a, const Positions &b)
{
    std::string names;
    // Goes through the names of a alone: an entry that exists only in b isn't reported, so the
    // order of the arguments matters. Lists of different length differ. Each name gets a leading
    // space, and an empty result means no difference.
    for (const auto &[name, numbers] : a)
        if (const auto other = b.find(name);
            other == b.end() ||
            !std::equal(numbers.begin(), numbers.end(), other->second.begin(), other->second.end(), isNear))
            names += " " + name;
    return names;
}

std::string strayed(const Positions &now, const Positions &then, bool joined)
{
    const auto isPoints = [](const std::string &name) { return name.starts_with(POINTS); };
    const auto hasPoint = [](const std::vector<float> &numbers, const float *point) {
        // Written as i + 2 < size() because size() - 2 would wrap around to a huge number for an
        // empty list.
        for (size_t i = 0; i + 2 < numbers.size(); i += 3)
            if (isNear(point[0], numbers[i]) && isNear(point[1], numbers[i + 1]) &&
                isNear(point[2], numbers[i + 2]))
                return true;
        return false;
    };
    std::string names;
    for (const auto &[name, numbers] : then) {
        const auto same = now.find(name);
        // A model that is gone is passed over unless joined is set, when its points may turn up in
        // the point list of any model.
        if (!isPoints(name) || (same == now.end() && !joined))
            continue;
        // Checks that each former point still exists somewhere, not that it kept its index.
        // Reordered or added points are therefore accepted. An instance's matrix rows are stored
        // as triples too and are looked up the same way.
        for (size_t i = 0; i + 2 < numbers.size(); i += 3) {
            const bool isThere = same != now.end()
                                     ? hasPoint(same->second, &numbers[i])
                                     : std::any_of(now.begin(), now.end(), [&](const auto &each) {
                                           return isPoints(each.first) && hasPoint(each.second, &numbers[i]);
                                       });
            if (!isThere) {
                names += " " + name;
                break;
            }
        }
    }
    return names;
}
