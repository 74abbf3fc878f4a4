/*
 * Saves copies of a model's shapes and clusters, and either hands them back in restore or frees
 * them in the destructor. restore empties both members, so the destructor then has nothing left to
 * free.
 */
#include "core/geometry/nurbs_command/former_shapes.h"

#include <utility>

#include "core/deform/cluster.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"

vn_FormerShapes::vn_FormerShapes(__VN_Model *whose)
    : model(whose), clusters(VN_modelklusterListDuplicate(model, 0, 1, 1))
{
    int next = 0;
    while (void *definition = VN_modelNextDefGet(model, &next))
        shapes.push_back(vn_geometryKind(model->type)->copy(definition));
}

vn_FormerShapes::~vn_FormerShapes()
{
    for (void *shape : shapes)
        vn_geometryKind(model->type)->dispose(shape);
    dropClusters(clusters);
}

void vn_FormerShapes::restore()
{
    int next = 0;
    for (void *shape : std::exchange(shapes, {}))
        VN_modelNextDefSet(model, &next, shape);
    // The model gets the saved clusters before the edited ones are dropped, because dropClusters
    // puts back whatever list it finds there.
    dropClusters(std::exchange(model->klusters, std::exchange(clusters, nullptr)));
    VN_clusterModelUpdate(model);
    VN_modelTouchGeometry(model);
}

// Their elements are found through the model.
void vn_FormerShapes::dropClusters(kluster *list)
{
    kluster *kept = std::exchange(model->klusters, list);
    VN_klusterDisposeAll(model);
    model->klusters = kept;
}
