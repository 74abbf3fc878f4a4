#pragma once

#include <functional>
#include <memory>
#include <vector>

class vn_WeightsCopy;
struct __VN_Model;
struct kluster;

// A model's geometry with its clusters as they were when a dialog opened, which edits it at once
class vn_FormerShapes
{
  public:
    explicit vn_FormerShapes(__VN_Model *whose);
    vn_FormerShapes(const vn_FormerShapes &) = delete;
    ~vn_FormerShapes();

    void restore(); // once

    // The dialog is closed: restores, or hangs the new points of a skin on its skeleton
    void settle(bool isCancelled);

  private:
    void dropClusters(kluster *list);

    __VN_Model *model;
    std::vector<void *> shapes;
    kluster *clusters;
    std::unique_ptr<vn_WeightsCopy> weights; // of a skin
};

// The geometry that a model shows while a dialog tries what would become of it. Clusters, paths and the other shapes hear
// nothing of that. Whoever accepts restores it and then changes the model
class vn_ShapePreview
{
  public:
    explicit vn_ShapePreview(__VN_Model *whose);
    vn_ShapePreview(const vn_ShapePreview &) = delete;
    ~vn_ShapePreview();

    void show(const std::function<void(void *geometry)> &change); // of the geometry as it was
    void restore();
    const void *geometry() const { return former; } // as it was

  private:
    __VN_Model *model;
    void *former;
};
