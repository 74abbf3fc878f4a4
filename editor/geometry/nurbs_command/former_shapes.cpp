/*
 * Provides two ways to take back what a dialog did to a model's geometry. vn_FormerShapes copies
 * the shapes, the clusters and, for a skin with a skeleton, the weights; restoring hands these
 * copies to the model and empties its own members, so the destructor disposes only of what was not
 * handed over. vn_ShapePreview keeps a single copy and swaps the contents of the model's record
 * with a changed duplicate of it, so the record itself stays at its address.
 */
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/deform/envelope.h"

#include <utility>

#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/temporary_value.h"

vn_FormerShapes::vn_FormerShapes(__VN_Model *model)
    : model(model),
      clusters(VN_modelklusterListDuplicate(model, /*applyMatrix=*/0, /*makesElement=*/1, /*withAnim=*/1))
{
    // next is the cursor of the walk through the definitions; restore walks the same way, so each
    // copy returns to its own place.
    int next = 0;
    while (void *definition = VN_modelNextDefGet(model, &next))
        shapes.push_back(vn_geometryKind(model->type)->copy(definition));
    if (vn_modelIsSkin(model) && VN_envelopSkelRoot(model))
        weights = std::make_unique<vn_WeightsCopy>(model);
}

vn_FormerShapes::~vn_FormerShapes()
{
    for (void *shape : shapes)
        vn_geometryKind(model->type)->dispose(shape);
    dropClusters(clusters);
}

void vn_FormerShapes::finish(bool isCancelled)
{
    // Only the first shape is compared. A different number of points means that the skin has
    // points to be bound.
    const auto count = [this](void *shape) { return vn_geometryKind(model->type)->nbPoints(shape); };
    if (isCancelled)
        restore();
    else if (vn_modelIsSkin(model) && !shapes.empty() && count(shapes[0]) != count(model->data[0]))
        VN_envelopNewVertAssign(model);
}

void vn_FormerShapes::restore()
{
    const auto putBack = [this] {
        int next = 0;
        // The exchange empties shapes, as the model owns them from here on and the destructor must
        // not dispose of them.
        for (void *shape : std::exchange(shapes, {}))
            VN_modelNextDefSet(model, &next, shape);
    };
    // For a skin, putting back the shapes is left to the exchange of the weights, which receives
    // it as a callback.
    if (weights)
        weights->exchange(model, putBack);
    else
        putBack();
    // The inner exchange takes the backup out of this object, the outer one puts it into the model
    // and returns the edited clusters, which are then disposed of.
    dropClusters(std::exchange(model->klusters, std::exchange(clusters, nullptr)));
    VN_clusterModelUpdate(model);
    VN_modelTouchGeometry(model);
}

// Disposes of clusters. They must be in the model for this, as their elements are found through it. The settings that
// the model has for all its clusters are hidden meanwhile, as they are disposed of with the last animated cluster.
void vn_FormerShapes::dropClusters(kluster *list)
{
    const TemporaryValue kept(model->klusters, list);
    const TemporaryValue settings(model->clusterAnim, nullptr);
    VN_klusterDisposeAll(model);
}

// ---- One shape

vn_ShapePreview::vn_ShapePreview(__VN_Model *model)
    : model(model), former(vn_geometryKind(model->type)->copy(model->definition))
{
}

vn_ShapePreview::~vn_ShapePreview()
{
    vn_geometryKind(model->type)->dispose(former);
}

template <class Record>
static void exchange(void *a, void *b)
{
    std::swap(*static_cast<Record *>(a), *static_cast<Record *>(b));
}

// Exchanges only the contents of the record, and keeps its name, as other records refer to both.
void vn_ShapePreview::show(const std::function<void(void *geometry)> &change)
{
    // Starts from the original on each call, so successive settings don't add up. After the swap,
    // changed holds the contents shown before, and these are disposed of below.
    void *changed = vn_geometryKind(model->type)->copy(former);
    change(changed);
    if (model->type == VN_MODELTYPE_SPLINE) {
        exchange<VN_Spline>(model->definition, changed);
        // The first swap moved the names along with the rest; this second one returns each to its
        // record.
        std::swap(static_cast<VN_Spline *>(model->definition)->name, static_cast<VN_Spline *>(changed)->name);
    } else if (model->type == VN_MODELTYPE_PATCH) {
        exchange<VN_Patch>(model->definition, changed);
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        exchange<__VN_NurbsCrv>(model->definition, changed);
    } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        exchange<VN_NurbsSrf>(model->definition, changed);
    }
    vn_geometryKind(model->type)->dispose(changed);
    VN_modelTouchDefinition(model);
}

void vn_ShapePreview::restore()
{
    // An empty change shows a plain copy of the original, so former stays available for further
    // previews.
    show([](void *) {});
}
