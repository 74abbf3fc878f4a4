/*
 * Sets up a scene with one selected ball, a new channel setup and a folder of its own for driver
 * programs. Tests add drivers to the setup, connect them by formulas, and read the results as text
 * or as curves of the ball. Messages to the user are gathered in one string for the checks. SetUp
 * changes global state that TearDown gives back, so derived fixtures must call both.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <optional>

#include "core/channel/setup.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "tests/anim/item_scene.h"
#include "tests/built.h"
#include "tests/folder.h"
#include "tests/heard.h"

// A scene with a selected ball and drivers for it: the installed one and those that tests write
class ChannelScene : public ItemScene
{
  protected:
    void SetUp() override
    {
        ItemScene::SetUp();
        // The flag is 0 only until SetUp returns, so tests that show further objects under fixed
        // names set it again.
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
        ball = shown("ball");
        selectOnly(nodeOf(ball));
        vn_vantChn = new _vn_Chns;
        VN_standaloneRenderer = 1;

        // The targets are absolute because a relative link is resolved from the folder that holds
        // it.
        for (const char *file : {"mouse", "mouse.drv", "recorded_motion", "recorded_motion.drv"})
            std::filesystem::create_symlink(
                std::filesystem::absolute(built("3D/channels") / std::filesystem::path(file)), folder / file);
        former = vn_chnFolder();
        vn_chnSetFolder(folder);
        setenv("VN_DRIVER_TIMEOUT", "100", 1); // long, as programs start slowly on busy machines
        said().clear();
        heard.emplace([](const vn_Message &message) { said() += std::string(message.text) + "|"; });
    }

    void TearDown() override
    {
        heard.reset();
        VN_standaloneRenderer = 0;
        vn_chnSetFolder(former);
        unsetenv("VN_DRIVER_TIMEOUT");
        vn_chnDispose(std::exchange(vn_vantChn, nullptr));
        vn_chnDispose(std::exchange(vn_chnPrevSetup, nullptr));
        ItemScene::TearDown();
    }

    std::optional<Heard> heard;

    static std::string &said()
    {
        static std::string text;
        return text;
    }

    void writeFile(const std::string &name, const std::string &text) const
    {
        // The stream is a temporary, so the file is closed before it can be run; Linux refuses to
        // execute a file that is open for writing.
        std::ofstream(folder / name) << text;
        std::filesystem::permissions(folder / name, std::filesystem::perms::owner_all);
    }

    // Returns a driver with inputs of these names, as if its program had described them.
    static _vn_ChnDrv driver(const std::string &name, const std::vector<std::string> &dofs)
    {
        _vn_ChnDrv made;
        made.name = name;
        for (const std::string &dof : dofs)
            made.dofs.emplace_back().name = dof;
        return made;
    }

    static void add(const _vn_ChnDrv &added) { ASSERT_TRUE(vn_chnAddDriver(*vn_vantChn, added)); }
    void addInstalled(const std::string &name)
    {
        _vn_ChnDrv installed;
        installed.name = name;
        ASSERT_TRUE(vn_chnDescribe(&installed)) << said();
        add(installed);
    }

    static bool connect(const std::string &formula)
    {
        channel_item_strct connection;
        connection.formula = vn_ChnFormula(vn_chnParse(formula));
        return connection.formula.get() && vn_chnAddConnection(*vn_vantChn, std::move(connection));
    }

    static std::string formulas()
    {
        // Each connection ends in a bar, as in "ball.etrnx = CHN mouse.x|", and a setup without
        // connections gives an empty string.
        std::string all;
        for (const channel_item_strct &item : vn_vantChn->items)
            all += item.formula.text(item.formula.get()->root) + (item.valid ? "|" : " (gone)|");
        return all;
    }

    fcurve *curve(int type)
    {
        // Gives null if the ball has no such curve. It reads the member ball, so a test can point
        // that to another object first.
        int relation, group, found;
        const VN_FcvAccessInfo any = {1, 0, 0};
        return VN_edElementStaticFcvGet(vn_elementOf(ball), type, &any, &relation, &group, nullptr, &found);
    }

    __VN_Model *ball = nullptr;
    const OwnFolder folder;

  private:
    std::string former;
};
