#pragma once

struct RecordReader;
struct VN_Mesh;
struct __VN_Model;
struct vn_StoredEdges;

// While one lives, small meshes that this thread reads from files wait until there are many, and are linked side by side.
// They have their vertices and polygons, but no edges, fans and normals yet; those of files in memory (files_ahead.h) have
// nothing at all. Whoever needs one before, disposes of one, or drops such files, calls now(); so does who has read them all, as
// std::bad_alloc can't leave the destructor.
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

// A mesh that has its vertices and polygons is linked, or waits. edges: what the file tells of them, which goes over; null:
// nothing. hasStrays: polygons may name vertices that aren't there
void vn_linkReadMesh(VN_Mesh *mesh, vn_StoredEdges *edges, bool hasNormals, bool hasStrays);

// The geometry of a model whose materials may come behind it in the file. Null: it can't wait, and is still to be read
VN_Mesh *vn_meshBinaryReadLater(RecordReader &in, const __VN_Model *model);
