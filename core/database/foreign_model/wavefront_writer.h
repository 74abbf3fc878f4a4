#pragma once

#include <functional>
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

// How to write geometry for which the format has several forms
struct WavefrontOptions {
    bool patchesAsMeshes = false;
    bool curvesAsTheyAre = false; // false: bezier curves and B-splines are written as polylines
};

// False for null models and joints, and for metaballs, whose system has the surface.
bool vn_hasSurfaceOrCurve(const __VN_Model *model);

// Writes a Wavefront object file and its material library. Vertices, normals and texture coordinates are numbered
// across all models in the file.
class WavefrontWriter
{
  public:
    // Each model is written in groups with its own name and the names of its ancestors up to `root`, which isn't
    // included. root null: the file is a whole scene for other programs. It uses only what they are known to support,
    // and each model is also an object.
    WavefrontWriter(const char *name, const __VN_Model *root);
    ~WavefrontWriter();

    // Path without suffix. False: it can't be created, and the user was told
    bool open(const std::string &path);

    // Adds one model without its children. False: its geometry can't be written, and the user was told.
    bool add(__VN_Model *model, const WavefrontOptions &options);

    bool close(); // false: the files are incomplete, and the user was told

  private:
    bool addOwn(__VN_Model *model, const WavefrontOptions &options);
    bool addInstance(__VN_Model *instance, const WavefrontOptions &options);
    void writeVertices(const __VN_Model *model, int number, const std::function<VN_Vector(int)> &point);
    void writeCount(const char *what, int number);
    void continueLine(int corner);
    void writeGroup(const __VN_Model *model);
    void writeMaterial(const __VN_Material *material);
    void noteTextures(const __VN_Model *model);
    void writeMesh(const __VN_Model *model, const VN_Mesh *mesh);
    std::vector<int> writeNormals(const __VN_Model *model, const VN_Mesh *mesh);
    std::vector<int> writeTextureCoordinates(const VN_Mesh *mesh);
    void writeFaces(const __VN_Model *model, const VN_Mesh *mesh, const std::vector<int> &textureNumbers,
                    const std::vector<int> &normals);
    void writePatch(const __VN_Model *model, const VN_Patch *patch);
    void writeCurve(const __VN_Model *model, const VN_Spline *spline);
    bool addCurve(const __VN_Model *model, VN_Spline *spline, bool asItIs);

    struct WrittenMaterial {
        std::string name;
        const __VN_Material *material;
    };

    const __VN_Model *const root;
    const std::string name;
    std::string path, statements, library;
    std::unique_ptr<NewFile> file;
    std::vector<WrittenMaterial> written;
    std::string currentMaterial; // the material named last
    int nbVertices = 0, nbTextures = 0, nbNormals = 0;
    bool hasSkippedTextures = false;
};
