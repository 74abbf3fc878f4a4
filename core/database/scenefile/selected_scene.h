#pragma once

#include <string>
#include <vector>

struct VN_ElemDict;
struct __VN_Elem;

bool vn_isAnySelected(VN_ElemDict *dict); // that a scene of the selection would have

// While it lives, a save finds the scene that "Save Selected" makes of what is selected in the views. The elements'
// `selected` tells what belongs to it: beside the objects, by the top of their hierarchy, what they wear, their shapes and
// animation, and the formulas that drive them.
class SelectedScene
{
  public:
    explicit SelectedScene(VN_ElemDict *dict);
    ~SelectedScene();
    SelectedScene(const SelectedScene &) = delete;
    SelectedScene &operator=(const SelectedScene &) = delete;

    // Formulas that had to stay out although they drive one of the objects: they read others
    std::vector<std::string> broken;

  private:
    std::vector<__VN_Elem *> hidden; // the other formulas: one file has them all
};
