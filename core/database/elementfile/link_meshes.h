#pragma once

struct RecordReader;
struct VN_Mesh;
struct __VN_Model;
struct vn_StoredEdges;

// While an object of this class exists, small meshes that this thread reads from files are collected, and linked in
// parallel once there are many. Until then they have vertices and polygons, but no edges, fans and normals; meshes of
// files in memory (files_ahead.h) have no data at all. Call now() before using such a mesh earlier, before freeing it
// or the files in memory, and after reading the last mesh: the destructor can't throw std::bad_alloc.
class vn_LinkMeshesTogether
{
  public:
    vn_LinkMeshesTogether();
    ~vn_LinkMeshesTogether();
    vn_LinkMeshesTogether(const vn_LinkMeshesTogether &) = delete;
    vn_LinkMeshesTogether &operator=(const vn_LinkMeshesTogether &) = delete;

    static void now();
    static void nowIfMany(); // to be called between two files

    // For readers in the middle of a file. Both ignore other geometry
    static void forget(const void *mesh);     // the mesh won't be linked
    static void needPoints(const void *mesh); // fills in its vertices and polygons now

  private:
    const bool isOutermost;
};

// Links a mesh that has its vertices and polygons, or collects it. edges: the edges in the file, taken over; null:
// none. hasStrays: polygons may have vertices that don't exist
void vn_linkReadMesh(VN_Mesh *mesh, vn_StoredEdges *edges, bool hasNormals, bool hasStrays);

// Reads a model's geometry later if its materials may follow it in the file. Null: it must be read now
VN_Mesh *vn_meshBinaryReadLater(RecordReader &in, const __VN_Model *model);
