#pragma once

#include <string>
#include <unordered_map>
#include <vector>

struct __VN_LclMap;
struct __VN_Texture3D;
class vn_TracedScene;

// The picture files that the textures of a run use. Picture n has the name "tex_n" in the text. Still pictures are
// defined once at the start of the text and keep their numbers; each frame defines its animated pictures with the
// numbers after them.
class vn_TracedPictures
{
  public:
    struct Picture {
        std::string file;
        int width, height;
    };

    // Writes the definitions of the pictures in all textures that aren't animated
    void defineStill(const vn_TracedScene &scene);

    // Writes the definitions of all other pictures in a frame, and forgets those of the frame before
    void defineFrame(vn_TracedScene *scene, int frame);

  private:
    int addPicture(__VN_LclMap *texture, int frame);
    void write(size_t first) const;

    std::vector<Picture> pictures;
    std::unordered_map<std::string, int> known; // by the name in the texture
    size_t nbStill = 0;
};

// Whether the texture has any effect
bool vn_isTextureNeeded(const __VN_LclMap *texture);
bool vn_isTextureNeeded(const __VN_Texture3D *texture);
