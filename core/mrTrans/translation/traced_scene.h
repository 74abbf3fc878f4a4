#pragma once

#include <stdint.h>

#include <map>
#include <string>
#include <tuple>
#include <unordered_set>
#include <vector>

struct VN_ElemDict;
struct __VN_Elem;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct light;

// Selects the objects of a render dictionary that the text of a frame contains, and gives them names. All functions
// that write statements read this record, so that names in one statement match the definitions in another.
//
// The statement of a material contains its textures and lights. So a material is written once for all models that don't
// add anything to it, and once more for each model that has its own textures or is lit by other lights.

// The statement of a texture: a picture or solid texture as it lies on a model, or the vertex colours of a mesh
struct vn_TracedTexture {
    std::string name;
    __VN_Elem *elem; // null: the vertex colours
    bool isSolid;
    int32_t closedU, closedV; // whether the textured surface is closed

    // The number of the picture in this frame, set by vn_TracedPictures::defineFrame
    int picture = -1;
    int width = 1, height = 1; // in pixels
};

struct vn_TracedMaterial {
    std::string name;
    __VN_Elem *elem;           // null: the material for models without one
    __VN_Model *lit;           // the model whose lights the statement lists
    int solid = -1;            // `solid`, `pictures` and `colours` are indexes in vn_TracedScene::textures
    std::vector<int> pictures; // first those of the material, then those of the model
    int colours = -1;          // vertex colours
    // For each picture: index of its coordinates among those of a corner; 0 for reflection maps, which have none
    std::vector<int> spaces;
    int colourSpace = 0;

    __VN_Material *material() const;
};

struct vn_TracedModel {
    std::string name; // name of the object in the text
    __VN_Elem *elem;
    __VN_Model *model;
    std::vector<int> materials; // by the material numbers of polygons; never empty
};

struct vn_TracedLight {
    std::string name;
    __VN_Elem *elem;
    light *source;
};

// Makes names unique within one kind of statement, since names of elements may occur more than once
class vn_TracedNames
{
  public:
    std::string uniqueName(const std::string &wanted);

  private:
    std::unordered_set<std::string> taken;
};

class vn_TracedScene
{
  public:
    // all: takes every visible model, else only selected ones. hidden: takes invisible models, too
    vn_TracedScene(VN_ElemDict *dict, bool all, bool hidden = false);

    // Takes one model with its materials and textures, even if it is invisible
    vn_TracedScene(VN_ElemDict *dict, __VN_Elem *model);

    VN_ElemDict *dict;
    std::vector<vn_TracedLight> lights;
    bool hasDefaultLight; // there are no lights, not even invisible ones: uses one named "default"
    std::vector<vn_TracedTexture> textures;
    std::vector<vn_TracedMaterial> materials;
    std::vector<vn_TracedModel> models;

  private:
    struct TexturedModel;

    void gatherLights();
    void add(__VN_Elem *elem);
    std::string objectName(__VN_Elem *elem);
    bool isLitDifferently(const __VN_Model *model) const;
    int materialFor(__VN_Elem *material, const TexturedModel &textured);
    void addTextures(vn_TracedMaterial *traced, const TexturedModel &textured);
    int textureFor(__VN_Elem *texture, const TexturedModel &textured, const __VN_Elem *material, int number,
                   bool solid);

    std::map<const __VN_Elem *, std::string> objectNames;
    std::map<std::tuple<const __VN_Elem *, const __VN_Elem *, bool>, int> knownMaterials;
    std::map<std::tuple<const __VN_Elem *, const __VN_Elem *, const __VN_Elem *>, int> knownTextures;
    vn_TracedNames lightNames, textureNames, materialNames, modelNames;
};

bool vn_isReflectionMap(const __VN_LclMap *texture);

// The first shader instance of the element in a chapter; null if it has none or none is to be used
struct __VN_UDF;
__VN_UDF *vn_tracedShader(VN_ElemDict *dict, __VN_Elem *elem, int chapter, std::string *name);
