#pragma once

#include <map>
#include <string>
#include <vector>

// A stand-in for the scene API: its functions replace those of the library in this program and store what the tool
// sets. The renderer fills pictures with `framePixel` of each place, so the host's image shows where a pixel comes
// from.
struct FakeScene {
    struct Texture {
        std::string name, picture;
        int animation = 0;
    };

    std::map<std::string, double> control; // render and play control, by the accessors' names
    std::map<std::string, std::string> texts;
    std::string sent; // each number in the order in which it was set: name and value on a line
    std::vector<Texture> textures;
    int scenes = 0;           // made and not destroyed
    bool renderFails = false; // before there is a picture
    bool renderStops = false; // and leaves it unfinished
};

extern FakeScene fake;

inline unsigned framePixel(int frame, int x, int y)
{
    return 0xff000000u | frame << 16 | (y & 255) << 8 | (x & 255);
}
