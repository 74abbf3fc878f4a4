/*
 * Builds the models that the tests of the dynamics work on: solid() gives a model its geometry and
 * place, cube() does this for a box around its origin, and body() turns such a model into a body,
 * measured from the geometry that it has by then.
 */
#pragma once

#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "tests/database/saved_scene.h"
#include "tests/near.h"

// A scene with bodies and the models that act on them
class DynamicsScene : public SavedScene
{
  protected:
    void TearDown() override
    {
        takeModels(); // makes the fixture free icons, which commands make
        SavedScene::TearDown();
    }

    __VN_Model *solid(const char *name, VN_ModelType type, void *geometry, VN_Vector position,
                      __VN_Model *father = nullptr)
    {
        __VN_Model *model = newModel(name, father);
        VN_modelAddDefinition(model, type, geometry);
        model->trans = position;
        // A model with a father is reached through it, so only the top goes into the list.
        if (!father)
            VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_modelUpdateSonState(father, model, VN_MODEL_ALONE);
        VN_modelComputeBounding(model);
        return model;
    }

    __VN_Model *cube(const char *name, VN_Vector size, VN_Vector position, __VN_Model *father = nullptr)
    {
        return solid(name, VN_MODELTYPE_MESH, VN_meshCube(size * 0.5f, size * -0.5f), position, father);
    }

    // Makes the model a dynamic body of density 1
    __VN_Model *body(__VN_Model *model)
    {
        vn_dynaGiveBodyRecords(model);
        model->phyProps->density = 1;
        model->chnVars = VN_dynachnvarAllocate(/*posLock=*/0);
        VN_dynachnSetChnListPtrs(model);
        VN_dynaLinkRootToGravity(model);
        // The mass comes from density and geometry, so both have to be set before this call.
        VN_dynachnGeometryUpdate(model);
        return model;
    }
};
