#pragma once

#include <string>
#include <vector>

#include "platform/viewkit/component.h"

// Lets the user choose a scene: folders and databases are on the left, the scenes of the chosen database on the right.
class SceneBrowser : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void create(Widget parent);
    void start(const std::string &database, const std::string &scene); // selects them if they exist

    const std::string &databaseDir() const { return database; } // empty: none is chosen
    const std::string &scene() const { return chosen; }         // the file of the scene's latest version

  private:
    void enter(const std::string &folder);
    void choose(const std::string &folder);
    void showFolders();
    void showScenes();

    std::string folder, database, chosen;
    std::vector<std::string> folders, scenes; // paths, and file names, for each line of the lists
    Widget folderName, listFolders, listScenes;
};
