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

// An input: a picture of the host on a texture of the scene
struct TexAssoc {
    int index = 0;            // number in the scene's list of 2D textures
    std::string origFileName; // the texture's own picture, without ".pic"; empty: none

    void Reset() { *this = {}; }
    bool operator==(const TexAssoc &) const = default;
};

// The tool's inputs. Textures whose name asks for it or that have no real picture get an input automatically; the panel
// adds others. Before each frame, the host's pictures are written to files, which the textures of the loaded scene then
// show. Input i is leg i of the host.
class LumacastTex
{
  public:
    LumacastTex();

    void init(Lumacast *tool); // after the tool's scene was loaded
    int GetTextures();         // reads the list of the scene's textures; 0: a texture can't be read
    int count() const { return static_cast<int>(_texElems.size()); } // of the scene's 2D textures
    std::vector<std::string> names() const;                          // of these textures
    int CreateLegForTexElemIndex(int texture);
    int AddInput(const std::string &name); // for the texture with that name; 0: there is none
    void CreateMissingLegs();              // after inputs were copied
    std::optional<std::string> GetTexName(int texture) const;
    std::optional<std::string> GetTexPicName(int texture) const;
    std::optional<std::string> OwnPicName(int texture) const; // even if an input replaces it

    int SetupTextures(float time); // 0: no folder has room for the pictures; a warning was shown
    void CleanupTextureFilesForLeg(int leg);
    void DeleteAllLegs();   // the textures show their own pictures again
    void ForgetScene();     // after it was destroyed; the next scene's textures are used then
    void CleanupTextures(); // removes all inputs and forgets the scene
    std::vector<std::string> picturesInUse() const; // the scene's own files used for the last frame

    bool HasInputsOf(const LumacastTex &other) const { return _assoc == other._assoc; }
    void copyGuts(const LumacastTex &other); // copies only the settings
    void Write(FILE *project) const;
    void Read(FILE *project);

    std::string _outputDir; // if it can't be used, others are tried
    int _numTextureLegs = 0;
    std::array<TexAssoc, 50> _assoc; // the maximum number of inputs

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
    std::vector<QLN_Elem> _texElems; // empty: no scene, or no textures in it
    std::vector<int> _animations;    // original VN_T2dAnimation of each texture
    WorkFolder _pictures;
    std::string _picturesIn; // parent folder of _pictures
};
