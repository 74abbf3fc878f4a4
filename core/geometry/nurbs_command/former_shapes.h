#pragma once

#include <vector>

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

  private:
    void dropClusters(kluster *list);

    __VN_Model *model;
    std::vector<void *> shapes;
    kluster *clusters;
};
