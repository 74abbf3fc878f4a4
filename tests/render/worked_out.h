#pragma once

#include <functional>
#include <optional>

#include "core/matter/light_types.h"
#include "core/matter/texture2d_types.h"
#include "tests/render/rendered_scene.h"

// Pictures whose pixels can be computed by hand: each is compared with what its line of sight must hit.
class WorkedOut : public RenderedScene
{
  protected:
    struct Sight {
        VN_Dvector from, along; // unit length

        VN_Dvector at(double distance) const { return from + along * distance; }

        // Returns where the line meets the plane through `point`, or nothing if that is behind the eye.
        std::optional<VN_Dvector> intersect(const VN_Dvector &point, const VN_Dvector &normal) const
        {
            const double distance = dot(point - from, normal) / dot(along, normal);
            return distance > 0 && distance < 1e9 ? std::optional(at(distance)) : std::nullopt;
        }
    };

    // Returns the line of sight through the centre of a pixel; row 0 is on top.
    Sight sightOf(const VN_Picture &shown, int x, int y) const
    {
        const VN_Dvector eye = toDouble(camera.position), ahead = unit(toDouble(camera.interest) - eye),
                         right = unit(cross(ahead, VN_Dvector{0, 1, 0})), up = cross(right, ahead);
        const double half = tan(double(camera.fov) / 2);
        return {eye, unit(ahead + right * (half * ((2 * x + 1.0) / shown.width - 1)) +
                          up * (half * (1 - (2 * y + 1.0) / shown.height)))};
    }

    static VN_Dvector unit(const VN_Dvector &v) { return v * (1 / length(v)); }

    // Red, green and blue from 0 to 1; empty where an edge is too near to be certain
    using Colour = std::optional<VN_Dvector>;

    void expectEverywhere(const VN_Picture &shown, const std::function<Colour(const Sight &)> &colourOf,
                          const std::string &what = "", double steps = 2)
    {
        int nbChecked = 0, wrong = 0;
        std::string first;
        for (int y = 0; y < shown.height; ++y)
            for (int x = 0; x < shown.width; ++x) {
                const Colour colour = colourOf(sightOf(shown, x, y));
                if (!colour)
                    continue;
                ++nbChecked;
                const std::vector<int> pixel = at(shown, x, y);
                const double expected[] = {colour->x, colour->y, colour->z};
                for (int k = 0; k < 3; ++k)
                    if (!(fabs(255 * std::clamp(expected[k], 0.0, 1.0) - 0.5 - pixel[size_t(k)]) <= steps)) {
                        if (wrong++ == 0)
                            first = "at " + std::to_string(x) + " " + std::to_string(y) + " channel " +
                                    std::to_string(k) + ": " + std::to_string(pixel[size_t(k)]) + " for " +
                                    std::to_string(255 * expected[k]);
                        break;
                    }
            }
        EXPECT_EQ(0, wrong) << what << ": " << first << ", of " << nbChecked;
        EXPECT_GT(nbChecked, shown.width * shown.height / 10) << what;
    }

    // Hides a model or light.
    void hide(const void *object) const
    {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (node->data == object)
                node->display = VN_SHOW_HIDDEN;
    }

    // Writes a picture file. `colour` gives the colours, 0 to 255, by column and row.
    void writeColours(const char *name, int width, int height,
                      const std::function<std::array<int, 3>(int, int)> &colour) const
    {
        std::vector<uint8_t> planes[3];
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                for (int k = 0; k < 3; ++k)
                    planes[k].push_back(uint8_t(colour(x, y)[size_t(k)]));
        VN_Picture picture = {int16_t(width),   int16_t(height),  1,      VN_FIELD_BOTH, 0, planes[0].data(),
                              planes[1].data(), planes[2].data(), nullptr};
        ASSERT_EQ(1, VN_pictureWrite(path(name).c_str(), &picture, /*comment=*/nullptr));
    }

    // Adds a texture that replaces the colours of a surface.
    __VN_LclMap *addColours(__VN_Material *material, const char *picture, VN_T2dMethod method)
    {
        __VN_LclMap *texture = addTexture(material, picture);
        texture->method = method;
        texture->interpolate = 0;
        texture->ambient = 0;
        VN_updTxt2dEffects(texture);
        return texture;
    }
};
