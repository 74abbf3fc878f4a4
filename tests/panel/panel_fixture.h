/*
 * Writes a sample scene to a folder, opens it in a tool and, for tests that work the controls,
 * shows the panel in two windows. The tool gets its resource path before init() and the paths of
 * the scene after it, and the windows are built last. One application object serves the whole
 * process, while each test has a panel of its own.
 */
#pragma once

#include <gtest/gtest.h>

#include <X11/Shell.h>
#include <X11/StringDefs.h>

#include <filesystem>
#include <memory>
#include <sstream>

#include "plugin/panel/panel.h"
#include "tests/built.h"
#include "tests/panel/person.h"
#include "tests/plugin/tool_fixture.h"

// A tool with a scene of its own on disk, which has two textures
class SceneTest : public ToolTest
{
  protected:
    SceneTest()
    {
        const std::string resources = std::filesystem::absolute("rsrc");
        setenv("VN_DBDIR", resources.c_str(), /*overwrite=*/0);
        database = folder + "/database";
        EXPECT_EQ(system((built("sample_scene") + " " + database + " >/dev/null").c_str()), 0);

        tool->set("_rsrcPath", resources.c_str());
        tool->init();
        tool->set("_dbPath", database.c_str());
        tool->set("_fullScnName", "sample.1-0.dsc");
        tool->set("_renderMethod", "4"); // RENDER_BUILT_IN
        EXPECT_TRUE(tool->open());
    }

    // Returns the value of a setting, as it is written to projects.
    std::string setting(const std::string &name) const
    {
        // The space after the name keeps "_shadow" from being answered by a longer name that
        // begins alike.
        std::istringstream lines(written(*tool));
        for (std::string line; std::getline(lines, line);)
            if (line.starts_with(name + " "))
                return line.substr(name.size() + 1);
        return "no such setting";
    }

    std::string database;
    VkApp &app = theOne();

  private:
    static VkApp &theOne()
    {
        static const char *const defaults[] = {"*background: grey", nullptr};
        static VkApp *const app = new VkApp("Test", defaults);
        return *app;
    }
};

// The panel in two plain windows
class PanelTest : public SceneTest
{
  protected:
    PanelTest()
    {
        const auto createWindow = [this](const char *name, int x) {
            return XtVaCreatePopupShell(name, topLevelShellWidgetClass, app.shell, XtNx, x, XtNy, 0, nullptr);
        };
        main = createWindow("main", 0);
        extra = createWindow("extra", 700);
        panel->create(main, nullptr);
        panel->createExtraTabs(1, nullptr, extra);
        XtPopup(main, XtGrabNone);
        XtPopup(extra, XtGrabNone);
    }

    ~PanelTest() override
    {
        // The windows go first, while the panel still exists: members are destroyed after this
        // body.
        XtDestroyWidget(main);
        XtDestroyWidget(extra);
    }

    Widget main, extra;
    std::unique_ptr<LumacastGUI> panel = std::make_unique<LumacastGUI>(tool.get());
};
