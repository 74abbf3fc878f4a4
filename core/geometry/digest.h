#pragma once

#include <stddef.h>
#include <stdint.h>

struct VN_Face;
struct VN_Mesh;
struct VN_NurbsDir;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct __VN_NurbsCrv;

// Tells whether anything has changed that something was made from: then its value is another one
class vn_Digest
{
  public:
    void add(const void *bytes, size_t count);
    void addSpline(const VN_Spline &spline);
    void addNurbs(const __VN_NurbsCrv &curve);
    void addSurface(const VN_NurbsSrf &srf); // without what is drawn on it
    void addTrimmed(const VN_NurbsSrf &srf); // with its trims and its precision
    void addPatch(const VN_Patch &patch);
    void addFace(const VN_Face &face);
    void addMesh(const VN_Mesh &mesh); // what a user can set of it, without its normals
    template <class Number>
    void add(Number number)
    {
        add(&number, sizeof number);
    }
    uint64_t value() const { return sum | 1; } // never 0

  private:
    void addDirection(const VN_NurbsDir &dir);

    uint64_t sum = 0xcbf29ce484222325;
};

// What a user can set of edges, from `first`, which counts from 0, to `last`, which is excluded. They are numbered anew whenever a
// mesh is linked: the sum over all stays
uint64_t vn_edgesDigest(const VN_Mesh &mesh, int first, int last);

bool vn_isSameMesh(const VN_Mesh &a, const VN_Mesh &b); // to the user
