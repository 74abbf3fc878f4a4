#pragma once

#include <string>
#include <vector>

struct VN_ElemDict;
struct __VN_Elem;

// Like VN_edGetSelectedElements. But a camera or spot light has one file with its interest, so each selects both
void vn_selectWithInterests(VN_ElemDict *dict);
bool vn_isAnySelected(VN_ElemDict *dict); // whether "Save Selected" would save anything

// An object that isn't selected, but moves or shapes one that is, such as "road1, which car1 follows"; empty: none
std::string vn_missedBySelection(VN_ElemDict *dict);

// Whether a selected hierarchy contains instances. The files of models don't name masters, so without their scene
// instances show nothing
bool vn_isAnyInstanceSelected(VN_ElemDict *dict);

// Whether a selected hierarchy has a lattice, or lies on a curve, surface or wave. The files of models have the shape
// without it
bool vn_isAnyBentModelSelected(VN_ElemDict *dict);

// While an object of this class exists, a save writes the scene for "Save Selected". `selected` marks the elements that
// belong to it: the hierarchies of the objects that are selected in the views, their materials and textures, their
// shapes and animation, and the expressions that drive them.
class SelectedScene
{
  public:
    explicit SelectedScene(VN_ElemDict *dict);
    ~SelectedScene();
    SelectedScene(const SelectedScene &) = delete;
    SelectedScene &operator=(const SelectedScene &) = delete;

    // Expressions that drive one of the objects, but were left out because they read other objects
    std::vector<std::string> broken;

  private:
    std::vector<__VN_Elem *> hidden; // all other expressions, since one file has them all
};
