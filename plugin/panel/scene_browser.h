#pragma once

#include <string>
#include <vector>

#include "platform/viewkit/component.h"

// Where the user finds a scene: folders and databases at the left, the scenes of the chosen database at the right.
class SceneBrowser : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void create(Widget parent);
    void start(const std::string &database, const std::string &scene); // chosen now, if there are such

    const std::string &databaseDir() const { return database; } // empty: none chosen
    const std::string &scene() const { return chosen; }         // a file, the latest version of the scene

  private:
    void enter(const std::string &folder);
    void choose(const std::string &folder);
    void showFolders();
    void showScenes();

    std::string folder, database, chosen;
    std::vector<std::string> folders, scenes; // of the lines of both lists: paths, and names of files
    Widget folderName, listFolders, listScenes;
};
