#pragma once

#include <functional>
#include <memory>
#include <vector>

class vn_WeightsCopy;
struct __VN_Model;
struct kluster;

// Backup of a model's geometry and clusters, for a dialog that edits the model immediately
class vn_FormerShapes
{
  public:
    explicit vn_FormerShapes(__VN_Model *model);
    vn_FormerShapes(const vn_FormerShapes &) = delete;
    ~vn_FormerShapes();

    void restore(); // can be called once

    // To be called when the dialog is closed: restores the model if cancelled, or else binds new points of a skin to
    // its skeleton
    void finish(bool isCancelled);

  private:
    void dropClusters(kluster *list);

    __VN_Model *model;
    std::vector<void *> shapes;
    kluster *clusters;
    std::unique_ptr<vn_WeightsCopy> weights; // of a skin
};

// Shows a changed geometry for a model while the user tries settings in a dialog. Clusters, paths and other shapes
// aren't changed. If the user accepts, the caller must restore the geometry and then change the model
class vn_ShapePreview
{
  public:
    explicit vn_ShapePreview(__VN_Model *model);
    vn_ShapePreview(const vn_ShapePreview &) = delete;
    ~vn_ShapePreview();

    void show(const std::function<void(void *geometry)> &change); // changes a copy of the original
    void restore();
    const void *geometry() const { return former; } // the original geometry

  private:
    __VN_Model *model;
    void *former;
};
