#pragma once

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "core/render/linefile.h"
#include "core/system/process.h"
#include "core/system/status.h"

// A folder for line files, and what is told about them
class LineDrawings : public testing::Test
{
  protected:
    void SetUp() override
    {
        folder = mkdtemp(folder.data());
        VN_standaloneRenderer = 1;
        told.clear();
        former = VN_statusSetHandler([](int, const char *text) { told += text; });
    }
    void TearDown() override
    {
        VN_statusSetHandler(former);
        VN_standaloneRenderer = 0;
        std::filesystem::remove_all(folder);
    }

    std::string path(const std::string &name) const { return folder + "/" + name; }

    std::string content(const std::string &name) const
    {
        std::ifstream file(path(name));
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void write(const std::string &name, const std::string &bytes) const
    {
        std::ofstream(path(name)) << bytes;
    }

    using Polyline = std::vector<std::pair<float, float>>;

    void draw(const std::string &name, const std::vector<Polyline> &polylines,
              VN_Vector half = {1, 1, 1}) const
    {
        ASSERT_EQ(1, vn_linInit(path(name).c_str(), &half));
        for (const Polyline &polyline : polylines)
            for (size_t i = 0; i < polyline.size(); ++i)
                (i ? vn_linDraw : vn_linMove)(polyline[i].first, polyline[i].second);
        ASSERT_EQ(1, vn_linClose());
    }

    static inline std::string told;
    std::string folder = "/tmp/linefile_test_XXXXXX";
    VN_MessageHandler former = nullptr;
};
