#pragma once

struct RecordReader;
struct VN_Mesh;
struct __VN_Model;

// While one lives, small meshes that this thread reads from files wait until there are many, and are linked side by side.
// They have their vertices and polygons, but no edges, fans and normals yet; those of files in memory (files_ahead.h) have
// nothing at all. Whoever needs one before, disposes of one, or drops such files, calls now().
class vn_LinkMeshesTogether
{
  public:
    vn_LinkMeshesTogether();
    ~vn_LinkMeshesTogether();
    vn_LinkMeshesTogether(const vn_LinkMeshesTogether &) = delete;
    vn_LinkMeshesTogether &operator=(const vn_LinkMeshesTogether &) = delete;

    static void now();
    static void nowIfMany(); // between two files

    // For readers, in the middle of a file. Other geometry doesn't matter
    static void forget(const void *mesh);     // it won't be linked
    static void needPoints(const void *mesh); // gives it its vertices and polygons

  private:
    const bool isOutermost;
};

// The geometry of a model whose materials may come behind it in the file. Null: it can't wait, and is still to be read
VN_Mesh *vn_meshBinaryReadLater(RecordReader &in, const __VN_Model *model);
