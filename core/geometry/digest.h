#pragma once

#include <stddef.h>
#include <stdint.h>
#include <string.h>

struct VN_Face;
struct VN_Mesh;
struct VN_NurbsDir;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct __VN_NurbsCrv;

// A hash over geometry. If the value has changed, what was made from the geometry is out of date
class vn_Digest
{
  public:
    void add(const void *bytes, size_t count);
    void addSpline(const VN_Spline &spline);
    void addNurbs(const __VN_NurbsCrv &curve);
    void addSurface(const VN_NurbsSrf &srf); // without its trims
    void addTrimmed(const VN_NurbsSrf &srf); // with its trims, caps and approximation settings
    void addPatch(const VN_Patch &patch);
    void addFace(const VN_Face &face);
    void addMesh(const VN_Mesh &mesh); // all that a user can set, without normals
    template <class Value>
    void add(Value value)
    {
        if constexpr (sizeof value > sizeof sum) {
            add(&value, sizeof value);
        } else {
            uint64_t word = 0;
            memcpy(&word, &value, sizeof value);
            addWord(word);
        }
    }
    uint64_t value() const { return sum | 1; } // never 0

  private:
    void addWord(uint64_t word)
    {
        sum = (sum ^ word) * 0x9e3779b97f4a7c15;
        sum ^= sum >> 32;
    }
    void addDirection(const VN_NurbsDir &dir);

    uint64_t sum = 0xcbf29ce484222325;
};

// A digest of what users can set on the edges from `first` to `last`, which is excluded. Here edges count from 0.
// Linking a mesh numbers its edges anew, but the digest over all edges stays the same
uint64_t vn_edgesDigest(const VN_Mesh &mesh, int first, int last);

bool vn_isSameMesh(const VN_Mesh &a, const VN_Mesh &b); // compares all that a user can set
