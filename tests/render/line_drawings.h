/*
 * Gives tests a folder in which they draw polylines into line files through the vn_lin functions,
 * read the bytes back and look up the collected message texts.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "core/render/linefile.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "tests/folder.h"
#include "tests/heard.h"

// A folder for line files, which also stores the messages about them
class LineDrawings : public FolderTest
{
  protected:
    void SetUp() override
    {
        VN_standaloneRenderer = 1;
        told.clear();
    }
    void TearDown() override { VN_standaloneRenderer = 0; }

    std::string content(const std::string &name) const { return bytesOf(path(name)); }

    using Polyline = std::vector<std::pair<float, float>>;

    void draw(const std::string &name, const std::vector<Polyline> &polylines,
              VN_Vector half = {1, 1, 1}) const
    {
        ASSERT_EQ(1, vn_linInit(path(name).c_str(), &half));
        // The first point of a polyline only moves the pen and the others draw, so a single point
        // leaves no line and an empty polyline does nothing.
        for (const Polyline &polyline : polylines)
            for (size_t i = 0; i < polyline.size(); ++i)
                (i ? vn_linDraw : vn_linMove)(polyline[i].first, polyline[i].second);
        ASSERT_EQ(1, vn_linClose());
    }

    // Static, so the lambda below needs no capture; it outlives each test, which is why SetUp
    // clears it.
    static inline std::string told;
    const Heard heard{[](const vn_Message &message) { told += message.text; }};
};
