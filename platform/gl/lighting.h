#pragma once

#include "platform/gl/state.h"

namespace gl
{

void placeLight(Window &window, int slot); // transforms the light by the present matrix
bool isLit(const Window &window);          // whether vertices with normals are coloured by the lights

// The lights, materials and matrices of a window at one moment, prepared for many vertices.
class Lighting
{
  public:
    explicit Lighting(const Window &window);

    bool on = false;
    void colour(const Point &eye, const float normal[3], float out[4]) const; // components from 0 to 255
    void setTextureAndFog(const Point &eye, const float normal[3], Vertex &vertex) const;

  private:
    struct Ray {
        float diffuse[3], specular[3]; // colour of the light times that of the material
        float position[3];             // or the unit vector towards a directional light
        bool directional, spot;
        float direction[3], spreadCosine, exponent;
    };

    void findEyeNormal(const float normal[3], float out[3]) const; // in eye coordinates, with unit length
    void findViewer(const Point &at, float out[3]) const; // the unit vector from a point to the viewer

    float normals[3][3]; // inverse transposed view matrix
    float ambient[3];
    std::shared_ptr<const Material> material;
    LightModel model;
    Ray rays[8];
    int count = 0;
    bool isPerspective, fog, sphere[2];
    float fogStart, fogEnd;
};

// The matrix from the caller's coordinates to clip space. Clip z runs from 0 to w, which limits rounding in parallel
// projections
Matrix clipMatrix(const Window &window);

// Transforms vertices from the caller's coordinates to clip space, with the state of a window at one moment
class VertexStage
{
  public:
    explicit VertexStage(const Window &window);
    Vertex operator()(const GivenVertex &given) const;
    Point place(float x, float y, float z) const { return Point{x, y, z, 1} * clip; } // in clip space

  private:
    Matrix view, clip, textureMatrix;
    Lighting lighting; // unused unless the projection is a separate matrix
    bool rgb, movesTexture, needsEye;
};

} // namespace gl
