#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/gl/gl_test.h"

// An empty screen with one black RGB window of 20 x 20 pixels in its lower left corner.
class Screen : public testing::Test
{
  protected:
    // Tests must not open windows on the user's display.
    void SetUp() override
    {
        unsetenv("DISPLAY");
        openAnew();
    }
    void TearDown() override { gl::resetAll(); }

    void openAnew()
    {
        gl::resetAll();
        win = open(0, 0, 20, 20);
        gl::RGBmode();
        gl::gconfig();
    }

    static int open(int x, int y, int width, int height)
    {
        gl::prefposition(x, x + width - 1, y, y + height - 1);
        gl::noborder();
        return gl::winopen("test");
    }

    // The pixels of the planes that are drawn into, as lrectread returns them.
    static std::vector<uint32_t> values()
    {
        int width, height;
        gl::getsize(&width, &height);
        std::vector<uint32_t> pixels(static_cast<size_t>(width) * height);
        gl::lrectread(0, 0, width - 1, height - 1, pixels.data());
        return pixels;
    }
    static uint32_t value(int x, int y)
    {
        uint32_t pixel = 0xdeadbeef;
        gl::lrectread(x, y, x, y, &pixel);
        return pixel;
    }

    // The pixels that aren't 0, as "(x, y) (x, y)", row by row from below.
    static std::string drawn()
    {
        int width, height;
        gl::getsize(&width, &height);
        const std::vector<uint32_t> pixels = values();
        std::string list;
        for (int i = 0; i < width * height; i++)
            if (pixels[static_cast<size_t>(i)] & 0xffffff)
                list += (list.empty() ? "(" : " (") + std::to_string(i % width) + ", " +
                        std::to_string(i / width) + ")";
        return list;
    }
    static int drawnCount()
    {
        int count = 0;
        for (uint32_t pixel : values())
            count += (pixel & 0xffffff) != 0;
        return count;
    }

    int win = 0;
};

inline constexpr uint32_t RED = 0xff0000ff, GREEN = 0xff00ff00, BLUE = 0xffff0000, WHITE = 0xffffffff,
                          BLACK = 0xff000000;
