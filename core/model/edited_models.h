#pragma once

#include <functional>
#include <memory>
#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct __VN_GrafNode;
struct __VN_Material;
struct __VN_Model;
struct VN_Mesh;

// What commands on the selected models have in common: choosing the models, saving them for undo, and bringing the
// scene up to date.

// ALL: with all models of selected branches. ONCE: each selection once
enum vn_SelectionWalk { VN_WALK_ALL, VN_WALK_ONCE };
std::vector<__VN_GrafNode *> vn_selectedModels(vn_SelectionWalk walk);

bool vn_modelIsSurface(const __VN_Model *model); // a mesh, patch, face or NURBS surface

void vn_warnUser(const char *text); // shows a warning in the status line long enough to be read

// Tells the user that points which a command adds aren't moved with the model's clusters, if these have keys or
// constraints. To be called before the clusters are brought up to date, since some may be deleted then
void vn_warnOfClusters(__VN_Model *model);

// While an object of this class lives, everything that is saved goes into one step of the undo history
class vn_HistoryStep
{
  public:
    vn_HistoryStep();
    ~vn_HistoryStep();
    vn_HistoryStep(const vn_HistoryStep &) = delete;

  private:
    int opened;
};

// Saves the points that the user edits for undo: those of the active lattice if the model has one
void vn_savePointsForUndo(__VN_GrafNode *node);

// Adds a new model to the scene and selects it alone.
__VN_GrafNode *vn_addNewModel(__VN_Model *model);
// Selects all models that a command has made, even if single selection was on. Does nothing for fewer than two models.
void vn_selectMade(const std::vector<__VN_GrafNode *> &made);
// Selects the models that a command has made, and nothing else. If there are none, the selection stays as it is
void vn_selectOnlyMade(const std::vector<__VN_GrafNode *> &made);

// Frees a model that isn't in a scene yet
struct vn_ModelDisposer {
    void operator()(__VN_Model *model) const;
};
using vn_ModelPtr = std::unique_ptr<__VN_Model, vn_ModelDisposer>;

// Replaces all definitions of a mesh model, or none: make(mesh, data) returns the new mesh or null. VN_gblIndex gets
// the new point numbers of the first definition. The change is saved for undo
using vn_MeshMaker = VN_Mesh *(*)(VN_Mesh *mesh, void *data);
bool vn_remakeMeshes(__VN_GrafNode *node, vn_MeshMaker make, void *data);

// Changes all definitions of a model in the same way, as one step of the undo history. The first definition writes the
// tables of new point numbers, by which everything that refers to points is brought up to date
void vn_changeDefinitions(__VN_GrafNode *node, const std::function<void(void *geometry)> &change);

// Writes the new numbers of the old vertices into VN_gblIndex, for operations that don't do so themselves. Each old
// vertex gets the nearest new vertex within `reach` that isn't taken yet, else -1
void vn_matchVertices(const std::vector<VN_Vector> &old, const VN_Mesh *mesh, float reach);
std::vector<VN_Vector> vn_verticesOf(const VN_Mesh *mesh);

void VN_updateDeformation(); // for ALL models of the scene, selected or not

void vn_inverseSelection(); // turns the selected models INSIDE OUT; they stay selected
