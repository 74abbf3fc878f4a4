#pragma once

#include <memory>
#include <string>
#include <vector>

struct VN_Mesh;
struct VN_Patch;
struct VN_Spline;
struct VN_Vector;
struct __VN_Material;
struct __VN_Model;
class NewFile;

// How geometry is written that has more than one form there
struct WavefrontOptions {
    bool patchesAsMeshes = false;
    bool curvesAsTheyAre = false; // else bezier curves and B-splines become lines that follow them
};

// Null models and joints have none, nor have metaballs: their system has it.
bool vn_hasSurfaceOrCurve(const __VN_Model *model);

// A Wavefront object file in the making, with its material library. Numbers of vertices, normals and texture
// coordinates run on over all models that are added.
class WavefrontWriter
{
  public:
    // Models are in groups of their own name and those of their fathers, but for `root`. Without one the file is a whole
    // scene for other programs, and has nothing that these are known to miss: each model is an object, too.
    WavefrontWriter(const char *name, const __VN_Model *root);
    ~WavefrontWriter();

    bool
    open(const std::string &path); // without suffix. False: there can be no such file, which has been told

    // False: the model has no geometry that can be written, which has been told. Models below it aren't added.
    bool add(__VN_Model *model, const WavefrontOptions &options);

    bool close(); // false: not all could be written, which has been told

  private:
    bool addOwn(__VN_Model *model, const WavefrontOptions &options);
    bool addInstance(__VN_Model *instance, const WavefrontOptions &options);
    void vertex(const __VN_Model *model, const VN_Vector &place);
    void count(const char *what, int number);
    void continueLine(int corner);
    void group(const __VN_Model *model);
    void material(const __VN_Material *material);
    void noteTextures(const __VN_Model *model);
    void mesh(const __VN_Model *model, const VN_Mesh *mesh);
    std::vector<int> normals(const __VN_Model *model, const VN_Mesh *mesh);
    std::vector<int> texturePlaces(const VN_Mesh *mesh);
    void faces(const __VN_Model *model, const VN_Mesh *mesh, const std::vector<int> &places,
               const std::vector<int> &normals);
    void patch(const __VN_Model *model, const VN_Patch *patch);
    void curve(const __VN_Model *model, const VN_Spline *spline);
    bool addCurve(const __VN_Model *model, VN_Spline *spline, bool asItIs);

    struct Written {
        std::string name;
        const __VN_Material *material;
    };

    const __VN_Model *const root;
    const std::string name;
    std::string path, statements, library;
    std::unique_ptr<NewFile> file;
    std::vector<Written> written;
    std::string current; // last material named
    int nbVertices = 0, nbTextures = 0, nbNormals = 0;
    bool leftTextures = false;
};
