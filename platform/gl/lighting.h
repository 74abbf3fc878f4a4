#pragma once

#include "platform/gl/state.h"

namespace gl
{

void placeLight(Window &window, int slot); // by the present matrix
bool isLit(const Window &window);          // vertices with normals take their colours from the lights

// The lights, materials and matrices of a window at one moment, made ready for many vertices.
class Lighting
{
  public:
    explicit Lighting(const Window &window);

    bool on = false;
    void colour(const Point &eye, const float normal[3], float out[4]) const; // components to 255
    void textureAndFog(const Point &eye, const float normal[3], Vertex &vertex) const;

  private:
    struct Ray {
        float diffuse[3], specular[3]; // colour of light times that of material
        float position[3];             // or the unit direction to it
        bool directional, spot;
        float direction[3], spreadCosine, exponent;
    };

    void turn(const float normal[3], float out[3]) const; // into eye coordinates, unit length

    float normals[3][3]; // inverse transposed view
    float ambient[3];
    std::shared_ptr<const Material> material;
    LightModel model;
    Ray rays[8];
    int count = 0;
    bool fog, sphere[2];
    float fogStart, fogEnd;
};

// From the caller's coordinates to clip space. Its z runs from 0 to w: so it is hardly rounded without a perspective
Matrix clipMatrix(const Window &window);

// The way of vertices from the caller's coordinates to clip space, as a window has it at one moment
class VertexStage
{
  public:
    explicit VertexStage(const Window &window);
    Vertex operator()(const GivenVertex &given) const;
    Point place(float x, float y, float z) const { return Point{x, y, z, 1} * clip; } // in clip space

  private:
    Matrix view, clip, textureMatrix;
    Lighting lighting; // of no use unless the projection stands apart
    bool rgb, movesTexture, needsEye;
};

} // namespace gl
