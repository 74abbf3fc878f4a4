#pragma once

#include <string>
#include <vector>

#include "platform/viewkit/component.h"

class Lumacast;

// The panel's second tab: which of the scene's 2D textures get pictures from the host, and where these lie meanwhile.
class TextureGUI : public VkComponent
{
  public:
    TextureGUI(const char *name, Lumacast &tool) : VkComponent(name), tool(tool) {}

    void create(Widget parent);
    void display(); // the textures of the scene as it is now

  private:
    bool takeFolder();
    void addSelected();
    void deleteInputs();

    Lumacast &tool;
    Widget texDirectoryName, listTextures;
    std::vector<std::string> lines;
    std::vector<int> textures; // of the lines: those without a name or a picture have none
};
