#pragma once

#include <string>
#include <unordered_map>
#include <vector>

struct __VN_LclMap;
struct __VN_Texture3D;
class vn_TracedScene;

// The picture files that a run's textures show. Picture n has the name "tex_n" in the text. Still ones are defined once,
// at the start of the text, and keep their numbers; each frame defines its others behind them.
class vn_TracedPictures
{
  public:
    struct Picture {
        std::string file;
        int width, height;
    };

    // What all textures of the scene show that aren't animated. Writes the definitions
    void defineStill(const vn_TracedScene &scene);

    // The rest of what the textures show in a frame; those of the last one are forgotten
    void defineFrame(vn_TracedScene *scene, int frame);

  private:
    int numberOf(__VN_LclMap *texture, int frame);
    void write(size_t first) const;

    std::vector<Picture> pictures;
    std::unordered_map<std::string, int> known; // by the name that the texture has
    size_t nbStill = 0;
};

// It changes something
bool vn_isTextureNeeded(const __VN_LclMap *texture);
bool vn_isTextureNeeded(const __VN_Texture3D *texture);
