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

// What the commands on the selected models have in common: whom they work on, what they ask, and how the scene learns
// of it.

// With the members of selected branches, or each selection once
enum vn_SelectionWalk { VN_WALK_ALL, VN_WALK_ONCE };
std::vector<__VN_GrafNode *> vn_selectedModels(vn_SelectionWalk walk);

bool vn_modelIsSurface(const __VN_Model *model); // a mesh, patch, face or NURBS surface

void vn_warnUser(const char *text); // stands for as long as it takes to read

// One step of the undo history for as long as it lives
class vn_HistoryStep
{
  public:
    vn_HistoryStep();
    ~vn_HistoryStep();
    vn_HistoryStep(const vn_HistoryStep &) = delete;

  private:
    int opened;
};

// For the undo history: the points that the user edits, which are those of an active lattice if the model has one
void vn_savePoints(__VN_GrafNode *node);

// The new model becomes the only selected one of the scene.
__VN_GrafNode *vn_addNewModel(__VN_Model *model);
// What a command has made of several models stays selected together, though only one could be selected before. It does
// nothing about fewer than two.
void vn_selectMade(const std::vector<__VN_GrafNode *> &made);
// Also without the models that they were made of, and the groups by which these were selected. Nothing made: all stays
void vn_selectOnlyMade(const std::vector<__VN_GrafNode *> &made);

// After its points were changed: deformers, file, envelope
void vn_modelIsEdited(__VN_Model *model);

// It is in no scene yet
struct vn_ModelDisposer {
    void operator()(__VN_Model *model) const;
};
using vn_ModelPtr = std::unique_ptr<__VN_Model, vn_ModelDisposer>;

// Makes all definitions of a mesh model anew, or none: make(mesh, data) gives the new one or null. VN_gblIndex follows
// the first. The step is saved
using vn_MeshMaker = VN_Mesh *(*)(VN_Mesh *mesh, void *data);
bool vn_remakeMeshes(__VN_GrafNode *node, vn_MeshMaker make, void *data);

// Changes each definition of a model in the same way, as a step of the undo history. The tables of the new numbers are
// written for the first, and what hangs on them follows
void vn_changeDefinitions(__VN_GrafNode *node, const std::function<void(void *geometry)> &change);

// Writes into VN_gblIndex where the old vertices are now, for operations that don't: the nearest new one within
// `reach`, each once, else -1
void vn_followVertices(const std::vector<VN_Vector> &old, const VN_Mesh *mesh, float reach);
std::vector<VN_Vector> vn_verticesOf(const VN_Mesh *mesh);

void VN_updateDeformation(); // ALL models of the scene, selected or not

void vn_inverseSelection();
