#pragma once

#include <stdio.h>

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "plugin/work_folder.h"
#include "sceneapi/element.h"

class Lumacast;
struct QLN_Scene;

// One input: the host's picture on a texture of the scene.
struct TexAssoc {
    int index = 0;            // in the scene's list of 2D textures
    std::string origFileName; // the texture's own picture, without ".pic"; empty: none

    void Reset() { *this = {}; }
    bool operator==(const TexAssoc &) const = default;
};

// The tool's inputs. Textures that ask for it by their name, or that have no real picture, get one by themselves;
// the panel adds others. Before each frame the host's pictures are written to files, and the textures of the scene
// in memory point at them. Input i is the host's leg i.
class LumacastTex
{
  public:
    LumacastTex();

    void init(Lumacast *tool); // for the tool's scene, which is loaded
    int GetTextures();
    int count() const { return static_cast<int>(_texElems.size()); } // of the scene's 2D textures
    std::vector<std::string> names() const;                          // of these
    int CreateLegForTexElemIndex(int texture);
    int AddInput(const std::string &name); // for the texture of that name, if it has none; 0: no such texture
    void CreateMissingLegs();              // after inputs were copied
    std::optional<std::string> GetTexName(int texture) const;
    std::optional<std::string> GetTexPicName(int texture) const;
    std::optional<std::string> OwnPicName(int texture) const; // also while an input replaces it

    int SetupTextures(float time); // 0: no folder takes their pictures, which has been told
    void CleanupTextureFilesForLeg(int leg);
    void DeleteAllLegs();   // the textures get their own pictures back
    void ForgetScene();     // which is gone; the inputs look for their textures in the next one
    void CleanupTextures(); // no inputs, and no scene
    std::vector<std::string> picturesInUse() const; // files of the scene's own, in the last frame

    bool HasInputsOf(const LumacastTex &other) const { return _assoc == other._assoc; }
    void copyGuts(const LumacastTex &other); // settings only
    void Write(FILE *project) const;
    void Read(FILE *project);

    std::string _outputDir; // others follow when it doesn't take the pictures
    int _numTextureLegs = 0;
    std::array<TexAssoc, 50> _assoc; // there are no more inputs

  private:
    bool isTexture(int texture) const;
    bool HasInput(int texture) const;
    void FindTexturesOfInputs();
    int AddAskedInputs();
    void ShowPicture(int texture, const std::string &name, int animation);
    void ShowOwnPicture(const TexAssoc &input);
    bool SetupTexturesIn(const std::string &folder, float time);
    bool UseHostPicture(int leg, float time);
    std::string PictureStem(int texture) const;

    Lumacast *_tool = nullptr;
    const QLN_Scene *_toolScene = nullptr;
    std::vector<QLN_Elem> _texElems; // empty: no scene, or none in it
    std::vector<int> _animations;    // of these, as the scene has them: VN_T2dAnimation
    WorkFolder _pictures;
    std::string _picturesIn; // where that lies
};
