#pragma once

#include <string>
#include <vector>

#include "platform/viewkit/component.h"

class Lumacast;

// The panel's second tab: chooses which 2D textures of the scene get pictures from the host, and the folder for these
// pictures.
class TextureGUI : public VkComponent
{
  public:
    TextureGUI(const char *name, Lumacast &tool) : VkComponent(name), tool(tool) {}

    void create(Widget parent);
    void display(); // updates the list of textures

  private:
    bool takeFolder();
    void addSelected();
    void deleteInputs();

    Lumacast &tool;
    Widget texDirectoryName, listTextures;
    std::vector<std::string> lines;
    std::vector<int> textures; // one for each line; those without name or picture aren't listed
};
