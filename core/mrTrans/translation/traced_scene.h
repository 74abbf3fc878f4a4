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

// What of a render dictionary goes into the text of a frame, and under which names. It is gathered once, and all writers
// read it, so that what one of them defines is what the others name.
//
// A material's statement holds its textures and lights. So a material is written once for all models that add nothing to
// it, and again for each model that has textures of its own or is lit by other lights than the rest.

// A texture's statement: a picture or a solid pattern as it lies on a model, or the colours of a mesh's corners
struct vn_TracedTexture {
    std::string name;
    __VN_Elem *elem; // null: the colours
    bool isSolid;
    int32_t closedU, closedV; // the surface that it lies on

    // What it shows in this frame, by vn_TracedPictures::defineFrame
    int picture = -1;
    int width = 1, height = 1; // pixels
};

struct vn_TracedMaterial {
    std::string name;
    __VN_Elem *elem;           // null: the one for models without any
    __VN_Model *lit;           // whose lights it lists
    int solid = -1;            // these are places in vn_TracedScene::textures
    std::vector<int> pictures; // of the material, then of the model
    int colours = -1;          // of the corners
    std::vector<int> spaces;   // of each picture: the place of its coordinates among those of a corner; 0 for
                               // reflection maps, which have none
    int colourSpace = 0;

    __VN_Material *material() const;
};

struct vn_TracedModel {
    std::string name; // of its object
    __VN_Elem *elem;
    __VN_Model *model;
    std::vector<int> materials; // as polygons number them; never empty
};

struct vn_TracedLight {
    std::string name;
    __VN_Elem *elem;
    light *source;
};

// Gives each thing a name that no other thing of the kind has: names of files may repeat each other
class vn_TracedNames
{
  public:
    std::string take(const std::string &wanted);

  private:
    std::unordered_set<std::string> taken;
};

class vn_TracedScene
{
  public:
    // all: every model that is shown, else the selected ones. hidden: those that aren't shown too
    vn_TracedScene(VN_ElemDict *dict, bool all, bool hidden = false);

    // one model with all that it wears, shown or not
    vn_TracedScene(VN_ElemDict *dict, __VN_Elem *model);

    VN_ElemDict *dict;
    std::vector<vn_TracedLight> lights;
    bool hasDefaultLight; // the scene has none, not even hidden ones: this is called "default"
    std::vector<vn_TracedTexture> textures;
    std::vector<vn_TracedMaterial> materials;
    std::vector<vn_TracedModel> models;

  private:
    struct Wearer;

    void gatherLights();
    void add(__VN_Elem *elem);
    std::string objectName(__VN_Elem *elem);
    bool isLitApart(const __VN_Model *model) const;
    int materialFor(__VN_Elem *material, const Wearer &wearer);
    void addTextures(vn_TracedMaterial *traced, const Wearer &wearer);
    int textureFor(__VN_Elem *texture, const Wearer &wearer, const __VN_Elem *material, int number,
                   bool solid);

    std::map<const __VN_Elem *, std::string> objectNames;
    std::map<std::tuple<const __VN_Elem *, const __VN_Elem *, bool>, int> knownMaterials;
    std::map<std::tuple<const __VN_Elem *, const __VN_Elem *, const __VN_Elem *>, int> knownTextures;
    vn_TracedNames lightNames, textureNames, materialNames, modelNames;
};

bool vn_isReflectionMap(const __VN_LclMap *texture);

// The first shader instance of a chapter that the element has, null when none is to be used
struct __VN_UDF;
__VN_UDF *vn_tracedShader(VN_ElemDict *dict, __VN_Elem *elem, int chapter, std::string *name);
